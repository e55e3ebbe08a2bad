import type { Vdm2Record } from '@/common/analysis'
import type { AnalyseOptions, AnalysisEvent } from '../client'

/** A video, as a page or a request names it. One that lies on the disk needs no bytes. */
export interface UploadFile {
  path?: string
  name?: string
  size?: number
  lastModified?: number
  arrayBuffer?(): Promise<ArrayBuffer>
}

/** What somebody wants to know of a video, and why. */
export interface AnalysisOrder {
  why?: string
  vdm2?: Pick<AnalyseOptions, 'only' | 'ranges' | 'sampleEvery_s' | 'sceneEvery'> & { timeOffset_s?: number }
}

/** An analysed video as it travels to the gateway. */
export interface UploadAnalysis {
  analysisBlob: Blob
  reportBlob: Blob | null
  jsonPath: string
  bytes: number
  engine: 'vdm2'
  /** Where it comes from, for the user. */
  transport: string
  /** Nothing had to be found out anew. */
  cached: boolean
  /** It was there before. */
  kept: boolean
  record: Vdm2Record
}

export interface SetProgress extends AnalysisEvent {
  clip: 'reference' | 'target'
  /** Which target. */
  index?: number
  phase?: 'skim' | 'analyse'
  why?: string
}

export interface AnalysedSet {
  reference: UploadAnalysis
  targets: UploadAnalysis[]
  target: UploadAnalysis | null
}

import type { AnalysisOrder, UploadAnalysis, Windows } from '@/making/analysis'
import type { ReadRequest } from '@/making/pro/gateway'

/** What is known of a video; one of an earlier run may say less. */
export type Analysed = Pick<UploadAnalysis, 'analysisBlob' | 'reportBlob'> & Partial<UploadAnalysis>

interface KnownVideo {
  filename: string
  /** Seconds. */
  duration_s: number
  briefs?: { look: string; wants: string[]; windows: Windows; brief: string }[]
}

/** Belongs to the director; a run sends back what it got. */
export interface DirectorState {
  prompt: string
  request?: ReadRequest
  reference: KnownVideo
  targets: KnownVideo[]
  decisions?: Record<string, unknown>
  queue?: unknown
  waves?: { applied?: boolean; timeline?: string; [field: string]: unknown }[]
  [field: string]: unknown
}

export interface DirectorMove {
  /** "look" wants to know more, "plan" another cut; all else ends the planning. */
  move: string
  state?: DirectorState
  video?: 'reference' | 'target'
  /** Which target, from 0. */
  index?: number
  look?: 'quick' | 'broad' | 'detail' | 'deep' | (string & {})
  wants?: string[]
  /** Seconds; none means the whole video. */
  windows?: Windows
  /** "high" asks for the best picture that there is. */
  quality?: string
  vdm2?: AnalysisOrder['vdm2']
  /** For the user. */
  say?: string
  prompt?: string
  use?: { target: number; windows?: Windows }[]
}

export interface DirectorResults {
  reference: Analysed | null
  targets: (Analysed | null)[]
  pictureBox?: object | null
}

/** What a cut is planned from. */
export interface Analyses extends DirectorResults {
  target: Analysed | null
  analysisPlan?: unknown
}

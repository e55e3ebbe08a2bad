import type { FormDataField } from '@/host/bridge'
import type { Waiting } from './patience'

/** A file of a form: its bytes, or where it lies on the disk. */
export type GatewayFile = Blob | { path: string; name?: string }

export type GatewayForm = FormDataField[]

export interface GatewayProjectState {
  tracks: {
    id: string
    name: string
    kind: string
    clips: {
      id: string
      title: string
      kind: string
      /** Seconds. */
      start: number
      end: number
      /** The name of its medium. */
      source?: string
      in?: number
      out?: number
      props: Record<string, never>
    }[]
  }[]
  canvas?: { aspect: string; width: number; height: number }
}

/** A saved item that a run uses. */
interface SavedId {
  id: string
  kind: string
}

export interface ProEditOptions {
  prompt?: string
  referenceVideo?: GatewayFile | null
  /** A saved style in place of a reference. */
  referenceStyle?: GatewayFile | null
  targetVideos?: readonly (GatewayFile | null | undefined)[]
  uploadNames?: readonly (string | null | undefined)[]
  /** Where the videos lay before they were made smaller: a copy of them may have travelled already. */
  sourcePaths?: { reference?: string | null; targets?: readonly (string | null | undefined)[] }
  referenceAnalysis?: GatewayFile | null
  targetAnalyses?: readonly (GatewayFile | null | undefined)[]
  referenceReport?: GatewayFile | null
  targetReports?: readonly (GatewayFile | null | undefined)[]
  analysisSource?: string | null
  referencePictureBox?: object | null
  projectState?: GatewayProjectState | null
  research?: string | null
  /** "generated" when the film's shots are made and not cut from footage. */
  clips?: string | null
  narration?: object | null
  /** False: the user wants to decide what is open. */
  auto?: boolean
  answers?: Record<string, unknown> | null
  /** The run that this one follows. */
  parentRequestId?: string | null
  savedIds?: { reference: SavedId | null; targets: (SavedId | null)[] | null } | null
  /** A follow-up brings its videos again: the run before has been forgotten. */
  resendVideos?: boolean
}

export interface ProRunOptions extends ProEditOptions, Waiting {
  onUploadProgress?: (progress: { loaded: number; total: number }) => void
  onUploadComplete?: () => void
}

/** What the gateway tells while it works; `raw` holds what was no JSON. */
export interface ProStreamEvent {
  event: string
  data: Record<string, unknown>
}

import type { WysiwygExportRequest, WysiwygExportSuccess } from './messages'

/** A film that is made when those before it are done, whatever its project does meanwhile. */
export interface QueuedExport extends Omit<WysiwygExportRequest, 'jobId'> {
  /** A text that lies beside the film under its name. */
  sidecar?: {
    extension: string
    text: string
    /** What it could not take, in the user's words. */
    warnings?: string[]
  } | null
}

export interface ExportQueueJob {
  id: string
  outputPath: string
  status: 'queued' | 'processing' | 'complete' | 'error'
  percent: number
  /** What happens right now, in the user's words. */
  step: string
  /** Pictures that are there, of all. */
  frame?: number
  total?: number
  result?: WysiwygExportSuccess & {
    sidecarPath: string | null
    /** What people should look at before the film goes out. */
    warnings: string[]
  }
  error?: string
  code?: string
}

export const isUnfinished = ({ status }: Pick<ExportQueueJob, 'status'>) =>
  status === 'queued' || status === 'processing'

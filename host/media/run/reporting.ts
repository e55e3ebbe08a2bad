import type { JobProgress } from './job'

export type OnProgress = (progress: JobProgress & { percent: number }) => void

/** Callers always get a percentage, also while none is known. */
export const reporting = (onProgress?: OnProgress | null) =>
  onProgress
    ? (progress: JobProgress) => onProgress({ ...progress, percent: progress.percent ?? 0 })
    : undefined

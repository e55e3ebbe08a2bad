import type { OnRunnerProgress } from '../types'

/** Tells what a job on this computer waits for, until it is its turn. */
export const waitingIn =
  (onProgress: OnRunnerProgress) =>
  (event: { stage?: string; summary?: string }): void => {
    if (event.stage === 'queue') onProgress(0, event.summary ?? '')
  }

import type { StageEvent } from '@/common/generation'
import type { OnRunnerProgress } from '../types'

/** Tells what a job on this computer waits for, until it is its turn. */
export const waitingIn =
  (onProgress: OnRunnerProgress) =>
  (event: StageEvent | { kind: string }): void => {
    if ('stage' in event && event.stage === 'queue') onProgress(0, event.summary)
  }

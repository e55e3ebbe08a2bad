import { messageOf } from '@/common/basics'

const CANCELLED = 'AutoVideoCancelled'

/** Raised when the user stopped a run; every stage lets it pass. */
export function cancelError(): Error {
  const error = new Error('Abgebrochen')
  error.name = CANCELLED
  return error
}

export const isCancel = (error: unknown): boolean => error instanceof Error && error.name === CANCELLED

/** For `catch`: what failed costs only itself and is told in the log; a stop passes. */
export const unlessStopped =
  <T>(instead: T, told?: string, signal?: AbortSignal) =>
  (error: unknown): T => {
    if (signal?.aborted || isCancel(error)) throw error
    if (told) console.warn(told, messageOf(error))
    return instead
  }

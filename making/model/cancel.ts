const CANCELLED = 'AutoVideoCancelled'

/** Raised when the user stopped a run; every stage lets it pass. */
export function cancelError(): Error {
  const error = new Error('Abgebrochen')
  error.name = CANCELLED
  return error
}

export const isCancel = (error: unknown): boolean => error instanceof Error && error.name === CANCELLED

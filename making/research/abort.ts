/** Raised when the user stopped a run; every step lets it pass. */
export const isAbort = (error: unknown): boolean =>
  error instanceof Error && /^(AbortError|AutoVideoCancelled)$/.test(error.name)

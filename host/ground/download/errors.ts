/**
 * Both errors carry a fixed code beside the message, so callers can branch on it without parsing
 * text.
 */
export class DownloadError extends Error {
  override readonly name = 'DownloadError'
  constructor(
    readonly code: 'ENOSPC_PREFLIGHT' | 'EHTTP' | 'EEMPTY' | 'ECHECKSUM',
    message: string,
  ) {
    super(message)
  }
}

export class ProcError extends Error {
  override readonly name = 'ProcError'
  constructor(
    readonly code: 'EEXTRACT',
    message: string,
  ) {
    super(message)
  }
}

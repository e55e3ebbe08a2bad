import { codeOf, messageOf } from '@/host/ground'

/** The user stopped it. */
export class AbortedError extends Error {
  override name = 'AbortedError'
  readonly code = 'ABORTED'

  constructor() {
    super('capture aborted')
  }
}

export function throwIfAborted(signal: AbortSignal | undefined) {
  if (signal?.aborted) throw new AbortedError()
}

/** One whose message is for the person who waits for the film. */
export class ShownError extends Error {
  override name = 'ShownError'

  constructor(
    message: string,
    readonly code: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

export const withCode = (error: unknown, code: string): Error =>
  Object.assign(new Error(messageOf(error), { cause: error }), { code })

export const codeOrElse = (error: unknown, code: string) => codeOf(error) ?? code

/** Fails when the work takes longer; the work itself is not ended. */
export function withTimeout<T>(work: Promise<T>, ms: number, what: string): Promise<T> {
  let timer: NodeJS.Timeout
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`${what} timed out after ${ms}ms`)), ms)
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}

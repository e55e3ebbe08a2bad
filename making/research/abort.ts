import { untilStopped } from '@/making/model'

/** Raised when the user stopped a run; every step lets it pass. */
export const isAbort = (error: unknown): boolean =>
  error instanceof Error && /^(AbortError|AutoVideoCancelled)$/.test(error.name)

/** Nobody waits for work that was stopped, also where a site takes its time to answer. */
export async function stopsWith<T>(work: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  if (!signal) return work
  const answer = await untilStopped(work, signal)
  signal.throwIfAborted()
  return answer as T
}

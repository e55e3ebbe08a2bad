import { untilStopped } from '@/making/model'

/** Nobody waits for work that was stopped, also where a site takes its time to answer. */
export async function stopsWith<T>(work: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  if (!signal) return work
  const answer = await untilStopped(work, signal)
  signal.throwIfAborted()
  return answer as T
}

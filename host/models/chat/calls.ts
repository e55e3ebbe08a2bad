import type { StreamAnswer } from '@/host/bridge'
import { cancelNamed, runNamed } from '@/host/ground'
import type { Sender } from '@/host/handlers'
import type { StreamEvents } from './stream'

/** The two kinds of chat servers, as the bridge names them. */
type Family = 'qwen' | 'zq-editor'

const eventsFor = (sender: Sender, family: Family, streamId: string): StreamEvents => ({
  status: (phase) => sender.notifyKey(`${family}:status`, streamId, phase),
  chunk: (piece) => sender.notifyKey(`${family}:chunk`, streamId, piece),
  done: (end) => sender.notifyKey(`${family}:done`, streamId, end),
  error: (failure) => sender.notifyKey(`${family}:error`, streamId, failure),
})

/**
 * Calls in flight under the caller's ids. An id that is used again belongs to the later call. A call ends with the page
 * that asked: a model would think for minutes for nobody.
 */
export const createCalls = (kind: string, missing: string) => ({
  run: <Answer>(
    { gone }: Pick<Sender, 'gone'>,
    id: string | undefined,
    call: (signal: AbortSignal) => Promise<Answer>,
  ): Promise<Answer> => (id ? runNamed(`${kind} ${id}`, call, gone) : call(gone)),
  cancel: (id: string): { ok: true } | { ok: false; error: string } =>
    cancelNamed(`${kind} ${id}`) ? { ok: true } : { ok: false, error: missing },
})

/** The streams of one family: each answers the page that asked, and can be cancelled by its id. */
export function createStreams(family: Family) {
  const calls = createCalls(`${family} stream`, 'No active stream with that id')
  return {
    cancel: calls.cancel,
    run: (
      sender: Sender,
      streamId: string,
      stream: (events: StreamEvents, signal: AbortSignal) => Promise<StreamAnswer>,
    ) => calls.run(sender, streamId, (signal) => stream(eventsFor(sender, family, streamId), signal)),
  }
}

import { untilAborted } from '@/common/async'
import type { ModelCallAnswer } from '@/common/models'
import { cancelError } from './cancel'
import type { QwenTransport } from './transport'

/** A way to the model that a user can stop while it is still thinking; the signal does so, too. */
export function stoppable(transport: QwenTransport, signal?: AbortSignal) {
  const running = new Map<string, (answer: ModelCallAnswer) => void>()
  let stopped = Boolean(signal?.aborted)
  function stop() {
    stopped = true
    for (const [requestId, end] of running) {
      end({ ok: false, aborted: true, error: 'aborted' })
      Promise.resolve(transport.cancelBlocking(requestId)).catch(() => {})
    }
  }
  signal?.addEventListener('abort', stop)
  return {
    ...transport,
    /** Ends the running calls at once, here and at the model. */
    stop,
    async chatBlocking(request: Parameters<QwenTransport['chatBlocking']>[0]): Promise<ModelCallAnswer> {
      if (stopped) return { ok: false, aborted: true, error: 'aborted' }
      const requestId = request.requestId ?? ''
      const ended = new Promise<ModelCallAnswer>((resolve) => running.set(requestId, resolve))
      try {
        return await Promise.race([transport.chatBlocking(request), ended])
      } finally {
        running.delete(requestId)
      }
    },
    /** For the steps between two calls. */
    throwIfStopped() {
      if (stopped) throw cancelError()
    },
  }
}

/** What some work gives, or null as soon as nobody waits for it any more; it then ends by itself. */
export const untilStopped = <Value>(work: Promise<Value>, signal?: AbortSignal): Promise<Value | null> =>
  untilAborted(work, signal).catch((error) => {
    if (signal?.aborted) return null
    throw error
  })

/*
 * Keeps one running piece of work per key, which later callers join as listeners. Each caller
 * leaves by itself, and the last to go takes the entry out and aborts the work.
 */
import { untilAborted } from '@/common/async'

export interface Listener<Progress> {
  signal?: AbortSignal
  onProgress?: (progress: Progress) => void
}

interface Running<T, Progress> {
  result: Promise<T>
  listeners: Set<Listener<Progress>>
  stop: AbortController
}

/** Work that several ask for at once is done once; it ends when nobody waits for it any more. */
export function createSharedWork<T, Progress>() {
  const running = new Map<string, Running<T, Progress>>()

  function begin(key: string, work: (listener: Required<Listener<Progress>>) => Promise<T>) {
    const stop = new AbortController()
    const listeners = new Set<Listener<Progress>>()
    const onProgress = (progress: Progress) => {
      // Someone who joins late hears only what comes from then on.
      for (const listener of listeners) listener.onProgress?.(progress)
    }
    const result = work({ signal: stop.signal, onProgress }).finally(() => {
      // An abandoned run may end after a new one has begun under its key, and must not remove that
      // one.
      if (running.get(key)?.stop === stop) running.delete(key)
    })
    // Once all callers have left, a failure would otherwise count as unhandled.
    result.catch(() => {})
    const begun = { result, listeners, stop }
    running.set(key, begun)
    return begun
  }

  return async (
    key: string,
    work: (listener: Required<Listener<Progress>>) => Promise<T>,
    listener: Listener<Progress> = {},
  ): Promise<T> => {
    const { signal } = listener
    signal?.throwIfAborted()
    // Whoever joins has their own work ignored: the key alone decides.
    const { result, listeners, stop } = running.get(key) ?? begin(key, work)
    listeners.add(listener)
    try {
      return await untilAborted(result, signal)
    } finally {
      listeners.delete(listener)
      if (listeners.size === 0) {
        // Whoever asks from now on begins anew.
        if (running.get(key)?.stop === stop) running.delete(key)
        stop.abort()
      }
    }
  }
}

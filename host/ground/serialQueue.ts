import { AsyncResource } from 'node:async_hooks'

/** Jobs start in the order they came, at most `maxConcurrent` at a time. */
export function createSerialQueue(maxConcurrent = 1) {
  const waiting: (() => Promise<void>)[] = []
  let inFlight = 0

  const startNext = () => {
    while (inFlight < maxConcurrent && waiting.length > 0) {
      inFlight++
      setImmediate(waiting.shift()!)
    }
  }

  return {
    /**
     * Answers or fails exactly as `run` does; a failure doesn't stop the queue. A job that is cancelled before its turn
     * fails at once.
     */
    enqueue<T>(run: () => T | Promise<T>, signal?: AbortSignal): Promise<T> {
      return new Promise<T>((resolve, reject) => {
        const leave = () => {
          const place = waiting.indexOf(job)
          if (place < 0) return
          waiting.splice(place, 1)
          reject(new Error('cancelled'))
        }
        // Whoever lets it start is somebody else: what belongs to this one's caller goes along.
        const job = AsyncResource.bind(async () => {
          signal?.removeEventListener('abort', leave)
          let answer: () => void
          try {
            const value = await run()
            answer = () => resolve(value)
          } catch (error) {
            answer = () => reject(error)
          }
          inFlight--
          // The next job counts as in flight before anyone hears that this one ended.
          startNext()
          answer()
        })
        waiting.push(job)
        signal?.addEventListener('abort', leave)
        if (signal?.aborted) leave()
        startNext()
      })
    },
    /** Waiting and running jobs. */
    get size() {
      return waiting.length + inFlight
    },
    get inFlight() {
      return inFlight
    },
  }
}

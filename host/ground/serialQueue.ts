/** Jobs start in the order they came, at most `maxConcurrent` at a time. */
export function createSerialQueue(maxConcurrent = 1) {
  const waiting: (() => Promise<void>)[] = []
  let inFlight = 0

  const startNext = () => {
    while (inFlight < maxConcurrent && waiting.length > 0) {
      inFlight++
      const job = waiting.shift()!
      setImmediate(job)
    }
  }

  return {
    /** Answers or fails exactly as `run` does; a failure doesn't stop the queue. */
    enqueue<T>(run: () => T | Promise<T>): Promise<T> {
      return new Promise<T>((resolve, reject) => {
        waiting.push(async () => {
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

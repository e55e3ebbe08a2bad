/** Waits for `work`, but no longer than until the signal. */
export function untilAborted<Value>(work: Promise<Value>, signal?: AbortSignal): Promise<Value> {
  if (!signal) return work
  // A signal that has already fired sends no further event, so a listener alone would miss it.
  if (signal.aborted) return Promise.reject(signal.reason)
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason)
    signal.addEventListener('abort', abort, { once: true })
    // A signal may outlive many waits, and without this each would leave its listener behind.
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort))
  })
}

export function abortableSleep(ms: number, signal?: AbortSignal): Promise<void> {
  let timer: ReturnType<typeof setTimeout>
  const pause = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, ms)
  })
  // After an abort the timer would otherwise run on.
  return untilAborted(pause, signal).finally(() => clearTimeout(timer))
}

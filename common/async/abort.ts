/** Waits for `work`, but no longer than until the signal; what nobody waits for any more ends by itself. */
export function untilAborted<Value>(work: Promise<Value>, signal?: AbortSignal): Promise<Value> {
  if (!signal) return work
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason)
    if (signal.aborted) abort()
    else signal.addEventListener('abort', abort, { once: true })
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort))
  })
}

const LOOKS = 20

/**
 * Like `setTimeout`, but what the computer sleeps through doesn't count: nobody could answer then. A sign of life gives
 * the whole time again.
 */
export function whenSilent(ms: number, run: () => void) {
  let looks = 0
  const timer = setInterval(() => {
    if (++looks < LOOKS) return
    clearInterval(timer)
    run()
  }, ms / LOOKS)
  return { timer, heard: () => void (looks = 0) }
}

/**
 * Waits for `work`, but only so long, or so long after its last sign of life: then `late` answers, or says why it fails.
 * The work itself is not ended.
 */
export const inTime = <Value>(
  work: Promise<Value> | ((heard: () => void) => Promise<Value>),
  ms: number,
  late: () => Value | Promise<Value>,
): Promise<Value> =>
  new Promise((resolve, reject) => {
    const { timer, heard } = whenSilent(ms, () => resolve(Promise.resolve().then(late)))
    const working = typeof work === 'function' ? work(heard) : work
    working.then(resolve, reject).finally(() => clearTimeout(timer))
  })

/** Ends with any of the signals, and at the latest after a while. */
export function within(ms: number, ...signals: (AbortSignal | undefined)[]): AbortSignal {
  const late = AbortSignal.timeout(ms)
  // Node forgets a time limit that nobody listens to but another signal.
  late.addEventListener('abort', () => {})
  return AbortSignal.any([late, ...signals.filter((signal) => signal !== undefined)])
}

/** Does some work, which `stop` ends as soon as the signal says so; what it answers then is still the answer. */
export async function withStop<Value>(
  signal: AbortSignal | undefined,
  stop: () => unknown,
  work: () => Promise<Value>,
): Promise<Value> {
  const working = work()
  if (signal?.aborted) stop()
  signal?.addEventListener('abort', stop)
  try {
    return await working
  } finally {
    signal?.removeEventListener('abort', stop)
  }
}

export function abortableSleep(ms: number, signal?: AbortSignal): Promise<void> {
  let timer: ReturnType<typeof setTimeout>
  const pause = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, ms)
  })
  return untilAborted(pause, signal).finally(() => clearTimeout(timer))
}

import { abortableSleep } from './abort'

export { abortableSleep, inTime, untilAborted, whenSilent, within, withStop } from './abort'
export { type Deferred, defer } from './deferred'
export { doEach, fewOf } from './each'
export { createKeyedQueue } from './keyedQueue'
export { createWishes } from './wishes'

export const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  )

interface Lanes {
  /** How many are worked on at once. */
  lanes: number
  signal?: AbortSignal
}

/** Works on many things, a few at once; answers in their order. The first failure ends it, and nothing new begins. */
export async function inLanes<Item, Result>(
  items: readonly Item[],
  { lanes, signal }: Lanes,
  work: (item: Item, index: number) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = []
  let next = 0
  let hasFailed = false
  async function lane(): Promise<void> {
    while (next < items.length && !hasFailed) {
      signal?.throwIfAborted()
      const index = next++
      try {
        results[index] = await work(items[index]!, index)
      } catch (error) {
        hasFailed = true
        throw error
      }
    }
  }
  await Promise.all(Array.from({ length: Math.min(lanes, items.length) }, lane))
  return results
}

/** Lets one work at once, or so many; the others wait in their order, whatever became of those before. */
export function createGate(most = 1) {
  const waiting: (() => void)[] = []
  let busy = 0
  return async <Result>(work: () => Promise<Result>): Promise<Result> => {
    if (busy >= most) await new Promise<void>((enter) => waiting.push(enter))
    else busy++
    try {
      return await work()
    } finally {
      // Whoever waits takes this place: nobody slips in between.
      const next = waiting.shift()
      if (next) next()
      else busy--
    }
  }
}

interface Patience<Result> {
  /** Milliseconds before each further try. */
  pauses: readonly number[]
  /** Whether it may go better a moment later, such as after "too many requests". */
  isPassing?: (error: unknown) => boolean
  /** The same of an answer; the last one counts, whatever it is. */
  isBusy?: (answer: Result) => boolean
  signal?: AbortSignal
  /** Gets what failed, if anything did. */
  onPause?: (error: unknown) => void
}

/** Tries something again while what went wrong can pass. */
export async function withPatience<Result>(
  work: () => Promise<Result>,
  { pauses, isPassing, isBusy, signal, onPause }: Patience<Result>,
): Promise<Result> {
  for (const ms of pauses) {
    let failure: unknown
    try {
      const answer = await work()
      if (!isBusy?.(answer)) return answer
    } catch (error) {
      if (signal?.aborted || !isPassing?.(error)) throw error
      failure = error
    }
    onPause?.(failure)
    await abortableSleep(ms, signal)
  }
  return work()
}

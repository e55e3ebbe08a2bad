/*
 * Exercises the helpers that run, repeat, limit and stop asynchronous work, mostly with real
 * timers of a few milliseconds. Work that would never end by itself is paired with a stop or a
 * limit, so a helper that misses its signal shows up as a test that hangs. Jobs count or note
 * their own calls, which tells what was begun and not only what came back.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, test, vi } from 'vitest'
import { abortableSleep, inLanes, inTime, untilAborted, within, withPatience, withStop } from '.'

test('a few are worked on at once, and the answers stand in order', async () => {
  let working = 0
  let most = 0
  // With two lanes the 5 ms job ends before the 30 ms one, so results put down in order of
  // completion would be mixed up.
  const waits = [30, 5, 20, 1, 10]
  const results = await inLanes(waits, { lanes: 2 }, async (ms, index) => {
    most = Math.max(most, ++working)
    await new Promise((resolve) => setTimeout(resolve, ms))
    working--
    return index * 10
  })
  expect(results).toEqual([0, 10, 20, 30, 40])
  expect(most).toBe(2)
})

test('after a failure or a stop nothing new begins', async () => {
  const begun: number[] = []
  const fails = inLanes([1, 2, 3, 4], { lanes: 1 }, async (item) => {
    begun.push(item)
    if (item === 2) throw new Error('weg')
  })
  await expect(fails).rejects.toThrow('weg')
  expect(begun).toEqual([1, 2])
  const signal = AbortSignal.abort(new Error('Halt'))
  // The signal is aborted before the call, so a 9 in the list would mean that a lane took an item
  // without looking at it first.
  await expect(inLanes([1], { lanes: 1, signal }, async () => begun.push(9))).rejects.toThrow('Halt')
  expect(begun).toEqual([1, 2])
})

test('what can pass is tried again, anything else is told at once, and a stop ends the pause', async () => {
  const isPassing = (error: unknown) => (error as Error).message === '429'
  const busy = vi.fn(async () => {
    // The mock counts a call before it runs it: calls one and two throw, the third answers.
    if (busy.mock.calls.length < 3) throw new Error('429')
    return 'da'
  })
  expect(await withPatience(busy, { pauses: [1, 1, 1], isPassing })).toBe('da')
  const refused = vi.fn(async () => Promise.reject(new Error('401')))
  await expect(withPatience(refused, { pauses: [1, 1], isPassing })).rejects.toThrow('401')
  expect(refused).toHaveBeenCalledTimes(1)
  const stop = new AbortController()
  const waiting = withPatience(async () => Promise.reject(new Error('429')), {
    pauses: [600_000],
    isPassing,
    signal: stop.signal,
    // This runs before the pause begins, so the sleep gets a signal that is already aborted.
    // Without that the test would wait ten minutes.
    onPause: () => stop.abort(new Error('Halt')),
  })
  await expect(waiting).rejects.toThrow('Halt')
})

test('a stop ends the wait at once, and what fails later is nobody’s failure', async () => {
  const stop = new AbortController()
  // Set as soon as the promise below is built, because its executor runs at once.
  let fail = (_: Error) => {}
  const waiting = untilAborted(new Promise((_, reject) => (fail = reject)), stop.signal)
  const sleeping = abortableSleep(600_000, stop.signal)
  stop.abort(new Error('Halt'))
  await expect(waiting).rejects.toThrow('Halt')
  await expect(sleeping).rejects.toThrow('Halt')
  // By now the wait has ended with the stop, so this rejection reaches nobody and must still count
  // as handled.
  fail(new Error('zu spät'))
  // Vitest would tell of a failure that nobody took.
  await expect(untilAborted(Promise.reject(new Error('zu spät')), stop.signal)).rejects.toThrow('Halt')
})

test('work is told of a stop while it runs, also of one that came before it', async () => {
  const stop = new AbortController()
  let end = (_: string) => {}
  const work = () => new Promise<string>((resolve) => (end = resolve))
  const running = withStop(stop.signal, () => end('halb'), work)
  stop.abort()
  expect(await running).toBe('halb')
  // The signal was aborted before this call, yet the work has to begin first: only then does end
  // belong to the new promise. Called earlier, it would settle the old one again and this wait
  // would never end.
  expect(await withStop(stop.signal, () => end('nichts'), work)).toBe('nichts')
  const late = vi.fn()
  const other = new AbortController()
  // The work is over before the abort, so the callback must have been let go by then.
  await withStop(other.signal, late, async () => {})
  other.abort()
  expect(late).not.toHaveBeenCalled()
})

test('a time limit ends what waits for it, also while memory is cleared up', async () => {
  setFlagsFromString('--expose-gc')
  // A context made after the flag was set has gc as a global, which is taken out of it here.
  const clearing = setInterval(runInNewContext('gc'), 10)
  // The test keeps no reference to the limit's signal, so a collected one would never fire and the
  // wait would hang.
  const waiting = untilAborted(new Promise(() => {}), within(100, new AbortController().signal))
  await expect(waiting).rejects.toMatchObject({ name: 'TimeoutError' })
  clearInterval(clearing)
})

test('a limit doesn’t count what the computer sleeps through', async () => {
  const begun = performance.now()
  // Nothing runs meanwhile, and all timers are late at once.
  setTimeout(() => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300))
  // After the block of 300 ms the first timer is overdue, but the second starts only then. The
  // answer thus comes some 20 ms after a plain 200 ms timer would have given up.
  const answer = new Promise((resolve) => setTimeout(() => setTimeout(resolve, 20, 'da'), 20))
  expect(await inTime<unknown>(answer, 200, () => 'zu spät')).toBe('da')
  expect(performance.now() - begun).toBeGreaterThan(300)
})

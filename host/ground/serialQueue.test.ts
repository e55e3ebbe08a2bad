/*
 * Holds jobs open by keeping their resolvers, so that the test decides when each ends and can look
 * at the queue in between. Since jobs start through setImmediate, turns of the event loop stand
 * between a change and its effect.
 */
import { setImmediate as turn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { createSerialQueue } from '.'

test.each([1, 2])('at most %i jobs run at once, in the order they came, past a failure', async (cap) => {
  const queue = createSerialQueue(cap)
  const ends: (() => void)[] = []
  const started: number[] = []
  const job = (n: number) =>
    queue.enqueue(() => {
      started.push(n)
      if (n === 1) throw new Error('first fails')
      return new Promise<number>((resolve) => ends.push(() => resolve(n)))
    })
  const answers = Promise.allSettled([1, 2, 3, 4].map(job))
  expect(started).toEqual([])
  expect(queue.size).toBe(4)
  // The first turn starts as many jobs as the cap allows; job 1 fails and frees its place, which
  // the second turn fills. So a cap of 1 has started 1 and 2, a cap of 2 has started 1 to 3.
  await turn()
  await turn()
  expect(started).toEqual([1, 2, 3].slice(0, cap + 1))
  expect(queue.inFlight).toBe(cap)
  while (queue.size > 0) {
    ends.shift()?.()
    await turn()
    await turn()
  }
  expect((await answers).map((answer) => (answer.status === 'fulfilled' ? answer.value : 'failed'))).toEqual([
    'failed',
    2,
    3,
    4,
  ])
})

test('a job that is cancelled before its turn fails at once, and the next one takes its place', async () => {
  const queue = createSerialQueue()
  let endFirst = () => {}
  const first = queue.enqueue(() => new Promise<void>((resolve) => (endFirst = resolve)))
  const cancel = new AbortController()
  const second = queue.enqueue(() => 'second', cancel.signal)
  const third = queue.enqueue(() => 'third', cancel.signal)
  const last = queue.enqueue(() => 'last')
  cancel.abort()
  await expect(second).rejects.toThrow('cancelled')
  await expect(third).rejects.toThrow('cancelled')
  // The first job has to run before it can be ended: until then endFirst is still the empty
  // function.
  await turn()
  endFirst()
  await first
  expect(await last).toBe('last')
})

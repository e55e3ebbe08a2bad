/*
 * Checks the limit of two, the order, and that a failed task frees its place too, with tasks that
 * wait until the test ends them.
 */
import { expect, test } from 'vitest'
import { latestFirst } from './latestFirst'

test('a few tasks run at once, and what was asked for last comes next', async () => {
  const run = latestFirst(2)
  const started: number[] = []
  const ends: (() => void)[] = []
  const results = [1, 2, 3, 4].map((n) =>
    run(async () => {
      started.push(n)
      await new Promise<void>((end) => ends.push(end))
      if (n === 4) throw new Error('no picture')
      return n
    }),
  )
  results[3]!.catch(() => {})
  expect(started).toEqual([1, 2])
  ends[0]!()
  await results[0]
  // The next task starts one microtask after the result is handed out.
  await Promise.resolve()
  expect(started).toEqual([1, 2, 4])
  ends[2]!()
  await expect(results[3]).rejects.toThrow('no picture')
  await Promise.resolve()
  expect(started).toEqual([1, 2, 4, 3])
})

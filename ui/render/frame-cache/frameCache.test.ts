/*
 * Checks the cache's order of eviction, its memory count and its runs with fake pictures. Closing
 * one sets its size to zero, which tells closed frames from open ones and would upset the count if
 * a frame were measured after closing.
 */
import { expect, test } from 'vitest'
import { DecodedFrameCache } from '.'

const MB = 1024 ** 2

/** One megabyte large, and like a bitmap without a size once it is closed. */
const frame = (height = 256) => ({
  width: 1024,
  height,
  close() {
    this.width = this.height = 0
  },
})

test('the frame that was used longest ago goes, and its memory with it', () => {
  const cache = new DecodedFrameCache(3)
  const frames = [1, 2, 3, 4].map(() => frame())
  for (const number of [1, 2, 3]) cache.put(number, frames[number - 1]!)
  expect(cache.has(2)).toBe(true)
  // Reading 1 makes it newer than 2, while has changed no order, so 2 goes when 4 comes.
  cache.get(1)
  cache.put(4, frames[3]!)
  expect(frames.map(({ width }) => width > 0)).toEqual([true, false, true, true])
  expect(cache.getMemoryUsageMB()).toBe(3)
  // The old 4 goes first, then 3 as the oldest: 1 MB stays and 2 MB come.
  cache.put(4, frame(512))
  expect([cache.getFrameCount(), cache.estimatedMemoryUsage, frames[3]!.width]).toEqual([2, 3 * MB, 0])
  // At 16 MB it exceeds the whole budget: everything else goes, yet it is kept.
  cache.put(5, frame(4096))
  expect(cache.getCachedRanges()).toEqual([{ start: 5, end: 5 }])
  cache.clear()
  expect([cache.getMemoryUsageMB(), cache.getCachedRange()]).toEqual([0, null])
})

test('runs of frames that can be played, the first of the longest before others', () => {
  const cache = new DecodedFrameCache()
  for (const number of [9, 2, 1, 8, 3, 7, 0]) cache.put(number + 10, frame())
  expect(cache.getCachedRanges()).toEqual([
    { start: 10, end: 13 },
    { start: 17, end: 19 },
  ])
  expect(cache.getCachedRange()).toEqual({ start: 10, end: 13 })
})

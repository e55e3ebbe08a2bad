/*
 * Checks rounding to the lengths that an engine can make, for a fixed set given out of order and
 * for a range in tenths.
 */
import { expect, test } from 'vitest'
import { allowedDurations, type ClipDurations, nearestDuration, snapDurationUp } from '.'

const steps: ClipDurations = { kind: 'set', values: [8, 4, 12, 16, 20] }
const free: ClipDurations = { min: 1, max: 20, step: 0.1 }

// 6 s lies midway between 4 and 8, so the shorter is nearest; NaN counts as 0 and lands on the
// minimum.
test.each([
  [steps, 6, 4, 8],
  [steps, 30, 20, 20],
  [free, 0.3, 1, 1],
  [free, 3.14, 3.1, 3.2],
  [free, Number.NaN, 1, 1],
])('an engine that makes %j, asked for %d s', (durations, wish, nearest, up) => {
  expect(nearestDuration({ durations }, wish)).toBeCloseTo(nearest)
  expect(snapDurationUp({ durations }, wish)).toBeCloseTo(up)
})

test('all lengths of a range, without stray digits', () => {
  const lengths = allowedDurations({ durations: free })
  expect(lengths).toHaveLength(191)
  expect(lengths[2]).toBe(1.2)
})

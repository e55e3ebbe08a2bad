/*
 * Pins down how keyframed parameters move between their values: which keyframe shapes the way,
 * what happens outside the list, and what is done with values that cannot be mixed. A second test
 * runs one curve through both of its spellings.
 */
import { describe, expect, test } from 'vitest'
import type { Keyframe } from '@/common/project'
import { applyEasing, interpolateKeyframes } from '.'

const at = (time: number, value: unknown, extra?: Partial<Keyframe>) => ({ time, value, ...extra })

describe('an effect parameter with keyframes', () => {
  // At time 1 of 2 the share is 0.5; ease-in squares it to 0.25, which gives 25 of 100.
  test.each([
    ['runs straight', [at(0, 0), at(2, 100)], 1, 50],
    ['takes the easing of the later keyframe', [at(0, 0), at(2, 100, { easing: 'ease-in' })], 1, 25],
    ['not that of the earlier one', [at(0, 0, { easing: 'ease-in' }), at(2, 100)], 1, 50],
    ['holds its value', [at(0, 0, { easing: 'hold' }), at(2, 100)], 1.99, 0],
    ['ends a hold at the next keyframe', [at(0, 0, { easing: 'hold' }), at(2, 100)], 2, 100],
    ['reads an unsorted list', [at(2, 100), at(0, 0)], 1, 50],
    ['keeps the first value before it', [at(1, 7), at(2, 9)], 0, 7],
    ['switches text in the middle', [at(0, 'a'), at(2, 'b')], 1, 'b'],
    ['moves a point', [at(0, { x: 0, y: 40 }), at(2, { x: 100, y: 0 })], 1, { x: 50, y: 20 }],
    ['needs no keyframes', [], 1, 'fallback'],
  ])('%s', (_, keyframes, time, value) => {
    expect(interpolateKeyframes<unknown>(keyframes, 'fallback', time)).toEqual(value)
  })

  test('follows its curve in both spellings', () => {
    const points = at(2, 1, { easing: 'bezier', bezierPoints: [0.42, 0, 0.58, 1] })
    const handles = at(2, 1, {
      easing: 'bezier',
      bezierHandles: { outX: 0.42, outY: 0, inX: 0.58, inY: 1 },
    })
    for (const end of [points, handles]) {
      // The curve is symmetric, so halfway gives 0.5 just as a straight line would. The next check
      // tells them apart: at 0.4 a straight line would be at 0.2.
      expect(interpolateKeyframes([at(0, 0), end], 0, 1)).toBeCloseTo(0.5, 9)
      expect(interpolateKeyframes([at(0, 0), end], 0, 0.4)).toBeLessThan(0.1)
    }
  })
})

test('a curve without points runs straight', () => {
  expect(applyEasing(0.3, 'bezier')).toBe(0.3)
})

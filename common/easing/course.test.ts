/*
 * Checks sums, falls and their reversal on courses built from constants and keyframes. The table's
 * expected numbers are worked out by hand, so they test the stepwise sums against exact ones.
 */
import { describe, expect, it } from 'vitest'
import { Course } from './course'
import { keyedValue } from './easing'

const keyed = (...keyframes: [time: number, value: number, easing?: 'linear' | 'hold' | 'ease-in'][]) =>
  Course.of(
    keyedValue(
      keyframes.map(([time, value, easing = 'linear']) => ({ time, value, easing })),
      0,
    ),
    keyframes.map(([time]) => time),
  )

describe('a number over time', () => {
  it.each([
    ['what stays the same', Course.constant(3), 4, 12, 24],
    ['a straight way', keyed([0, 0], [2, 4]), 2, 4, 8 / 3],
    ['a straight way, long after it', keyed([0, 0], [2, 4]), 5, 16, 8 / 3 + 12 + 18],
    ['a jump', keyed([0, 1, 'hold'], [2, 5]), 3, 7, 2 + 2 + 2.5],
    ['a bent way', keyed([0, 0], [1, 3, 'ease-in']), 1, 1, 0.25],
    ['what came before the start', keyed([-4, 10], [-2, 2]), 3, 6, 9],
  ])('adds up: %s', (_, course, time, sum, fall) => {
    expect(course.sum(0, time)).toBeCloseTo(sum, 2)
    expect(course.fall(0, time)).toBeCloseTo(fall, 2)
    // Splitting a stretch must not change its sum, even where the cut lies between two corners.
    expect(course.sum(0, 1) + course.sum(1, time)).toBeCloseTo(course.sum(0, time), 9)
    expect(course.when(course.sum(0, 0.7))).toBeCloseTo(0.7, 5)
  })

  it('tells when a sum is passed, and that it never is', () => {
    // The value is 5 until 2, then 0 until 4, then 5 again. A sum of 10 is reached at 2 but only
    // exceeded from 4 on, hence 4.
    const stopped = keyed([0, 5, 'hold'], [2, 0, 'hold'], [4, 5])
    expect([9, 10, 11].map((sum) => stopped.when(sum))).toEqual(
      [1.8, 4, 4.2].map((time) => expect.closeTo(time, 5)),
    )
    expect(Course.constant(0).when(0)).toBe(Number.POSITIVE_INFINITY)
    expect(keyed([0, 0], [1, 0]).when(0)).toBe(Number.POSITIVE_INFINITY)
  })
})

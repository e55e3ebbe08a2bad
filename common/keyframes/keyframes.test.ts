/*
 * Pins down how keyframes are sampled and edited, where a moving clip heads and how a time remap
 * bends time. Sampling and editing are mostly tested on one engine directly, the rest through the
 * functions exported beside it. Most cases are tables of a name, an input and the expected result.
 */
import { describe, expect, test } from 'vitest'
import type { BezierHandles, EasingName, Keyframe, KeyframeValue } from '@/common/project'
import {
  autoOrientAngle,
  defaultTimeRemapKeyframes,
  evaluateTimeRemap,
  KeyframeEngine,
  keyframeValueAt,
  linearKeyframeValueAt,
} from '.'

const engine = new KeyframeEngine()
/**
 * Leaves the easing out unless a case sets it, so many cases also cover keyframes without one.
 */
const key = (time: number, value: KeyframeValue, extra?: Partial<Keyframe>): Keyframe => ({
  time,
  value,
  ...extra,
})

describe('a property between its keyframes', () => {
  // Ease-in at half the way gives 0.25, hence 25. In the case of two at one time, 15 lies midway
  // from 10 to 20; starting from the 5 would give 12.5. Colour channels are rounded, 127.5 to 128,
  // and gain an alpha of 1.
  test.each<[string, Keyframe[], number, KeyframeValue]>([
    ['takes the easing of the earlier one', [key(0, 0, { easing: 'ease-in' }), key(2, 100)], 1, 25],
    ['holds', [key(0, 0, { easing: 'hold' }), key(2, 100)], 1.9, 0],
    ['is exact on a keyframe', [key(0, 0), key(1, 5, { easing: 'hold' }), key(2, 9)], 1, 5],
    ['starts from the second of two at one time', [key(0, 0), key(1, 5), key(1, 10), key(2, 20)], 1.5, 15],
    [
      'blends colours',
      [key(0, { r: 0, g: 0, b: 0 }), key(2, { r: 255, g: 255, b: 255 })],
      1,
      { r: 128, g: 128, b: 128, a: 1 },
    ],
    ['blends points', [key(0, { x: 0, y: 10 }), key(2, { x: 4, y: 20 })], 1, { x: 2, y: 15 }],
    ['steps from a number to a text', [key(0, 1), key(2, 'b')], 1.9, 1],
    ['follows a soft curve without handles', [key(0, 0, { easing: 'bezier' }), key(2, 1)], 1, 0.5],
  ])('%s', (_, list, time, value) => {
    const sampled = engine.interpolate(list, time)
    if (typeof value === 'number') expect(sampled).toBeCloseTo(value, 9)
    else expect(sampled).toEqual(value)
  })

  test('a soft curve without handles starts slower than a straight line', () => {
    // The symmetrical default curve meets a straight line at the middle, so only an early point
    // tells them apart: about 0.08 here against 0.2.
    expect(engine.interpolate([key(0, 0, { easing: 'bezier' }), key(1, 1)], 0.2)).toBeLessThan(0.1)
  })

  test('falls back where there are none', () => {
    expect(keyframeValueAt({ scale: [] }, 'scale', 1, 100)).toBe(100)
    expect(linearKeyframeValueAt({ props: { posX: '' as never } }, 'posX', 0, 3)).toBe(3)
    // The keyframes are given out of order on purpose: this function sorts them before it samples.
    expect(linearKeyframeValueAt({ keyframes: { posX: [key(2, 20), key(0, 0)] } }, 'posX', 1, 3)).toBe(10)
  })
})

test.each([
  ['before it leaves', 0.5, 45],
  ['while it rests', 2.5, 45],
  ['once it has arrived', 5, 90],
])('what turns along its way looks along it %s', (_, time, heading) => {
  const x = [key(1, 0, { easing: 'ease-in' }), key(2, 100)]
  // Both axes move alike from 1 to 2, which is 45 degrees, and from 3 to 4 only y moves, which is
  // 90. At 0.5 the heading comes from the way ahead, at 2.5 and 5 from the way just finished.
  expect(autoOrientAngle(x, [...x, key(3, 100), key(4, 200)], time)).toBeCloseTo(heading)
})

describe('editing keyframes', () => {
  const list = [key(0, 1, { id: 'a' }), key(1, 2, { id: 'b', easing: 'bezier', bezierHandles: { outX: 1 } })]

  test('a keyframe nearly at the same time replaces the old one', () => {
    // The gap of 0.0005 is within the tolerance. The id and the curve of the old keyframe are gone
    // from the result.
    expect(engine.addKeyframe(list, 1.0005, 7)).toEqual([
      list[0],
      { time: 1.0005, value: 7, easing: 'linear' },
    ])
    expect(engine.addKeyframe(list, 0.5, 7).map(({ time }) => time)).toEqual([0, 0.5, 1])
    // Guards the rule that edits leave the list they were given as it was.
    expect(list).toHaveLength(2)
  })

  test('moving lands on a frame and keeps the order', () => {
    // 2.01 at 30 fps is frame 60.3, rounded to 60, so the first keyframe lands at 2, behind the
    // one at 1.
    expect(engine.moveKeyframe(list, 0, 2.01, 30).map(({ time }) => time)).toEqual([1, 2])
  })

  test('handles go with their curve', () => {
    expect(engine.updateKeyframeEasing(list, 1, 'linear')[1]).toEqual({
      id: 'b',
      time: 1,
      value: 2,
      easing: 'linear',
    })
    expect(engine.updateKeyframeEasing(list, 1, 'bezier')[1]).toEqual(list[1])
  })
})

describe('a time remap', () => {
  // Two keyframes at 2 make the jump from 4 to 1.
  const keyframes = (easing?: EasingName, bezierHandles?: BezierHandles) => [
    { time: 0, value: 0, easing, bezierHandles },
    { time: 2, value: 4 },
    { time: 2, value: 1 },
    { time: 3, value: 1 },
  ]
  // At the shared time the later keyframe counts. Ease-in gives 1.261 of 4, about 0.315 at half
  // the way, so it isn't the same curve as the engine's 0.25.
  test.each([
    ['runs evenly', 1, undefined, 2],
    ['holds the first value before its first keyframe', -1, undefined, 0],
    ['jumps where two keyframes share a time', 2, undefined, 1],
    ['starts slowly', 1, 'ease-in' as const, 1.261],
    ['is half-way in the middle of a soft curve', 1, 'ease-in-out' as const, 2],
    ['stands still', 1.99, 'hold' as const, 0],
    ['is even without handles', 1, 'bezier' as const, 2],
  ])('%s', (_, time, easing, value) => {
    expect(evaluateTimeRemap(time, keyframes(easing))).toBeCloseTo(value, 3)
  })

  test('changes nothing until it has keyframes, and none of the times it starts with', () => {
    expect(evaluateTimeRemap(3.2, [])).toBe(3.2)
    expect(evaluateTimeRemap(3.2, defaultTimeRemapKeyframes(5))).toBe(3.2)
  })
})

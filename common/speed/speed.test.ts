import { describe, expect, test } from 'vitest'
import type { SpeedCurve, SpeedSettings } from '@/common/project'
import {
  buildSpeedTimeMap,
  clampSpeedRate,
  clipTimeToSourceTime,
  formatSpeedRate,
  playedSourceLength,
  speedAdjustedDuration,
  speedCurveValueAt,
  speedEffectCurve,
  speedMappedSourceTime,
  speedPart,
} from '.'

const curve = (easing: SpeedCurve['easing'], ...points: [number, number][]): SpeedCurve => ({
  points: points.map(([t, v]) => ({ t, v })),
  easing,
})
const effect = (type: string): SpeedSettings => ({ mode: 'effect', effect: { type } })
const pairs = (speed: SpeedSettings | undefined) => speed?.curve?.points.map(({ t, v }) => [t, v])

describe('a clip at another speed', () => {
  test.each([
    [{ mode: 'standard', rate: 2 }, 5],
    [effect('slowmo'), 20],
    [{ mode: 'curve', curve: curve('linear', [0, 4], [1, 4]) }, 2.5],
    [{ mode: 'curve' }, 10],
    [effect('unknown'), 10],
    [undefined, 10],
  ] as [SpeedSettings | undefined, number][])('%j lays 10 s of source over %s s', (speed, duration) => {
    expect(speedAdjustedDuration(10, speed)).toBeCloseTo(duration, 9)
    expect(playedSourceLength({ duration, speed })).toBeCloseTo(10, 9)
  })

  test.each([
    ['linear', 0.5, 3],
    ['smooth', 0.35, 2.3125],
    ['linear', 0.1, 2],
    ['linear', 0.9, 4],
  ] as const)('a %s curve has at %s the rate %s', (easing, position, rate) => {
    expect(speedCurveValueAt(curve(easing, [0.8, 4], [0.2, 2]), position)).toBeCloseTo(rate, 9)
  })

  test('plays its whole source, spread by the curve', () => {
    const duration = speedAdjustedDuration(10, effect('flash-in'))
    const clip = { inPoint: 0, outPoint: 10, duration, speed: effect('flash-in') }
    expect(clipTimeToSourceTime(clip, duration / 2)).toBeCloseTo(6.875, 2)
    expect(clipTimeToSourceTime(clip, duration)).toBeCloseTo(10, 9)
    expect(buildSpeedTimeMap(speedEffectCurve({ type: 'hero' })!).source.at(-1)).toBeCloseTo(1, 12)
  })

  test('a constant speed runs on past the clip unless it is held', () => {
    const clip = {
      inPoint: 2,
      sourceIn: 2,
      sourceOut: 6,
      duration: 8,
      speed: { mode: 'standard', rate: 0.5 } as const,
    }
    expect(clipTimeToSourceTime(clip, 4)).toBe(4)
    expect(clipTimeToSourceTime(clip, 12)).toBe(8)
    expect(speedMappedSourceTime(clip, 12)).toBe(6)
  })
})

describe('cutting a speed', () => {
  const splitSpeedAt = (speed: SpeedSettings, cut: number) => [
    speedPart(speed, 0, cut),
    speedPart(speed, cut, 1),
  ]

  test('divides the curve at the cut', () => {
    const [a, b] = splitSpeedAt({ mode: 'curve', curve: curve('linear', [0, 1], [0.5, 3], [1, 1]) }, 0.25)
    expect(pairs(a)).toEqual([
      [0, 1],
      [1, 2],
    ])
    expect(pairs(b)).toEqual([
      [0, 2],
      [(0.5 - 0.25) / 0.75, 3],
      [1, 1],
    ])
    const [c, d] = splitSpeedAt({ mode: 'curve', curve: curve('linear', [0.2, 2], [0.6, 4]) }, 0.5)
    expect(pairs(c)!.flat()).toEqual([0, 2, 0.4, 2, 1, expect.closeTo(3.5)])
    expect(pairs(d)!.flat()).toEqual([0, expect.closeTo(3.5), expect.closeTo(0.2), 4, 1, 4])
  })

  test('leaves the pictures of both pieces where they were', () => {
    const speed = effect('hero')
    const duration = speedAdjustedDuration(10, speed)
    const clip = { inPoint: 0, outPoint: 10, duration, speed }
    const at = duration * 0.5
    const middle = clipTimeToSourceTime(clip, at)
    const [left, right] = splitSpeedAt(speed, 0.5)
    const a = { inPoint: 0, outPoint: middle, duration: at, speed: left }
    const b = { inPoint: middle, outPoint: 10, duration: duration - at, speed: right }
    for (const share of [0.1, 0.5, 0.9]) {
      expect(clipTimeToSourceTime(a, at * share)).toBeCloseTo(clipTimeToSourceTime(clip, at * share), 6)
      expect(clipTimeToSourceTime(b, at * share)).toBeCloseTo(clipTimeToSourceTime(clip, at + at * share), 6)
    }
  })
})

test('rates have a lower limit and a short text', () => {
  expect([0.05, 50, Number.NaN, -3].map(clampSpeedRate)).toEqual([0.1, 50, 1, 0.1])
  expect([1, 2, 0.5, 1.25].map(formatSpeedRate)).toEqual(['1x', '2x', '0.5x', '1.3x'])
})

import { clamp01, keptFor, lookUp } from '@/common/basics'
import type { SpeedCurve, SpeedEffect, SpeedPoint, SpeedSettings } from '@/common/project'

/** Slower than this a curve would make a clip endless. */
const SLOWEST = 0.001
const ROUNDING = 1e-9

const points = (...pairs: [number, number][]): SpeedPoint[] => pairs.map(([t, v]) => ({ t, v }))

const ramp: SpeedCurve = {
  points: points([0, 1], [0.2, 1], [0.4, 3], [0.6, 3], [0.8, 1], [1, 1]),
  easing: 'smooth',
}

const EFFECT_CURVES: Record<string, (effect: SpeedEffect) => SpeedCurve> = {
  'speed-ramp': () => ramp,
  montage: () => ramp,
  hero: () => ({
    points: points([0, 2], [0.3, 2], [0.4, 0.3], [0.6, 0.3], [0.7, 2], [1, 2]),
    easing: 'smooth',
  }),
  'bullet-time': () => ({
    points: points([0, 1], [0.35, 1], [0.45, 0.1], [0.55, 0.1], [0.65, 1], [1, 1]),
    easing: 'smooth',
  }),
  'flash-in': () => ({ points: points([0, 5], [0.3, 1], [1, 1]), easing: 'smooth' }),
  'flash-out': () => ({ points: points([0, 1], [0.7, 1], [1, 5]), easing: 'smooth' }),
  slowmo: () => ({ points: points([0, 0.5], [1, 0.5]), easing: 'linear' }),
  stutter: ({ stutterCount }) => {
    const steps = 2 * (stutterCount || 5)
    const list = Array.from({ length: steps + 1 }, (_, j) => ({ t: j / steps, v: j % 2 ? 3 : 0.2 }))
    return { points: list, easing: 'linear' }
  },
  'freeze-beat': ({ freezeDuration }) => ({
    points: points(
      [0, 1],
      [0.4, 1],
      [0.45, 0.01],
      [0.45 + 0.1 * (freezeDuration || 0.3), 0.01],
      [0.55, 1],
      [1, 1],
    ),
    easing: 'linear',
  }),
}

const curveOfEffect = keptFor((effect: SpeedEffect) => lookUp(EFFECT_CURVES, effect.type)?.(effect))

export const speedEffectCurve = (effect: SpeedEffect | undefined): SpeedCurve | undefined =>
  effect && curveOfEffect(effect)

export function speedCurveOf(speed: SpeedSettings | undefined): SpeedCurve | undefined {
  if (speed?.mode === 'curve') return speed.curve
  return speed?.mode === 'effect' ? speedEffectCurve(speed.effect) : undefined
}

export const sortedPoints = (curve: SpeedCurve) => (curve.points ?? []).toSorted((a, b) => a.t - b.t)

export function valueAt(sorted: SpeedPoint[], easing: SpeedCurve['easing'], position: number): number {
  const x = clamp01(position)
  let lower: SpeedPoint | undefined
  let upper: SpeedPoint | undefined
  for (const point of sorted) {
    if (point.t <= x) lower = point
    if (point.t >= x) {
      upper ??= point
      if (point.t > x) break
    }
  }
  if (!lower || !upper) return (lower ?? upper)?.v ?? 1
  if (lower.t >= upper.t) return lower.v
  let p = (x - lower.t) / (upper.t - lower.t)
  if (easing === 'smooth') p = p * p * (3 - 2 * p)
  return lower.v + (upper.v - lower.v) * p
}

/** The curve as it was drawn, and the part of it that the clip plays. */
export const partOf = (curve: SpeedCurve) => curve.part ?? { of: curve, from: 0, to: 1 }

function ratesOf(curve: SpeedCurve): (position: number) => number {
  const { of, from, to } = partOf(curve)
  const sorted = sortedPoints(of)
  return (position) => valueAt(sorted, of.easing, from + clamp01(position) * (to - from))
}

/** The playback rate at a place of the clip, 0 at its start and 1 at its end. */
export const speedCurveValueAt = (curve: SpeedCurve, position: number) => ratesOf(curve)(position)

/** How much longer than its source a clip lasts along the curve. */
export function curveStretch(curve: SpeedCurve, steps = 200): number {
  const rateAt = ratesOf(curve)
  let sum = 0
  for (let j = 0; j < steps; j++) sum += 1 / Math.max(SLOWEST, rateAt(j / steps))
  return sum / steps
}

/** The curve of the clip between two of its places, which may lie outside of it. */
export function curveBetween(curve: SpeedCurve, start: number, end: number): SpeedCurve {
  const old = partOf(curve)
  const place = (position: number) => {
    const at = old.from + position * (old.to - old.from)
    return Math.abs(at - Math.round(at)) < ROUNDING ? Math.round(at) : at
  }
  const part = { of: old.of, from: place(start), to: place(end) }
  const { of, from, to } = part
  if (from === 0 && to === 1) return of
  const sorted = sortedPoints(of)
  const first = valueAt(sorted, of.easing, from)
  const last = sorted.find(({ t }) => t === to)?.v ?? valueAt(sorted, of.easing, to)
  const inner = sorted
    .filter(({ t }) => t > from && t < to)
    .map((point) => ({ ...point, t: (point.t - from) / (to - from) }))
  return { points: [{ t: 0, v: first }, ...inner, { t: 1, v: last }], easing: of.easing, part }
}

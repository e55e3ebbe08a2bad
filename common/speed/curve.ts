import type { SpeedCurve, SpeedEffect, SpeedPoint, SpeedSettings } from '@/common/project'

/** Slower than this a curve would make a clip endless. */
const SLOWEST = 0.001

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

const effectCurves = new WeakMap<SpeedEffect, SpeedCurve | undefined>()

export function speedEffectCurve(effect: SpeedEffect | undefined): SpeedCurve | undefined {
  if (!effect) return undefined
  if (!effectCurves.has(effect))
    effectCurves.set(
      effect,
      Object.hasOwn(EFFECT_CURVES, effect.type) ? EFFECT_CURVES[effect.type]!(effect) : undefined,
    )
  return effectCurves.get(effect)
}

/** The curve that the settings play along; none for a constant speed. */
export function speedCurveOf(speed: SpeedSettings | undefined): SpeedCurve | undefined {
  if (speed?.mode === 'curve') return speed.curve
  return speed?.mode === 'effect' ? speedEffectCurve(speed.effect) : undefined
}

export const sortedPoints = (curve: SpeedCurve) => [...(curve.points ?? [])].sort((a, b) => a.t - b.t)

function valueAt(sorted: SpeedPoint[], easing: SpeedCurve['easing'], position: number): number {
  const x = Math.min(1, Math.max(0, position))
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

/** The playback rate at a place of the clip, 0 at its start and 1 at its end. */
export const speedCurveValueAt = (curve: SpeedCurve, position: number) =>
  valueAt(sortedPoints(curve), curve.easing, position)

/** How much longer than its source a clip lasts along the curve. */
export function curveStretch(curve: SpeedCurve, steps = 200): number {
  const sorted = sortedPoints(curve)
  let sum = 0
  for (let j = 0; j < steps; j++) sum += 1 / Math.max(SLOWEST, valueAt(sorted, curve.easing, j / steps))
  return sum / steps
}

/** Which fraction of the source is reached at which fraction of the clip; both rise from 0 to 1. */
export interface SpeedTimeMap {
  timeline: number[]
  source: number[]
}

export function buildSpeedTimeMap(curve: SpeedCurve, steps = 200): SpeedTimeMap {
  const sorted = sortedPoints(curve)
  const timeline = [0]
  const source = [0]
  for (let i = 1; i <= steps; i++) {
    timeline.push(i / steps)
    source.push(source[i - 1]! + valueAt(sorted, curve.easing, (i - 0.5) / steps) / steps)
  }
  const end = source[steps]!
  return { timeline, source: end > 0 && end !== 1 ? source.map((value) => value / end) : source }
}

const timeMaps = new WeakMap<SpeedCurve, SpeedTimeMap>()

/** The curve's map, built once for as long as the curve stays the same record. */
export function speedTimeMapOf(curve: SpeedCurve): SpeedTimeMap {
  let map = timeMaps.get(curve)
  if (!map) timeMaps.set(curve, (map = buildSpeedTimeMap(curve)))
  return map
}

function lookUp(value: number, from: number[], to: number[]): number {
  const u = Math.min(1, Math.max(0, value))
  let low = 0
  let high = from.length - 1
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (from[middle]! <= u) low = middle
    else high = middle
  }
  const span = from[high]! - from[low]!
  return span === 0 ? to[low]! : to[low]! + ((to[high]! - to[low]!) * (u - from[low]!)) / span
}

export const sourceFractionAt = (fraction: number, map: SpeedTimeMap, scale = 1) =>
  lookUp(fraction, map.timeline, map.source) * scale

export const timelineFractionAt = (fraction: number, map: SpeedTimeMap, scale = 1) =>
  lookUp(fraction, map.source, map.timeline) * scale

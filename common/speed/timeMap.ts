import { clamp, clamp01, countPassing, keptFor } from '@/common/basics'
import type { SpeedCurve } from '@/common/project'
import { partOf, sortedPoints, valueAt } from './curve'

/** Which fraction of the source is reached at which fraction of the clip; both rise from 0 to 1. */
export interface SpeedTimeMap {
  timeline: number[]
  source: number[]
}

export function buildSpeedTimeMap(curve: SpeedCurve, steps = 200): SpeedTimeMap {
  if (curve.part) return mapBetween(buildSpeedTimeMap(curve.part.of, steps), curve.part.from, curve.part.to)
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

/** A part of a map, with the steps of the whole so that it leads to the same pictures. */
function mapBetween(map: SpeedTimeMap, from: number, to: number): SpeedTimeMap {
  const places = [from, ...map.timeline.filter((place) => place > from && place < to), to]
  const share = (values: number[]) => {
    const first = values[0]!
    const length = values.at(-1)! - first
    return values.map((value) => (length > 0 ? (value - first) / length : 0))
  }
  return {
    timeline: share(places),
    source: share(places.map((place) => followOn(place, map.timeline, map.source))),
  }
}

/** The curve's map, built once for as long as the curve stays the same record. */
export const speedTimeMapOf = keptFor((curve: SpeedCurve) => buildSpeedTimeMap(curve))

/**
 * Both ways between the time of a clip and its source, as fractions of what it plays; past its ends too, where a trim
 * may take them.
 */
export function curveWays(curve: SpeedCurve) {
  const { of, from, to } = partOf(curve)
  const { timeline, source } = speedTimeMapOf(of)
  const first = followOn(from, timeline, source)
  const length = followOn(to, timeline, source) - first || 1
  return {
    toSource: (place: number) => (followOn(from + place * (to - from), timeline, source) - first) / length,
    toClip: (place: number) => (followOn(first + place * length, source, timeline) - from) / (to - from),
  }
}

/** Past the ends of a map it goes on as it began or ended. */
function followOn(value: number, from: number[], to: number[]): number {
  const passed = countPassing(from, (one) => one <= value)
  const high = clamp(passed, 1, from.length - 1)
  const low = high - 1
  const span = from[high]! - from[low]!
  return span === 0 ? to[low]! : to[low]! + ((to[high]! - to[low]!) * (value - from[low]!)) / span
}

const lookUp = (value: number, from: number[], to: number[]) => followOn(clamp01(value), from, to)

export const sourceFractionAt = (fraction: number, map: SpeedTimeMap, scale = 1) =>
  lookUp(fraction, map.timeline, map.source) * scale

export const timelineFractionAt = (fraction: number, map: SpeedTimeMap, scale = 1) =>
  lookUp(fraction, map.source, map.timeline) * scale

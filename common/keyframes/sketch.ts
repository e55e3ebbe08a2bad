import { solveEquations } from '@/common/geometry'
import type { Keyframe } from '@/common/project'

interface Sample {
  time: number
  value: number
}

interface Smoothed extends Sample {
  /** Per second. */
  slope: number
}

/** Seconds around a moment that say where a hand was going: it trembles faster than it turns. */
const STEADINESS = 0.1

/** Fewer places say nothing of a bend. */
const FEWEST = 4

/** Where a hand has rested, or a busy machine has looked away, each place counts as it is. */
function unsteadied(samples: readonly Sample[], at: number): Smoothed {
  const [before, after] = [samples[at - 1] ?? samples[at]!, samples[at + 1] ?? samples[at]!]
  const span = after.time - before.time
  return { ...samples[at]!, slope: span > 0 ? (after.value - before.value) / span : 0 }
}

/** The curve that a trembling hand meant, with its slopes. */
const steadied = (samples: readonly Sample[]): Smoothed[] =>
  samples.map(({ time }, at) => {
    const near = new Set(
      samples.flatMap((other) => (Math.abs(other.time - time) <= 2 * STEADINESS ? [other.time] : [])),
    )
    if (near.size < FEWEST) return unsteadied(samples, at)
    const sums = Array<number>(5).fill(0)
    const right = [0, 0, 0]
    for (const other of samples) {
      const away = (other.time - time) / STEADINESS
      if (Math.abs(away) > 3) continue
      const weight = Math.exp((-away * away) / 2)
      for (let power = 0; power < 5; power++) sums[power]! += weight * away ** power
      for (let power = 0; power < 3; power++) right[power]! += weight * away ** power * other.value
    }
    const rows = [0, 1, 2].map((row) => [0, 1, 2].map((column) => sums[row + column]!))
    const [value, slope] = solveEquations(rows, right) as [number, number, number]
    return { time, value, slope: slope / STEADINESS }
  })

const THIRD = 1 / 3

/** Where the curve between two places is, if it leaves and reaches them at their slopes. */
function between(from: Smoothed, to: Smoothed, time: number): number {
  const span = to.time - from.time
  const t = (time - from.time) / span
  const s = 1 - t
  const [out, into] = [from.value + from.slope * span * THIRD, to.value - to.slope * span * THIRD]
  return s ** 3 * from.value + 3 * s * s * t * out + 3 * s * t * t * into + t ** 3 * to.value
}

/** A little more than nothing: between equal values there is no curve. */
const FLAT = 0.5

function keyframeOf(from: Smoothed, to: Smoothed | undefined): Keyframe {
  const value = Math.round(from.value * 100) / 100
  const rise = to && to.value - from.value
  if (!to || !rise || Math.abs(rise) < FLAT) return { time: from.time, value, easing: 'linear' }
  const span = (to.time - from.time) * THIRD
  const handles = {
    outX: THIRD,
    outY: (from.slope * span) / rise,
    inX: 2 * THIRD,
    inY: 1 - (to.slope * span) / rise,
  }
  return { time: from.time, value, easing: 'bezier', bezierHandles: handles }
}

/** Few keyframes with soft curves between them, which stay as near to a drawn movement as the tolerance says. */
export function sketchedKeyframes(samples: readonly Sample[], tolerance: number): Keyframe[] {
  const curve = steadied(samples)
  const last = curve.length - 1
  // A curve can turn only at a keyframe.
  const turns = curve.flatMap(({ slope }, i) =>
    i > 0 && i < last && slope * curve[i - 1]!.slope < 0 ? [i] : [],
  )
  const kept = new Set([0, last])
  const stretches: [from: number, to: number][] = [[0, last]]
  while (stretches.length) {
    const [from, to] = stretches.pop()!
    if (to - from < 2) continue
    const [a, b] = [curve[from]!, curve[to]!]
    const isFlat = Math.abs(a.value - b.value) < FLAT
    let worst = { at: -1, miss: tolerance }
    for (let i = from + 1; i < to; i++) {
      const { time, value } = curve[i]!
      const miss = Math.abs(value - (isFlat ? a.value : between(a, b, time)))
      if (miss > worst.miss) worst = { at: i, miss }
    }
    if (worst.at < 0) continue
    const turn = turns.find((i) => i > from && i < to && Math.abs(i - worst.at) < (to - from) / 3)
    const at = turn ?? worst.at
    kept.add(at)
    stretches.push([from, at], [at, to])
  }
  const knots = [...kept].sort((a, b) => a - b).map((i) => curve[i]!)
  return knots.map((knot, i) => keyframeOf(knot, knots[i + 1]))
}

import { clamp } from '@/common/basics'
import { solveEquations } from '@/common/geometry'
import type { ImageColorStats } from './stats'

/** The sliders that a match sets, each from -100 to 100. */
const SLIDERS = ['exposure', 'contrast', 'saturation', 'temperature'] as const
export type ColorMatchAdjustments = Record<(typeof SLIDERS)[number], number>
/** A difference of the means that nobody sees, of 0 to 1. */
const UNSEEN = 0.006
const ROUNDS = 12
/** Of a slider: far enough to tell from noise, near enough to be straight. */
const STEP = 4
/** Keeps sliders still that do nothing for the picture. */
const INERTIA = 2e-7

type Values = readonly number[]

/** How far a picture is from the reference: in its channels, its contrast and how colourful it is. */
const apart = (wanted: ImageColorStats, { r, g, b, lumaStd, chroma }: ImageColorStats): Values => [
  r - wanted.r,
  g - wanted.g,
  b - wanted.b,
  lumaStd - wanted.lumaStd,
  chroma - wanted.chroma,
]

const squares = (values: Values) => values.reduce((sum, value) => sum + value * value, 0)

/**
 * Finds the sliders with which a clip looks most like its reference, by trying them on its picture: each changes what
 * the others do. Sliders that are right already stay where they are.
 */
export function fitColorMatch(
  wanted: ImageColorStats,
  start: ColorMatchAdjustments,
  measure: (tried: ColorMatchAdjustments) => ImageColorStats | null,
): ColorMatchAdjustments | null {
  const named = (values: Values) =>
    Object.fromEntries(SLIDERS.map((name, i) => [name, values[i]!])) as unknown as ColorMatchAdjustments
  const differences = (values: Values): Values | null => {
    const stats = measure(named(values))
    return stats && apart(wanted, stats)
  }
  let best: Values = SLIDERS.map((name) => start[name])
  let off = differences(best)
  if (!off) return null
  if (off.every((difference) => Math.abs(difference) < UNSEEN)) return start
  let caution = 1e-4
  for (let round = 0; round < ROUNDS; round++) {
    const slopes = SLIDERS.map((_, i) => {
      const way = best[i]! > 100 - STEP ? -STEP : STEP
      const moved = differences(best.with(i, best[i]! + way)) ?? off!
      return moved.map((value, k) => (value - off![k]!) / way)
    })
    const normal = slopes.map((row, i) =>
      slopes.map(
        (other, j) =>
          row.reduce((sum, value, k) => sum + value * other[k]!, 0) * (i === j ? 1 + caution : 1) +
          (i === j ? INERTIA : 0),
      ),
    )
    const steps = solveEquations(
      normal,
      slopes.map((row) => -row.reduce((sum, value, k) => sum + value * off![k]!, 0)),
    )
    const next = best.map((value, i) => clamp(value + steps[i]!, -100, 100))
    const result = differences(next)
    if (result && squares(result) < squares(off)) {
      best = next
      off = result
      caution /= 10
    } else caution *= 30
  }
  return named(best.map(Math.round))
}

import { productsOf } from '@/common/audio'

/** What voices are told apart by lies below half of it. */
export const SAMPLE_RATE = 8000
const STEP = 80
const STEPS_A_SECOND = SAMPLE_RATE / STEP
/** Less in common shows nothing. */
const LEAST_STEPS = STEPS_A_SECOND / 2
/** Lags closer than this are one place. */
const ONE_PLACE = 5

/** The sums of all values before each one. */
function sumsOf(values: ArrayLike<number>, termOf = (value: number) => value): Float64Array {
  const sums = new Float64Array(values.length + 1)
  for (let i = 0; i < values.length; i++) sums[i + 1] = sums[i]! + termOf(values[i]!)
  return sums
}

/** How loud a recording is every 10 ms against the second around it: all microphones of a room have that in common. */
export function outlineOf(samples: Int16Array): Float32Array {
  const loudness = new Float64Array(Math.floor(samples.length / STEP))
  for (let i = 0; i < loudness.length; i++) {
    let power = 0
    // Differences leave out rumble.
    for (let k = i * STEP + 1; k < (i + 1) * STEP; k++) power += (samples[k]! - samples[k - 1]!) ** 2
    loudness[i] = Math.log(power / STEP + 1)
  }
  const sums = sumsOf(loudness)
  return Float32Array.from(loudness, (value, i) => {
    const from = Math.max(0, i - STEPS_A_SECOND / 2)
    const to = Math.min(loudness.length, i + STEPS_A_SECOND / 2)
    return value - (sums[to]! - sums[from]!) / (to - from)
  })
}

/**
 * Where one outline may lie in the other over their whole lengths, in samples; the likeliest places first, and more than
 * the least number only as long as they are nearly as likely.
 */
export function likelyLags(a: Float32Array, b: Float32Array, least: number, most: number): number[] {
  if (!a.length || !b.length) return []
  const products = productsOf(a, b)
  const square = (value: number) => value * value
  const [energyA, energyB] = [sumsOf(a, square), sumsOf(b, square)]
  const places: { lag: number; score: number }[] = []
  for (let lag = 1 - b.length; lag < a.length; lag++) {
    const [fromA, fromB] = [Math.max(0, lag), Math.max(0, -lag)]
    const length = Math.min(a.length - fromA, b.length - fromB)
    if (length < LEAST_STEPS) continue
    const energy = (energyA[fromA + length]! - energyA[fromA]!) * (energyB[fromB + length]! - energyB[fromB]!)
    const product = products[(lag + products.length) % products.length]!
    // In a few moments any two sounds are alike: the longer they are, the more it says.
    const score = energy > 0 ? product * Math.sqrt(length / energy) : 0
    if (score > 2) places.push({ lag, score })
  }
  places.sort((one, other) => other.score - one.score)
  const found: number[] = []
  for (const { lag, score } of places) {
    if (found.length === most || (found.length >= least && score < places[0]!.score / 2)) break
    if (found.every((other) => Math.abs(other - lag) > ONE_PLACE)) found.push(lag)
  }
  return found.map((lag) => lag * STEP)
}

/**
 * First samples, in b, of stretches in which both outlines have the most in common: one in each part of what overlaps. The
 * likeliest comes first.
 */
export function commonPlaces(
  a: Float32Array,
  b: Float32Array,
  lag: number,
  length: number,
  mostParts: number,
): number[] {
  const [shift, span] = [Math.round(lag / STEP), Math.floor(length / STEP)]
  const from = Math.max(0, -shift)
  const to = Math.min(b.length, a.length - shift)
  const sums = sumsOf(b.subarray(from, to).map((value, i) => value * a[from + i + shift]!))
  const common = (at: number) => sums[at + span]! - sums[at]!
  const parts = Math.min(mostParts, Math.floor((to - from) / span))
  const places = Array.from({ length: parts }, (_, part) => {
    const first = Math.floor(((to - from) * part) / parts)
    const last = Math.floor(((to - from) * (part + 1)) / parts) - span
    let best = first
    for (let at = first; at <= last; at++) if (common(at) > common(best)) best = at
    return best
  })
  return places.sort((one, other) => common(other) - common(one)).map((at) => (from + at) * STEP)
}

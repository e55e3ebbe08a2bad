import { fft } from '@/common/audio'

export interface SoundLag {
  /** Samples after the beginning of the first sound at which the second one begins. */
  lag: number
  /** Likeness, 0 to 1. */
  score: number
}

/** Scores this close to the best one are the same. */
const SAME = 1e-9
/** In a few moments any two sounds may be alike by chance: this part of the shorter one must lie over the other. */
const LEAST_OVERLAP = 1 / 4

const energyOf = (samples: Float32Array) => samples.reduce((sum, sample) => sum + sample * sample, 0)

/** The sums of a[i + lag] * b[i] for all lags from -most to most, made piece by piece: sounds may be long. */
function productsOf(a: Float32Array, b: Float32Array, most: number): Float64Array {
  const size = 2 ** Math.ceil(Math.log2(Math.min(4 * most, a.length + b.length) + 2 * most + 2))
  const step = size - 2 * most - 1
  const spectrum = { re: new Float64Array(size), im: new Float64Array(size) }
  const transform = (samples: Float32Array, from: number, length: number) => {
    const re = new Float64Array(size)
    const im = new Float64Array(size)
    re.set(samples.subarray(Math.max(0, from), Math.max(0, from + length)), Math.max(0, -from))
    fft(re, im)
    return { re, im }
  }
  for (let at = 0; at < b.length && at - most < a.length; at += step) {
    const piece = transform(b, at, step)
    const around = transform(a, at - most, step + 2 * most)
    for (let k = 0; k < size; k++) {
      // Its other sign makes the forward transform the way back.
      spectrum.re[k]! += around.re[k]! * piece.re[k]! + around.im[k]! * piece.im[k]!
      spectrum.im[k]! -= around.im[k]! * piece.re[k]! - around.re[k]! * piece.im[k]!
    }
  }
  fft(spectrum.re, spectrum.im)
  return spectrum.re.subarray(0, 2 * most + 1).map((sum) => sum / size)
}

/** Where one sound lies in the other: the first lag of those at which they are most alike. */
export function crossCorrelateAudio(a: Float32Array, b: Float32Array, maxLag: number): SoundLag {
  const most = Math.min(Math.round(maxLag), Math.max(a.length, b.length))
  if (a.length === 0 || b.length === 0) return { lag: 0, score: 0 }
  const products = productsOf(a, b, most)
  const least = Math.max(1, Math.floor(Math.min(a.length, b.length) * LEAST_OVERLAP))
  // The energy of what overlaps, kept up from lag to lag.
  const [wholeA, wholeB] = [prefixes(a), prefixes(b)]
  let best: SoundLag = { lag: 0, score: 0 }
  for (let lag = -most; lag <= most; lag++) {
    const [fromA, fromB] = [Math.max(0, lag), Math.max(0, -lag)]
    const length = Math.min(a.length - fromA, b.length - fromB)
    if (length < least) continue
    const energy = (wholeA[fromA + length]! - wholeA[fromA]!) * (wholeB[fromB + length]! - wholeB[fromB]!)
    const score = energy > 0 ? products[lag + most]! / Math.sqrt(energy) : 0
    if (score > best.score + SAME) best = { lag, score }
  }
  return { lag: best.lag, score: Math.min(1, best.score) }
}

/** The energy of all samples before each one. */
function prefixes(samples: Float32Array): Float64Array {
  const sums = new Float64Array(samples.length + 1)
  for (let i = 0; i < samples.length; i++) sums[i + 1] = sums[i]! + samples[i]! ** 2
  return sums
}

/** Root mean square. */
export const levelOf = (samples: Float32Array) => Math.sqrt(energyOf(samples) / Math.max(1, samples.length))

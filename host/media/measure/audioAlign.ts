import { productsOf } from '@/common/audio'

interface Lag {
  /** Samples. */
  lag: number
  /** Likeness, -1 to 1. */
  score: number
}

/** Scores this close to the best one are summed exactly: the transform is off by far less. */
const SAFE_MARGIN = 1e-9

/** Where the reference sits in the piece; the earliest place of those that fit best. */
export function bestLag(ref: ArrayLike<number>, piece: ArrayLike<number>): Lag {
  const count = ref.length
  const lags = piece.length - count + 1
  const energy = energyOf(ref, count)
  if (count === 0 || lags < 1 || !(energy > 0)) return { lag: 0, score: 0 }

  const products = productsOf(piece, ref)
  const size = new Float64Array(lags)
  let window = energyOf(piece, count)
  for (let lag = 0; lag < lags; lag++) {
    if (lag > 0) window += piece[lag + count - 1]! ** 2 - piece[lag - 1]! ** 2
    size[lag] = Math.sqrt(energy * Math.max(0, window))
  }
  const scoreOf = (product: number, lag: number) => (size[lag] === 0 ? 0 : product / size[lag]!)

  let top = Number.NEGATIVE_INFINITY
  for (let lag = 0; lag < lags; lag++) top = Math.max(top, scoreOf(products[lag]!, lag))
  let best: Lag = { lag: 0, score: Number.NEGATIVE_INFINITY }
  for (let lag = 0; lag < lags; lag++) {
    if (scoreOf(products[lag]!, lag) < top - SAFE_MARGIN) continue
    let product = 0
    for (let i = 0; i < count; i++) product += ref[i]! * piece[lag + i]!
    const score = scoreOf(product, lag)
    if (score > best.score) best = { lag, score }
  }
  return best
}

function energyOf(samples: ArrayLike<number>, count: number) {
  let energy = 0
  for (let i = 0; i < Math.min(count, samples.length); i++) energy += samples[i]! ** 2
  return energy
}

/** How much later than expected the reference begins in the piece, whose samples begin `lead` seconds before. */
export function offsetSeconds(ref: ArrayLike<number>, piece: ArrayLike<number>, rate: number, lead: number) {
  const { lag, score } = bestLag(ref, piece)
  return { offsetS: Math.round((lag / rate - lead) * 10_000) / 10_000, score }
}

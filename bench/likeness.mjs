const SQUARE = 64
/** Of equal pictures. */
const MOST = 99

const inDecibels = (sum, count) =>
  sum > 0 ? Math.min(MOST, 10 * Math.log10((255 ** 2 * count) / sum)) : MOST

/**
 * How like two pictures are in decibels, and the square in which they differ most. Both are as films store them:
 * brightness of each pixel, then two colours of each four.
 */
export function likeness(one, other, width) {
  const pixels = one.length / 1.5
  const across = Math.ceil(width / SQUARE)
  const sums = new Float64Array(across * Math.ceil(pixels / width / SQUARE))
  /** Ten times what differs, without colours. */
  const differences = new Uint8Array(one.length).fill(128)
  const planes = [
    [0, pixels, 1],
    [pixels, pixels * 1.25, 2],
    [pixels * 1.25, one.length, 2],
  ]
  for (const [from, to, step] of planes)
    for (let i = from; i < to; i++) {
      const x = ((i - from) % (width / step)) * step
      const y = Math.floor((i - from) / (width / step)) * step
      const miss = Math.abs(one[i] - other[i])
      sums[Math.floor(y / SQUARE) * across + Math.floor(x / SQUARE)] += miss ** 2
      const at = y * width + x
      differences[at] = Math.max(step === 1 ? 0 : differences[at], Math.min(255, 10 * miss))
    }
  const worst = sums.indexOf(Math.max(...sums))
  const all = sums.reduce((all, sum) => all + sum, 0)
  return {
    decibels: inDecibels(all, one.length),
    square: {
      decibels: inDecibels(sums[worst], SQUARE ** 2 * 1.5),
      x: (worst % across) * SQUARE,
      y: Math.floor(worst / across) * SQUARE,
    },
    differences,
  }
}

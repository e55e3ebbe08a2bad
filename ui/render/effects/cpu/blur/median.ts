/*
 * Replaces a channel's codes by the median of the square around them. A histogram, weighted by
 * alpha, slides along a row: one column enters, the median is moved from where it last stood, and
 * one column leaves. This spares sorting the square anew for each pixel.
 */
import { copyPixels } from '../../pixels'
import type { EffectOf, Pixels } from '../../types'

const CHANNELS: Record<string, number[]> = { rgb: [0, 1, 2], r: [0], g: [1], b: [2], alpha: [3] }

/**
 * Each channel's middle value of a square around each pixel: specks go, edges stay. Pixels count as far as they are
 * seen, or else a title's soft shadow would blacken its letters.
 */
export const applyMedian: EffectOf<'median'> = (image, { radius, channels }) => {
  const reach = Math.round(radius)
  if (reach < 1) return image
  const out = copyPixels(image)
  for (const channel of CHANNELS[channels] ?? []) medianOfChannel(image, out, channel, reach)
  return out
}

function medianOfChannel({ data, width, height }: Pixels, out: Pixels, channel: number, reach: number) {
  const size = 2 * reach + 1
  const counts = new Int32Array(256)
  const rows = new Int32Array(size)
  for (let y = 0; y < height; y++) {
    // Offsets of the square's rows with the channel added; rows beyond the edge repeat the
    // outermost one.
    for (let k = 0; k < size; k++)
      rows[k] = Math.min(Math.max(y + k - reach, 0), height - 1) * width * 4 + channel
    counts.fill(0)
    let median = 0
    // Weight of the codes under median; count and both loops must keep it so.
    let below = 0
    let all = 0
    const count = (x: number, change: number) => {
      const column = (x < 0 ? 0 : x >= width ? width - 1 : x) * 4
      for (let k = 0; k < size; k++) {
        const i = rows[k]! + column
        const code = data[i]!
        // Alpha itself counts evenly.
        const weight = channel === 3 ? change : change * data[i - channel + 3]!
        counts[code]! += weight
        all += weight
        if (code < median) below += weight
      }
    }
    for (let x = -reach; x < reach; x++) count(x, 1)
    for (let x = 0; x < width; x++) {
      count(x + reach, 1)
      // Equal weights at 10, 20 and 200 settle on 20. With no weight at all, the last median
      // stays.
      while (2 * below > all) below -= counts[--median]!
      while (2 * (below + counts[median]!) < all) below += counts[median++]!
      out.data[(y * width + x) * 4 + channel] = median
      count(x - reach, -1)
    }
  }
}

import { copyPixels } from '../../pixels'
import type { EffectOf, Pixels } from '../../types'

const CHANNELS: Record<string, number[]> = { rgb: [0, 1, 2], r: [0], g: [1], b: [2], alpha: [3] }

/** Each channel's middle value of a square around each pixel: specks go, edges stay. */
export const applyMedian: EffectOf<'median'> = (image, { radius, channels }) => {
  const reach = Math.round(radius)
  if (reach < 1) return image
  const out = copyPixels(image)
  for (const channel of CHANNELS[channels] ?? []) medianOfChannel(image, out, channel, reach)
  return out
}

function medianOfChannel({ data, width, height }: Pixels, out: Pixels, channel: number, reach: number) {
  const size = 2 * reach + 1
  const half = (size * size) >> 1
  const counts = new Uint16Array(256)
  const rows = new Int32Array(size)
  for (let y = 0; y < height; y++) {
    for (let k = 0; k < size; k++)
      rows[k] = Math.min(Math.max(y + k - reach, 0), height - 1) * width * 4 + channel
    counts.fill(0)
    let median = 0
    let below = 0
    const count = (x: number, change: number) => {
      const column = (x < 0 ? 0 : x >= width ? width - 1 : x) * 4
      for (let k = 0; k < size; k++) {
        const code = data[rows[k]! + column]!
        counts[code]! += change
        if (code < median) below += change
      }
    }
    for (let x = -reach; x < reach; x++) count(x, 1)
    for (let x = 0; x < width; x++) {
      count(x + reach, 1)
      while (below > half) below -= counts[--median]!
      while (below + counts[median]! <= half) below += counts[median++]!
      out.data[(y * width + x) * 4 + channel] = median
      count(x - reach, -1)
    }
  }
}

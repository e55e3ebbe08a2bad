import { clamp } from '@/common/basics'
import { seededRandom } from '@/common/random'
import { newPixels } from '../../pixels'
import type { EffectIn } from '../../types'

/** Squares with the mean colour of what they cover. */
export const applyPixelate: EffectIn<'pixelate'> = (image, { amount }, { scale }) => {
  const { width, height, data } = image
  const largest = Math.min(width, height) / 8
  const size = Math.round(scale + (largest - scale) * (amount / 100))
  if (amount <= 0 || size <= 1) return image
  const out = newPixels(width, height)
  for (let top = 0; top < height; top += size)
    for (let left = 0; left < width; left += size) {
      const bottom = Math.min(top + size, height)
      const right = Math.min(left + size, width)
      const sum = [0, 0, 0, 0]
      for (let y = top; y < bottom; y++)
        for (let i = (y * width + left) * 4; i < (y * width + right) * 4; i++) sum[i & 3]! += data[i]!
      const count = (bottom - top) * (right - left)
      for (let y = top; y < bottom; y++)
        for (let i = (y * width + left) * 4; i < (y * width + right) * 4; i++)
          out.data[i] = sum[i & 3]! / count
    }
  return out
}

/** Grains of the picture change places with others near them. */
export const applyScatter: EffectIn<'scatter'> = (image, { amount, randomness, grain }, { scale }) => {
  const reach = (amount * randomness) / 100
  if (reach <= 0) return image
  const { width, height } = image
  const out = newPixels(width, height)
  const from = new Uint32Array(image.data.buffer)
  const to = new Uint32Array(out.data.buffer)
  // As many grains in a small copy as in the film, so that each one goes the same way.
  const size = Math.max(1, Math.round(grain / scale)) * scale
  const columns = Math.ceil(width / size)
  const moves = new Float32Array(2 * columns * Math.ceil(height / size))
  for (let start = 0, row = 0; start < moves.length; start += 2 * columns, row++) {
    // Each row by itself: rounding may leave a copy room for one more grain.
    const random = seededRandom(12345 + row)
    for (let k = start; k < start + 2 * columns; k++) moves[k] = (random() * 2 - 1) * reach
  }
  for (let y = 0, p = 0; y < height; y++) {
    const row = Math.floor(y / size) * columns
    for (let x = 0; x < width; x++, p++) {
      const move = (row + Math.floor(x / size)) * 2
      const fromX = clamp(Math.round(x + moves[move]!), 0, width - 1)
      const fromY = clamp(Math.round(y + moves[move + 1]!), 0, height - 1)
      to[p] = from[fromY * width + fromX]!
    }
  }
  return out
}

/*
 * Calms noise by replacing a pixel with the mean of its neighbourhood, where similar colours count
 * most, so edges survive. `likeness` makes the table of weights once per picture, `meanOfAlike`
 * uses it for each pixel, and the two effects decide how much of the mean to take. Both read from
 * the input and write to a copy, so pixels already calmed do not influence later ones.
 */
import { clamp } from '@/common/basics'
import { copyPixels, luma } from '../../pixels'
import type { EffectIn, EffectOf, Pixels } from '../../types'

/** In pictures of many pixels, every second or third neighbour is enough. */
const MOST_STEPS = 5

/**
 * Writes the mean of a pixel's square, in which pixels count less the more their colour differs. On a panorama the
 * left and the right edge are neighbours.
 */
function meanOfAlike(
  to: number[],
  { data, width, height }: Pixels,
  x: number,
  y: number,
  radius: number,
  weights: Float64Array,
  isPanorama: boolean,
) {
  const i = (y * width + x) * 4
  const r0 = data[i]!
  const g0 = data[i + 1]!
  const b0 = data[i + 2]!
  let r = 0
  let g = 0
  let b = 0
  let sum = 0
  // Radius 6 is read in steps of 2 and radius 40 in steps of 8, so no more than 11 by 11 pixels
  // are visited. The reach is a multiple of the step, so the pixel itself is among them; its
  // weight of 1 keeps the sum above zero.
  const step = Math.ceil(radius / MOST_STEPS)
  const reach = step * Math.round(radius / step)
  for (let row = y - reach; row <= y + reach; row += step) {
    if (row < 0 || row >= height) continue
    for (let dx = -reach; dx <= reach; dx += step) {
      let column = x + dx
      if (column < 0 || column >= width) {
        if (!isPanorama) continue
        // The width is added first because a remainder keeps its minus sign: column -2 of 64
        // becomes 62.
        column = (column + width) % width
      }
      const n = (row * width + column) * 4
      const nr = data[n]!
      const ng = data[n + 1]!
      const nb = data[n + 2]!
      const weight = weights[Math.abs(nr - r0) + Math.abs(ng - g0) + Math.abs(nb - b0)]!
      r += nr * weight
      g += ng * weight
      b += nb * weight
      sum += weight
    }
  }
  to[0] = r / sum
  to[1] = g / sum
  to[2] = b / sum
}

/**
 * Three channels differ by 765 at most, hence 766 entries. With a tolerance of 40, a difference of
 * 40 weighs 0.37 and one of 120 just 0.05.
 */
const likeness = (tolerance: number) =>
  Float64Array.from({ length: 766 }, (_, difference) => Math.exp(-difference / tolerance))

export const applyVRDeNoise: EffectIn<'vr-denoise', 'scale'> = (image, { strength }, { scale }) => {
  const share = clamp(strength / 100, 0, 1)
  const { width, height } = image
  if (share === 0) return image
  const reach = Math.min(Math.max(1, Math.round(3 * share * scale)), width)
  const out = copyPixels(image)
  const weights = likeness(50 * share + 1)
  const mean = [0, 0, 0]
  // Rows within reach of the top or bottom keep their colours from the copy.
  for (let y = reach; y < height - reach; y++)
    for (let x = 0; x < width; x++) {
      meanOfAlike(mean, image, x, y, reach, weights, true)
      out.data.set(mean, (y * width + x) * 4)
    }
  return out
}

/** Calms the noise in brightness and in colour, each as far as wished. */
export const applyReduceNoise: EffectOf<'reduceNoise'> = (image, { luminance, color, radius }) => {
  const { width, height, data } = image
  const reach = Math.max(1, radius)
  const byLight = luminance / 100
  const byColour = color / 100
  if (byLight <= 0 && byColour <= 0) return image
  const out = copyPixels(image)
  const weights = likeness(40)
  const mean = [0, 0, 0]
  for (let y = 0, i = 0; y < height; y++) {
    for (let x = 0; x < width; x++, i += 4) {
      meanOfAlike(mean, image, x, y, reach, weights, false)
      const light = luma(data[i]!, data[i + 1]!, data[i + 2]!)
      const calmLight = luma(mean[0]!, mean[1]!, mean[2]!)
      // Mixing by `byColour` already moves the brightness by that share, and this adds the rest up
      // to `byLight`. From light 100 to a calm 110, with shares of 1 and 0.5, the mix brings 5 and
      // the shift another 5.
      const shift = (calmLight - light) * (byLight - byColour)
      for (let c = 0; c < 3; c++) {
        const code = data[i + c]!
        out.data[i + c] = code + (mean[c]! - code) * byColour + shift
      }
    }
  }
  return out
}

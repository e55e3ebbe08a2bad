/*
 * Adds a number of discs to a copy of the picture, one after the other. Place, size and tint come
 * from the seed and the disc's index alone, so no state is kept between frames.
 */
import { eachPixelAround, screen } from '../../marks'
import { copyPixels } from '../../pixels'
import type { EffectFrame, Pixels } from '../../types'

interface Bokeh {
  intensity?: number
  count?: number
  minSize?: number
  maxSize?: number
  seed?: number
}

/** Soft discs of warm light over the picture; a seed always gives the same ones. */
export function applyBokeh(
  image: Pixels,
  { intensity = 50, count = 20, minSize, maxSize, seed = 42 }: Bokeh,
  { scale }: EffectFrame,
): Pixels {
  const out = copyPixels(image)
  const { width, height, data } = out
  const smallest = minSize ?? 10 * scale
  const largest = maxSize ?? 40 * scale
  const random = (n: number) => {
    // The fraction of a large sine jumps about between 0 and 1 as `n` grows, yet is the same for
    // the same `n`.
    const value = Math.sin(seed * 9301 + n * 49297) * 49297
    return value - Math.floor(value)
  }
  for (let k = 0; k < count; k++) {
    const cx = random(3 * k) * width
    const cy = random(3 * k + 1) * height
    const radius = smallest + random(3 * k + 2) * (largest - smallest)
    const colour = [255, 240 + random(5 * k) * 15, 200 + random(5 * k + 1) * 55]
    // Light fades with the square of the distance: at intensity 50 it is 0.3 in the middle, 0.225
    // halfway and 0 at the rim.
    eachPixelAround(out, cx + 0.5, cy + 0.5, radius, (p, away) =>
      screen(data, p * 4, colour, (1 - (away / radius) ** 2) * (intensity / 100) * 0.6),
    )
  }
  return out
}

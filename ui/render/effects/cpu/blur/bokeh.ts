import { clamp } from '@/common/basics'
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
    const value = Math.sin(seed * 9301 + n * 49297) * 49297
    return value - Math.floor(value)
  }
  for (let k = 0; k < count; k++) {
    const cx = random(3 * k) * width
    const cy = random(3 * k + 1) * height
    const radius = smallest + random(3 * k + 2) * (largest - smallest)
    const green = 240 + random(5 * k) * 15
    const blue = 200 + random(5 * k + 1) * 55
    const right = clamp(Math.ceil(cx + radius), 0, width - 1)
    const bottom = clamp(Math.ceil(cy + radius), 0, height - 1)
    for (let y = clamp(Math.floor(cy - radius), 0, height); y <= bottom; y++)
      for (let x = clamp(Math.floor(cx - radius), 0, width); x <= right; x++) {
        const square = ((x - cx) ** 2 + (y - cy) ** 2) / (radius * radius)
        if (square > 1) continue
        const light = (1 - square) * (intensity / 100) * 0.6
        const i = (y * width + x) * 4
        data[i] = 255 - (255 - data[i]!) * (1 - light)
        data[i + 1] = 255 - (255 - data[i + 1]!) * (1 - (green * light) / 255)
        data[i + 2] = 255 - (255 - data[i + 2]!) * (1 - (blue * light) / 255)
      }
  }
  return out
}

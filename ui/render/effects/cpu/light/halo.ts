import { clamp } from '@/common/basics'
import { luma } from '../../pixels'
import { boxMean, type Plane } from '../../planes'
import type { EffectIn, Pixels } from '../../types'

/** Red, green and blue light of bright places, each value for `part` pixels each way: a wide halo has nothing fine. */
function lightOf({ width, height, data }: Pixels, threshold: number, part: number) {
  const level = Math.min(threshold, 0.99)
  const wide = Math.ceil(width / part)
  const high = Math.ceil(height / part)
  const colours: Plane[] = [0, 1, 2].map(() => new Float32Array(wide * high))
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const [r, g, b] = [data[i]!, data[i + 1]!, data[i + 2]!]
      const top = Math.max(r, g, b)
      if (top <= level * 255) continue
      // A colour as strong as a lamp's shines like white.
      const tone = luma(r, g, b)
      const bright = (tone + (1 - Math.min(r, g, b) / top) * (top - tone)) / 255
      if (bright <= level) continue
      const share = (((bright - level) / (1 - level)) ** 3 * data[i + 3]!) / (255 * 255 * part * part)
      const at = Math.floor(y / part) * wide + Math.floor(x / part)
      colours[0]![at]! += r * share
      colours[1]![at]! += g * share
      colours[2]![at]! += b * share
    }
  return { width: wide, height: high, part, colours }
}

const varianceOfBox = (radius: number) => (radius * radius + radius) / 3

/** Blurs by a variance, also one between those of whole boxes. */
function softened(plane: Plane, width: number, variance: number): Plane {
  let radius = 0
  while (2 * varianceOfBox(radius + 1) <= variance) radius++
  const step = varianceOfBox(radius + 1) - varianceOfBox(radius)
  const missing = Math.max(0, variance - 2 * varianceOfBox(radius)) / step
  const first = boxMean(plane, width, missing > 1 ? radius + 1 : radius, true)
  const narrow = boxMean(first, width, radius, true)
  const wider = boxMean(first, width, radius + 1, true)
  const share = missing % 1
  return narrow.map((value, p) => value + (wider[p]! - value) * share)
}

/** Lets light fall on a picture; with `spills` also on what is clear around it. */
function shine(
  image: Pixels,
  { width: wide, height: high, part, colours }: ReturnType<typeof lightOf>,
  strength: number,
  spills = false,
) {
  const { width, height, data } = image
  // Lamps are far brighter than the white that stands for them.
  const [reds, greens, blues] = colours.map((plane) =>
    plane.map((light) => ((8 * light) / (1 + 7 * light)) * strength),
  ) as [Plane, Plane, Plane]
  /** One row of the picture, but only so many values wide as the light has. */
  const line = new Float32Array(wide * 3 + 3)
  for (let y = 0, i = 0; y < height; y++) {
    const top = clamp((y + 0.5) / part - 0.5, 0, high - 1)
    const row = Math.floor(top) * wide
    const below = row + (top < high - 1 ? wide : 0)
    const down = top % 1
    for (let k = 0, at = 0; k < wide; k++, at += 3) {
      line[at] = reds[row + k]! * (1 - down) + reds[below + k]! * down
      line[at + 1] = greens[row + k]! * (1 - down) + greens[below + k]! * down
      line[at + 2] = blues[row + k]! * (1 - down) + blues[below + k]! * down
    }
    line.copyWithin(wide * 3, wide * 3 - 3, wide * 3)
    for (let x = 0; x < width; x++, i += 4) {
      const left = Math.min(Math.max((x + 0.5) / part - 0.5, 0), wide - 1)
      const at = Math.floor(left) * 3
      const right = left % 1
      const r = line[at]! + (line[at + 3]! - line[at]!) * right
      const g = line[at + 1]! + (line[at + 4]! - line[at + 1]!) * right
      const b = line[at + 2]! + (line[at + 5]! - line[at + 2]!) * right
      const most = Math.max(r, g, b)
      if (most < 0.001) continue
      const alpha = spills ? data[i + 3]! / 255 : 1
      const whole = 1 - (1 - alpha) * (1 - most)
      data[i] = (255 - (255 - data[i]! * alpha) * (1 - r)) / whole
      data[i + 1] = (255 - (255 - data[i + 1]! * alpha) * (1 - g)) / whole
      data[i + 2] = (255 - (255 - data[i + 2]! * alpha) * (1 - b)) / whole
      if (spills) data[i + 3] = whole * 255
    }
  }
  return image
}

/** Lets bright places shine on what lies around them. */
export const applyGlow: EffectIn<'glow', 'scale'> = (image, { intensity, radius, threshold }, { scale }) => {
  if (intensity <= 0) return image
  const reach = clamp(radius, 0, 100 * Math.max(1, scale))
  const part = clamp(Math.floor(reach / 6), 1, 8)
  const light = lightOf(image, threshold / 100, part)
  const own = part > 1 ? (part ** 2 - 1) / 12 + part ** 2 / 6 : 0
  const variance = Math.max(0, ((reach + 1) ** 2 - 1) / 6 - own) / part ** 2
  const colours = light.colours.map((plane) => softened(plane, light.width, variance))
  return shine(image, { ...light, colours }, intensity / 100, true)
}

/** In which each place gathers the light on its way to the centre, and then once more between two of them. */
const RAY_STEPS = 24

/** Pulls bright places to rays away from a centre. */
export const applyCCLightRays: EffectIn<'cc-light-rays', 'scale'> = (
  image,
  { intensity, centerX, centerY, radius },
  { scale },
) => {
  if (intensity <= 0 || radius <= 0) return image
  const light = lightOf(image, 0.7, clamp(Math.round(2 * scale), 1, 4))
  const { width, height, part } = light
  const cx = (centerX / 100) * (image.width / part)
  const cy = (centerY / 100) * (image.height / part)
  const end = 1 - (0.9 * radius) / 100
  // Each step is the same share of what is left to the centre: once along all of the way, once between two steps of it.
  const gathered = ([reds, greens, blues]: Plane[], isBetween: boolean) => {
    const steps = Array.from({ length: RAY_STEPS }, (_, k) => {
      const left = end ** (k / RAY_STEPS / (isBetween ? RAY_STEPS : 1))
      return { left, weight: isBetween ? 1 : left * (left - end + 0.001) }
    })
    const weights = steps.reduce((sum, { weight }) => sum + weight, 0)
    const out = light.colours.map((plane) => new Float32Array(plane.length))
    for (let y = 0, p = 0; y < height; y++)
      for (let x = 0; x < width; x++, p++) {
        let [r, g, b] = [0, 0, 0]
        for (const { left, weight } of steps) {
          const column = Math.min(Math.max(Math.floor(cx + (x + 0.5 - cx) * left), 0), width - 1)
          const row = Math.min(Math.max(Math.floor(cy + (y + 0.5 - cy) * left), 0), height - 1)
          const at = row * width + column
          r += reds![at]! * weight
          g += greens![at]! * weight
          b += blues![at]! * weight
        }
        out[0]![p] = r / weights
        out[1]![p] = g / weights
        out[2]![p] = b / weights
      }
    return out
  }
  const colours = gathered(gathered(light.colours, false), true)
  return shine(image, { ...light, colours }, intensity / 100)
}

import { clamp } from '@/common/basics'
import { luma } from '../../pixels'
import { boxMean, type Plane } from '../../planes'
import type { EffectFrame, Pixels } from '../../types'

interface Glow {
  intensity: number
  radius: number
  threshold: number
}

interface Light {
  width: number
  height: number
  /** Pixels of the picture's along one of its own. */
  part: number
  /** Red, green and blue. */
  colours: Plane[]
}

/** The light of bright places, each value for a square of pixels: a wide halo has nothing fine. */
function lightOf({ width, height, data }: Pixels, threshold: number, part: number): Light {
  const level = Math.min(threshold, 0.99)
  const wide = Math.ceil(width / part)
  const high = Math.ceil(height / part)
  const colours = [0, 1, 2].map(() => new Float32Array(wide * high))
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
function softened(plane: Plane, width: number, height: number, variance: number): Plane {
  let radius = 0
  while (2 * varianceOfBox(radius + 1) <= variance) radius++
  const step = varianceOfBox(radius + 1) - varianceOfBox(radius)
  const missing = Math.max(0, variance - 2 * varianceOfBox(radius)) / step
  const first = boxMean(plane, width, height, missing > 1 ? radius + 1 : radius, true)
  const narrow = boxMean(first, width, height, radius, true)
  const wider = boxMean(first, width, height, radius + 1, true)
  const share = missing % 1
  return narrow.map((value, p) => value + (wider[p]! - value) * share)
}

/** Lets light fall on a picture; with `spills` also on what is clear around it. */
function shine(
  image: Pixels,
  { width: wide, height: high, part, colours }: Light,
  strength: number,
  spills = false,
) {
  const { width, height, data } = image
  const lit = [0, 0, 0]
  for (let y = 0, i = 0; y < height; y++) {
    const top = clamp((y + 0.5) / part - 0.5, 0, high - 1)
    const row = Math.floor(top) * wide
    const below = row + (top < high - 1 ? wide : 0)
    const down = top % 1
    for (let x = 0; x < width; x++, i += 4) {
      const left = clamp((x + 0.5) / part - 0.5, 0, wide - 1)
      const column = Math.floor(left)
      const beside = Math.min(column + 1, wide - 1)
      const right = left - column
      let most = 0
      for (let c = 0; c < 3; c++) {
        const plane = colours[c]!
        const upper = plane[row + column]! * (1 - right) + plane[row + beside]! * right
        const lower = plane[below + column]! * (1 - right) + plane[below + beside]! * right
        const sum = upper + (lower - upper) * down
        // Lamps are far brighter than the white that stands for them.
        lit[c] = ((8 * sum) / (1 + 7 * sum)) * strength
        most = Math.max(most, lit[c]!)
      }
      if (most < 0.001) continue
      const alpha = spills ? data[i + 3]! / 255 : 1
      const whole = 1 - (1 - alpha) * (1 - most)
      for (let c = 0; c < 3; c++) data[i + c] = (255 - (255 - data[i + c]! * alpha) * (1 - lit[c]!)) / whole
      if (spills) data[i + 3] = whole * 255
    }
  }
  return image
}

/** Lets bright places shine on what lies around them. */
export function applyGlow(
  image: Pixels,
  { intensity, radius, threshold }: Glow,
  { scale }: Pick<EffectFrame, 'scale'>,
): Pixels {
  if (intensity <= 0) return image
  const reach = clamp(radius, 0, 100 * Math.max(1, scale))
  const part = clamp(Math.floor(reach / 6), 1, 8)
  const light = lightOf(image, threshold / 100, part)
  const own = part > 1 ? (part ** 2 - 1) / 12 + part ** 2 / 6 : 0
  const variance = Math.max(0, ((reach + 1) ** 2 - 1) / 6 - own) / part ** 2
  const colours = light.colours.map((plane) => softened(plane, light.width, light.height, variance))
  return shine(image, { ...light, colours }, intensity / 100, true)
}

interface Rays {
  intensity: number
  centerX: number
  centerY: number
  radius: number
}

/** In which each place gathers the light on its way to the centre, and then once more between two of them. */
const RAY_STEPS = 24

/** Pulls bright places to rays away from a centre. */
export function applyCCLightRays(
  image: Pixels,
  { intensity, centerX, centerY, radius }: Rays,
  { scale }: Pick<EffectFrame, 'scale'>,
): Pixels {
  if (intensity <= 0 || radius <= 0) return image
  const light = lightOf(image, 0.7, clamp(Math.round(2 * scale), 1, 4))
  const { width, height, part } = light
  const cx = (centerX / 100) * (image.width / part)
  const cy = (centerY / 100) * (image.height / part)
  const gathered = (plane: Plane, reach: number) => {
    const out = new Float32Array(plane.length)
    for (let y = 0, p = 0; y < height; y++)
      for (let x = 0; x < width; x++, p++) {
        let sum = 0
        let weights = 0
        for (let k = 0; k < RAY_STEPS; k++) {
          const way = (reach * k) / RAY_STEPS
          const column = clamp(Math.floor(x + 0.5 + (cx - x - 0.5) * way), 0, width - 1)
          const row = clamp(Math.floor(y + 0.5 + (cy - y - 0.5) * way), 0, height - 1)
          const weight = 1 - k / RAY_STEPS
          sum += plane[row * width + column]! * weight
          weights += weight
        }
        out[p] = sum / weights
      }
    return out
  }
  const reach = (0.9 * radius) / 100
  const colours = light.colours.map((plane) => gathered(gathered(plane, reach), reach / RAY_STEPS))
  return shine(image, { ...light, colours }, intensity / 100)
}

/*
 * Smears a picture by averaging copies of it, read at places between pixels. Both effects do so
 * twice: first with a few copies far apart, then with a few more that fill the gaps between them,
 * which is cheaper than one dense pass. `add` and `writeMean` share one running sum for this.
 */
import { newPixels } from '../../pixels'
import { boxMean, lumaPlane } from '../../planes'
import type { EffectOf, Pixels } from '../../types'

/**
 * Shared by all smears here: the calls of `add` for one pixel must be followed by its `writeMean`,
 * which also clears the sum for the next.
 */
const sum = new Float64Array(4)

/** Adds the colour between four pixels to the sum. */
function add(data: Uint8ClampedArray, width: number, height: number, x: number, y: number) {
  const px = x < 0 ? 0 : x > width - 1 ? width - 1 : x
  const py = y < 0 ? 0 : y > height - 1 ? height - 1 : y
  const left = px | 0
  const top = py | 0
  const fx = px - left
  const fy = py - top
  const a = (top * width + left) * 4
  // A neighbour is read just when the place lies beyond the pixel itself, so the last column and
  // row never reach outside the data.
  const b = fx > 0 ? a + 4 : a
  const c = fy > 0 ? a + width * 4 : a
  const d = c + b - a
  const wd = fx * fy
  // The four shares add up to 1: for fx 0.25 and fy 0.5 they are 0.375, 0.125, 0.375 and 0.125.
  const wb = fx - wd
  const wc = fy - wd
  const wa = 1 - fx - wc
  sum[0]! += data[a]! * wa + data[b]! * wb + data[c]! * wc + data[d]! * wd
  sum[1]! += data[a + 1]! * wa + data[b + 1]! * wb + data[c + 1]! * wc + data[d + 1]! * wd
  sum[2]! += data[a + 2]! * wa + data[b + 2]! * wb + data[c + 2]! * wc + data[d + 2]! * wd
  sum[3]! += data[a + 3]! * wa + data[b + 3]! * wb + data[c + 3]! * wc + data[d + 3]! * wd
}

function writeMean({ data }: Pixels, i: number, count: number) {
  for (let k = 0; k < 4; k++) data[i + k] = sum[k]! / count
  sum.fill(0)
}

/** Copies of the picture that make a smear, and how many at most go between two of them in a second turn. */
const COPIES = 12
const BETWEEN = 6

/** Smears towards and away from a centre, or around it. */
export const applyCCRadialBlur: EffectOf<'cc-radial-blur'> = (image, { type, amount, centerX, centerY }) => {
  if (amount === 0) return image
  const centre = [(centerX / 100) * image.width, (centerY / 100) * image.height] as const
  const isSpin = type === 'spin'
  // The distance between two copies of the first turn: an amount of 60 gives 0.6 / 12 = 0.05, over
  // which the second turn spreads its own.
  const gap = amount / 100 / COPIES
  return turn(turn(image, isSpin, amount / 100, COPIES, centre), isSpin, gap, BETWEEN, centre)
}

function turn(
  { width, height, data }: Pixels,
  isSpin: boolean,
  amount: number,
  copies: number,
  [cx, cy]: readonly [number, number],
): Pixels {
  const out = newPixels(width, height)
  // Runs from minus half the amount to one step short of plus half; with an even number of copies,
  // the one at k = copies / 2 stays in place.
  const parts = Array.from({ length: copies }, (_, k) => (k / copies - 0.5) * amount)
  // Zooming uses the formula of a rotation with a sine of 0 and a factor near 1 for the cosine.
  // For a spin the parts are radians.
  const cos = Float64Array.from(parts, (part) => (isSpin ? Math.cos(part) : 1 + part))
  const sin = Float64Array.from(parts, (part) => (isSpin ? Math.sin(part) : 0))
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const dx = x - cx
      const dy = y - cy
      for (let k = 0; k < copies; k++)
        add(data, width, height, cx + dx * cos[k]! - dy * sin[k]!, cy + dx * sin[k]! + dy * cos[k]!)
      writeMean(out, i, copies)
    }
  return out
}

const FOLLOWED = 8

/** Smears along the edges of what the picture shows, as a brush would. */
export const applyCCVectorBlur: EffectOf<'cc-vector-blur'> = (image, { amount, angle, ridgeSmoothing }) => {
  if (amount === 0) return image
  const { width, height } = image
  const light = boxMean(lumaPlane(image), width, Math.round(ridgeSmoothing))
  const across = new Float32Array(light.length)
  const down = new Float32Array(light.length)
  for (let y = 0, p = 0; y < height; y++)
    for (let x = 0; x < width; x++, p++) {
      const gx = light[x < width - 1 ? p + 1 : p]! - light[x > 0 ? p - 1 : p]!
      const gy = light[y < height - 1 ? p + width : p]! - light[y > 0 ? p - width : p]!
      // Brightness changes most across an edge, so a quarter turn leads along it. Where the
      // picture is flat, atan2 gives 0 and the smear runs vertically, plus the angle.
      const direction = Math.atan2(gy, gx) + Math.PI / 2 + (angle * Math.PI) / 180
      across[p] = Math.cos(direction)
      down[p] = Math.sin(direction)
    }
  const follow = ({ data }: Pixels, length: number, copies: number) => {
    const out = newPixels(width, height)
    for (let y = 0, p = 0; y < height; y++)
      for (let x = 0; x < width; x++, p++) {
        for (let k = 0; k < copies; k++) {
          const at = (k / copies - 0.5) * length
          add(data, width, height, x + at * across[p]!, y + at * down[p]!)
        }
        writeMean(out, p * 4, copies)
      }
    return out
  }
  // The second pass covers one eighth of the length, the gap between two copies of the first.
  return follow(follow(image, amount, FOLLOWED), amount / FOLLOWED, BETWEEN)
}

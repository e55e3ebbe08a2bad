import { clamp } from '@/common/basics'
import type { EffectOf, Pixels } from '../../types'

/** The picture's colours with its outermost pixels repeated all around. */
function padded({ data, width, height }: Pixels, margin: number) {
  const stride = (width + 2 * margin) * 3
  const codes = new Uint8Array(stride * (height + 2 * margin))
  for (let y = -margin, at = 0; y < height + margin; y++)
    for (let x = -margin; x < width + margin; x++, at += 3) {
      const i = (clamp(y, 0, height - 1) * width + clamp(x, 0, width - 1)) * 4
      codes[at] = data[i]!
      codes[at + 1] = data[i + 1]!
      codes[at + 2] = data[i + 2]!
    }
  return { codes, stride }
}

const STEPS = 128
const FAINTEST = 8

/** exp(-x) for x up to 8 in steps of 1/128; what lies beyond counts for nothing. */
const weights = Float32Array.from({ length: FAINTEST * STEPS }, (_, i) => Math.exp(-i / STEPS))

/** Each pixel becomes the mean of those nearby whose surroundings look alike: grain goes, texture stays. */
export const applyRemoveGrain: EffectOf<'removeGrain'> = (image, { strength, patchSize, searchSize }) => {
  if (strength <= 0) return image
  const { width, height, data } = image
  const patch = Math.max(0, Math.floor(patchSize / 2))
  const search = Math.max(1, Math.floor(searchSize / 2))
  const margin = patch + search
  const { codes, stride } = padded(image, margin)
  const tolerance = (strength / 100) * 30
  const toStep = STEPS / ((2 * patch + 1) ** 2 * 3 * tolerance * tolerance)

  // The pixel itself is one of its own kind.
  const sums = new Float32Array(width * height * 4)
  for (let i = 0; i < sums.length; i++) sums[i] = (i & 3) === 3 ? 1 : data[i]!

  const span = width + 2 * patch
  const differences = new Float32Array(span * (2 * patch + 1))
  const columns = new Float32Array(span)

  /** Adds two pixels to each other, at one distance for all at once, so that patches need no loops of their own. */
  const addNeighbours = (dx: number, dy: number) => {
    const away = dy * stride + dx * 3
    columns.fill(0)
    differences.fill(0)
    for (let row = -patch; row < height + patch; row++) {
      const slot = ((row + patch) % (2 * patch + 1)) * span
      let from = (row + margin) * stride + search * 3
      for (let x = 0; x < span; x++, from += 3) {
        const r = codes[from]! - codes[from + away]!
        const g = codes[from + 1]! - codes[from + away + 1]!
        const b = codes[from + 2]! - codes[from + away + 2]!
        const difference = r * r + g * g + b * b
        columns[x]! += difference - differences[slot + x]!
        differences[slot + x] = difference
      }
      const y = row - patch
      if (y < 0 || y + dy < 0 || y + dy >= height) continue
      let total = 0
      for (let x = 0; x < 2 * patch; x++) total += columns[x]!
      const first = Math.max(0, -dx)
      const last = Math.min(width, width - dx)
      for (let x = 0; x < width; x++) {
        total += columns[x + 2 * patch]!
        const step = total * toStep
        total -= columns[x]!
        if (step >= FAINTEST * STEPS || x < first || x >= last) continue
        const weight = weights[step | 0]!
        const at = (y * width + x) * 4
        const i = at + (dy * width + dx) * 4
        sums[at]! += data[i]! * weight
        sums[at + 1]! += data[i + 1]! * weight
        sums[at + 2]! += data[i + 2]! * weight
        sums[at + 3]! += weight
        sums[i]! += data[at]! * weight
        sums[i + 1]! += data[at + 1]! * weight
        sums[i + 2]! += data[at + 2]! * weight
        sums[i + 3]! += weight
      }
    }
  }

  // On large pictures every second neighbour is enough.
  const step = width > 640 ? 2 : 1
  for (let dy = -search; dy <= 0; dy += step)
    for (let dx = -search; dx <= search; dx += step) if (dy < 0 || dx < 0) addNeighbours(dx, dy)

  const out = new Uint8ClampedArray(data.length)
  for (let i = 0; i < out.length; i++) out[i] = (i & 3) === 3 ? data[i]! : sums[i]! / sums[i | 3]!
  return { width, height, data: out }
}

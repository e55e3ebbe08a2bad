import { clamp } from '@/common/basics'
import type { Pixels } from './types'

/** One value for each pixel, rows from the top. */
export type Plane = Float32Array

export function lumaPlane({ data }: Pixels): Plane {
  const plane = new Float32Array(data.length / 4)
  for (let i = 0, p = 0; p < plane.length; i += 4, p++)
    plane[p] = 0.299 * data[i]! + 0.587 * data[i + 1]! + 0.114 * data[i + 2]!
  return plane
}

export function alphaPlane({ data }: Pixels): Plane {
  const plane = new Float32Array(data.length / 4)
  for (let p = 0; p < plane.length; p++) plane[p] = data[p * 4 + 3]!
  return plane
}

/** What counts beyond the edges of a plane: its outermost values once more, one value everywhere, or nothing. */
type Beyond = 'outermost' | 'nothing' | number

/** Of how many values the mean is at each place of a line. */
const countsOf = (length: number, radius: number, beyond: Beyond) =>
  Float32Array.from({ length }, (_, i) =>
    beyond === 'nothing' ? Math.min(i + radius, length - 1) - Math.max(i - radius, 0) + 1 : 2 * radius + 1,
  )

const surroundings = (length: number, beyond: Beyond) =>
  new Float32Array(length).fill(typeof beyond === 'number' ? beyond : 0)

/** Each row as the means of all values up to a radius to both sides. */
export function meanRows(from: Plane, to: Plane, width: number, radius: number, beyond: Beyond) {
  const size = 2 * radius + 1
  const counts = countsOf(width, radius, beyond)
  // With its surroundings, so that no value needs to be asked whether it is one.
  const row = surroundings(width + size, beyond)
  for (let start = 0; start < from.length; start += width) {
    row.set(from.subarray(start, start + width), radius)
    if (beyond === 'outermost')
      row.fill(row[radius]!, 0, radius).fill(row[radius + width - 1]!, radius + width)
    let sum = 0
    for (let x = 0; x < size; x++) sum += row[x]!
    for (let x = 0; x < width; x++) {
      to[start + x] = sum / counts[x]!
      sum += row[x + size]! - row[x]!
    }
  }
}

/** The same for columns, all of them at once: memory lies in rows. */
export function meanColumns(from: Plane, to: Plane, width: number, radius: number, beyond: Beyond) {
  const height = from.length / width
  const counts = countsOf(height, radius, beyond)
  const outside = surroundings(width, beyond)
  const row = (y: number) => {
    const at = beyond === 'outermost' ? clamp(y, 0, height - 1) : y
    return at >= 0 && at < height ? from.subarray(at * width, (at + 1) * width) : outside
  }
  const sums = new Float64Array(width)
  for (let y = -radius; y <= radius; y++) {
    const next = row(y)
    for (let x = 0; x < width; x++) sums[x]! += next[x]!
  }
  for (let y = 0; y < height; y++) {
    const [next, last, count] = [row(y + radius + 1), row(y - radius), counts[y]!]
    for (let x = 0, p = y * width; x < width; x++, p++) {
      to[p] = sums[x]! / count
      sums[x]! += next[x]! - last[x]!
    }
  }
}

/**
 * Each value becomes the mean of a square around it. Beyond the edges there is nothing to count, or with
 * `repeatsEdge` the outermost values go on.
 */
export function boxMean(plane: Plane, width: number, radius: number, repeatsEdge = false): Plane {
  if (radius < 1) return plane
  const beyond = repeatsEdge ? 'outermost' : 'nothing'
  const across = new Float32Array(plane.length)
  const out = new Float32Array(plane.length)
  meanRows(plane, across, width, radius, beyond)
  meanColumns(across, out, width, radius, beyond)
  return out
}

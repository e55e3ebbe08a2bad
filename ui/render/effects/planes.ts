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

/**
 * Each value becomes the mean of a square around it. Beyond the edges there is nothing to count, or with
 * `repeatsEdge` the outermost values go on.
 */
export function boxMean(plane: Plane, width: number, height: number, radius: number, repeatsEdge = false) {
  if (radius < 1) return plane
  const out = new Float32Array(plane.length)
  const across = new Float32Array(plane.length)
  for (let y = 0; y < height; y++) meanOfLine(plane, across, y * width, 1, width, radius, repeatsEdge)
  for (let x = 0; x < width; x++) meanOfLine(across, out, x, width, height, radius, repeatsEdge)
  return out
}

function meanOfLine(
  from: Plane,
  to: Plane,
  start: number,
  step: number,
  length: number,
  radius: number,
  repeatsEdge: boolean,
) {
  const last = length - 1
  const first = from[start]!
  const end = from[start + last * step]!
  const outside = repeatsEdge ? 1 : 0
  let sum = first * radius * outside
  let count = radius * outside
  for (let k = 0; k < radius; k++) {
    const isInside = k <= last
    sum += isInside ? from[start + k * step]! : end * outside
    count += isInside ? 1 : outside
  }
  for (let i = 0; i < length; i++) {
    const entering = i + radius
    sum += entering <= last ? from[start + entering * step]! : end * outside
    count += entering <= last ? 1 : outside
    to[start + i * step] = sum / count
    const leaving = i - radius
    sum -= leaving >= 0 ? from[start + leaving * step]! : first * outside
    count -= leaving >= 0 ? 1 : outside
  }
}

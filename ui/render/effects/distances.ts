import type { Plane } from './planes'

const FAR = 1e20

/** Turns the squared distances along one line into those of a whole parabola around each place. */
function spreadLine(
  plane: Plane,
  start: number,
  step: number,
  length: number,
  from: Float64Array,
  tops: Int32Array,
  bounds: Float64Array,
) {
  let last = 0
  tops[0] = 0
  bounds[0] = -FAR
  for (let q = 0; q < length; q++) from[q] = plane[start + q * step]!
  for (let q = 1; q < length; q++) {
    let meeting = 0
    do {
      const top = tops[last]!
      meeting = (from[q]! - from[top]! + q * q - top * top) / (q - top) / 2
    } while (meeting <= bounds[last]! && --last >= 0)
    last++
    tops[last] = q
    bounds[last] = meeting
  }
  for (let q = 0, k = 0; q < length; q++) {
    while (k < last && bounds[k + 1]! < q) k++
    const top = tops[k]!
    plane[start + q * step] = from[top]! + (q - top) ** 2
  }
}

/**
 * How many pixels each pixel lies from the nearest one of a shape, 0 on it. `cover` tells how much of a pixel the shape
 * covers, 0 to 1, so that soft edges give smooth lines.
 */
export function distanceTo(width: number, height: number, cover: (p: number) => number): Plane {
  const plane = new Float32Array(width * height)
  for (let p = 0; p < plane.length; p++) {
    const share = cover(p)
    plane[p] = share >= 1 ? 0 : share <= 0 ? FAR : Math.max(0, 0.5 - share) ** 2
  }
  const longest = Math.max(width, height)
  const work = [new Float64Array(longest), new Int32Array(longest), new Float64Array(longest + 1)] as const
  for (let x = 0; x < width; x++) spreadLine(plane, x, width, height, ...work)
  for (let y = 0; y < height; y++) spreadLine(plane, y * width, 1, width, ...work)
  for (let p = 0; p < plane.length; p++) plane[p] = Math.sqrt(plane[p]!)
  return plane
}

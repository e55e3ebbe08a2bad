import type { Point } from '@/common/project'
import { solveEquations } from './solve'

/** Moves the points of a flat surface as a camera sees them from elsewhere: three rows of three, the last one 1. */
export type Homography = readonly number[]

/** Top left, top right, bottom right, bottom left. */
export type Quad = readonly [Point, Point, Point, Point]

export const SAME_PLACE: Homography = [1, 0, 0, 0, 1, 0, 0, 0, 1]

export function projected([a, b, c, d, e, f, g, h, i]: Homography, { x, y }: Point): Point {
  const w = g! * x + h! * y + i!
  return { x: (a! * x + b! * y + c!) / w, y: (d! * x + e! * y + f!) / w }
}

/** Around a middle and with lengths near 1, so that no number drowns another. */
function measureOf(points: readonly Point[]) {
  const x = points.reduce((sum, point) => sum + point.x, 0) / points.length
  const y = points.reduce((sum, point) => sum + point.y, 0) / points.length
  const size =
    points.reduce((sum, point) => sum + Math.hypot(point.x - x, point.y - y), 0) / points.length || 1
  return { x, y, size }
}

/** First the other move, then this one. */
export const times = (one: Homography, other: Homography): Homography =>
  Array.from({ length: 9 }, (_, i) => {
    const [row, column] = [3 * Math.floor(i / 3), i % 3]
    return (
      one[row]! * other[column]! + one[row + 1]! * other[column + 3]! + one[row + 2]! * other[column + 6]!
    )
  })

interface FitOptions {
  /** How much each pair counts. */
  weights?: readonly number[]
  /** How many pairs it takes to stretch or to tilt the surface; without them any four decide. */
  stiffness?: { stretch: number; tilt: number }
}

/** What brings points closest to others, four pairs at least; null where they lie on a line. */
export function homographyBetween(
  from: readonly Point[],
  to: readonly Point[],
  { weights, stiffness }: FitOptions = {},
): Homography | null {
  const [before, after] = [measureOf(from), measureOf(to)]
  const normal = Array.from({ length: 8 }, () => Array<number>(8).fill(0))
  const right = Array<number>(8).fill(0)
  from.forEach((point, k) => {
    const weight = weights?.[k] ?? 1
    if (!weight) return
    const [x, y] = [(point.x - before.x) / before.size, (point.y - before.y) / before.size]
    const [u, v] = [(to[k]!.x - after.x) / after.size, (to[k]!.y - after.y) / after.size]
    for (const [row, value] of [
      [[x, y, 1, 0, 0, 0, -u * x, -u * y], u],
      [[0, 0, 0, x, y, 1, -v * x, -v * y], v],
    ] as const)
      for (let i = 0; i < 8; i++) {
        right[i]! += weight * row[i]! * value
        for (let j = 0; j < 8; j++) normal[i]![j]! += weight * row[i]! * row[j]!
      }
  })
  if (stiffness) {
    const { stretch, tilt } = stiffness
    // A surface that is only turned and grown has the same numbers in both directions.
    for (const [i, j, sign] of [
      [0, 4, -1],
      [1, 3, 1],
    ] as const) {
      normal[i]![i]! += stretch
      normal[j]![j]! += stretch
      normal[i]![j]! += sign * stretch
      normal[j]![i]! += sign * stretch
    }
    normal[6]![6]! += tilt
    normal[7]![7]! += tilt
  }
  const found = [...solveEquations(normal, right), 1]
  if (!found.every(Number.isFinite)) return null
  const measured = [
    1 / before.size,
    0,
    -before.x / before.size,
    0,
    1 / before.size,
    -before.y / before.size,
    0,
    0,
    1,
  ]
  const placed = [after.size, 0, after.x, 0, after.size, after.y, 0, 0, 1]
  const whole = times(times(placed, found), measured)
  return whole.map((value) => value / whole[8]!)
}

/** The same as a step of a page's transform, for elements that are moved from their own middle. */
export const asTransform = ([a, b, c, d, e, f, g, h, i]: Homography): string =>
  `matrix3d(${[a, d, 0, g, b, e, 0, h, 0, 0, 1, 0, c, f, 0, i].map((value) => Number(value!.toPrecision(10))).join(', ')})`

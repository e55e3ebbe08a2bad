import type { Point } from '@/common/project'
import { pointBetween } from '../pathText'

/** A point on a line or curve, given by its control points, and the way it runs there. */
export function curveAt(points: readonly Point[], u: number): { point: Point; way: Point } {
  let rest = points
  // Halving the list of control points again and again leads to the point on the curve.
  while (rest.length > 2) rest = rest.slice(1).map((to, i) => pointBetween(rest[i]!, to, u))
  const [from, to] = [rest[0]!, rest.at(-1)!]
  return { point: pointBetween(from, to, u), way: { x: to.x - from.x, y: to.y - from.y } }
}

/** Points after the first one, at even steps of the curve. */
export const curvePoints = (points: readonly Point[], count: number): Point[] =>
  Array.from({ length: count }, (_, i) => curveAt(points, (i + 1) / count).point)

/** A curve as so many shorter ones in a row. */
export const curvePieces = (points: readonly Point[], count: number): Point[][] =>
  Array.from({ length: count }, (_, i) =>
    points.map((_, place) => {
      const shares = points.slice(1).map((_, step) => (i + (step < place ? 1 : 0)) / count)
      return shares.reduce(
        (rest, u) => rest.slice(1).map((to, k) => pointBetween(rest[k]!, to, u)),
        points,
      )[0]!
    }),
  )

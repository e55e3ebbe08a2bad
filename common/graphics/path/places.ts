/*
 * Tells whether a point lies inside filled paths, and how far it is from a line or a closed
 * outline. Curves are first turned into short straight lines, so an answer close to a curve is
 * approximate. Crossings are summed over all the paths, which lets one path cut a hole into
 * another.
 */
import { clamp01 } from '@/common/basics'
import type { BezierPath, Vec2 } from '../model/types'
import { pathSegments, pointAt } from './segments'
import { distance, mix, subtract } from './vector'

const STEPS = 16

/** Sixteen points for each curve; the last point of a closed path is its first. */
export function flattenBezierPath(path: BezierPath): Vec2[] {
  const { vertices, closed } = path
  // The steps stop at 15/16 of each curve, because the next curve begins with its end; the final
  // point has to be added by itself.
  const end = vertices[closed ? 0 : vertices.length - 1]
  if (!end) return []
  const points = pathSegments(path).flatMap((segment) =>
    Array.from({ length: STEPS }, (_, step) => pointAt(segment, step / STEPS)),
  )
  return [...points, end]
}

type FillRule = 'nonzero' | 'evenodd'

export function pointInPaths(paths: readonly BezierPath[], [x, y]: Vec2, rule: FillRule | string): boolean {
  let crossings = 0
  let winding = 0
  for (const path of paths) {
    if (path.vertices.length < 3) continue
    const points = flattenBezierPath(path)
    // Starting from the last point adds the side back to the first, so an open path is filled as
    // if closed.
    let [ax, ay] = points.at(-1)!
    for (const [bx, by] of points) {
      // Counts sides that a ray to the right crosses. A corner at the height of the point belongs
      // to one side of the comparison, so it is not counted twice, and level sides drop out before
      // the division by their height of zero.
      if (ay <= y !== by <= y && ax + ((y - ay) / (by - ay)) * (bx - ax) > x) {
        crossings++
        winding += by > ay ? 1 : -1
      }
      ;[ax, ay] = [bx, by]
    }
  }
  // Two nested paths in the same direction wind to 2: inside by nonzero, outside by evenodd. A
  // rule of another name counts as nonzero.
  return rule === 'evenodd' ? crossings % 2 === 1 : winding !== 0
}

export function distanceToLine(point: Vec2, a: Vec2, b: Vec2): number {
  const [dx, dy] = subtract(b, a)
  const [px, py] = subtract(point, a)
  const length = dx * dx + dy * dy
  // The share is kept within the line: from 0 0 to 10 0, the point 15 0 gives 1.5, limited to 1,
  // and a distance of 5. A line without length is measured from its start.
  return distance(point, mix(a, b, length > 0 ? clamp01((px * dx + py * dy) / length) : 0))
}

/** Of an outline that is closed. */
export const distanceToOutline = (point: Vec2, outline: readonly Vec2[]): number =>
  outline.reduce(
    (least, a, i) => Math.min(least, distanceToLine(point, a, outline[(i + 1) % outline.length]!)),
    Infinity,
  )

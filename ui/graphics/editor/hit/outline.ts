import { type BezierPath, type MergeTree, pathSegments, pointAt, type Vec2 } from '@/common/graphics'

const STEPS = 16

/** Sixteen points for each curve; the last point of a closed path is its first. */
export function flattenBezierPath(path: BezierPath): Vec2[] {
  const { vertices, closed } = path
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
    let [ax, ay] = points.at(-1)!
    for (const [bx, by] of points) {
      if (ay <= y !== by <= y && ax + ((y - ay) / (by - ay)) * (bx - ax) > x) {
        crossings++
        winding += by > ay ? 1 : -1
      }
      ;[ax, ay] = [bx, by]
    }
  }
  return rule === 'evenodd' ? crossings % 2 === 1 : winding !== 0
}

/** Merged as it is drawn: the last part is what the others are taken from. */
export function pointInMerge(
  paths: readonly BezierPath[],
  { mode, parts }: MergeTree,
  point: Vec2,
  rule: FillRule,
): boolean {
  const isIn = (part: number | MergeTree) => {
    if (typeof part !== 'number') return pointInMerge(paths, part, point, rule)
    const path = paths[part]
    return path !== undefined && pointInPaths([path], point, rule)
  }
  if (mode === 'add' || parts.length === 0) return parts.some(isIn)
  const base = isIn(parts.at(-1)!)
  if (parts.length === 1) return base
  const others = parts.slice(0, -1).some(isIn)
  if (mode === 'subtract') return base && !others
  return mode === 'intersect' ? base && others : base !== others
}

function distanceToLine([px, py]: Vec2, [ax, ay]: Vec2, [bx, by]: Vec2): number {
  const [dx, dy] = [bx - ax, by - ay]
  const length = dx * dx + dy * dy
  const along = length > 0 ? Math.min(1, Math.max(0, ((px - ax) * dx + (py - ay) * dy) / length)) : 0
  return Math.hypot(px - ax - along * dx, py - ay - along * dy)
}

export const nearPolyline = (points: readonly Vec2[], point: Vec2, distance: number): boolean =>
  points.some((from, index) => {
    const to = points[index + 1]
    return to !== undefined && distanceToLine(point, from, to) <= distance
  })

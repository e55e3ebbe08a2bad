/*
 * Tells whether a point lies in a tree of merged paths or near a line of points. In the tree a
 * number is an index into the paths and anything else a nested merge, tested by recursion; an
 * index without a path counts as outside.
 */
import { type BezierPath, distanceToLine, type MergeTree, pointInPaths, type Vec2 } from '@/common/graphics'

export { flattenBezierPath, pointInPaths } from '@/common/graphics'

/** Merged as it is drawn: the last part is what the others are taken from. */
export function pointInMerge(
  paths: readonly BezierPath[],
  { mode, parts }: MergeTree,
  point: Vec2,
  rule: 'nonzero' | 'evenodd',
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
  // The other parts count as one united area. What is left after 'intersect' is the difference: in
  // the base or in the others, but not in both.
  return mode === 'intersect' ? base && others : base !== others
}

export const nearPolyline = (points: readonly Vec2[], point: Vec2, distance: number): boolean =>
  points.some((from, index) => {
    // The last point starts no segment, so a single point is never near anything.
    const to = points[index + 1]
    return to !== undefined && distanceToLine(point, from, to) <= distance
  })

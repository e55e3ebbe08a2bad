/*
 * Turns bezier paths into one Path2D, each with its own starting point, so an open path doesn't
 * run on into the next.
 */
import { type BezierPath, pathSegments } from '@/common/graphics'

function addTo(target: Path2D, path: BezierPath) {
  const first = path.vertices[0]
  if (!first) return
  target.moveTo(...first)
  for (const [from, a, b, to] of pathSegments(path)) {
    // Both control points sitting on their ends make a straight segment.
    const isStraight = from[0] === a[0] && from[1] === a[1] && b[0] === to[0] && b[1] === to[1]
    if (isStraight) target.lineTo(...to)
    else target.bezierCurveTo(...a, ...b, ...to)
  }
  if (path.closed) target.closePath()
}

/** All paths as one, so that a fill rule works across them. */
export function canvasPath(paths: readonly BezierPath[]): Path2D {
  const joined = new Path2D()
  for (const path of paths) addTo(joined, path)
  return joined
}

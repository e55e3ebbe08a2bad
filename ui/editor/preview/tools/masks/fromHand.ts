import type { MaskVertex, Point } from '@/common/project'
import { autoSmoothMaskVertices } from '@/ui/render/geometry'

/** Percent that a trembling hand may stray from the outline. */
const TOLERANCE = 0.8

function distanceFromLine(point: Point, a: Point, b: Point): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  const length = Math.hypot(dx, dy)
  return length
    ? Math.abs(dy * (point.x - a.x) - dx * (point.y - a.y)) / length
    : Math.hypot(point.x - a.x, point.y - a.y)
}

/** Leaves out what lies on the way between others. */
function simplified(points: readonly Point[]): Point[] {
  const [first, last] = [points[0]!, points.at(-1)!]
  let furthest = { at: 0, away: 0 }
  for (let at = 1; at < points.length - 1; at++) {
    const away = distanceFromLine(points[at]!, first, last)
    if (away > furthest.away) furthest = { at, away }
  }
  if (furthest.away <= TOLERANCE) return [first, last]
  const { at } = furthest
  return [...simplified(points.slice(0, at + 1)).slice(0, -1), ...simplified(points.slice(at))]
}

/** A soft outline through what a hand has drawn; it ends where it began. */
export function fromHand(points: readonly Point[]): MaskVertex[] {
  if (points.length < 3) return []
  const half = Math.floor(points.length / 2)
  const round = [...simplified(points.slice(0, half + 1)).slice(0, -1), ...simplified(points.slice(half))]
  const [first, last] = [round[0]!, round.at(-1)!]
  const isShut = Math.hypot(first.x - last.x, first.y - last.y) < 2 * TOLERANCE
  return autoSmoothMaskVertices((isShut ? round.slice(0, -1) : round).map(({ x, y }) => ({ x, y })))
}

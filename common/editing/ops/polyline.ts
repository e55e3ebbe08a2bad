import { shapingEntries } from '@/common/basics'
import type { Point } from '@/common/project'

function awayFromLine(from: Point, to: Point) {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const length = dx * dx + dy * dy
  return ({ x, y }: Point): number => {
    const t = length && Math.min(1, Math.max(0, ((x - from.x) * dx + (y - from.y) * dy) / length))
    return Math.hypot(x - from.x - t * dx, y - from.y - t * dy)
  }
}

/** Drops the points that a straight line comes near enough to. */
export const simplifyPolyline = <T extends Point>(points: readonly T[], tolerance: number): T[] =>
  shapingEntries(points, tolerance, awayFromLine).map((index) => points[index]!)

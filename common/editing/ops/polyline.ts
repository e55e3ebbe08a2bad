import type { Point } from '@/common/project'

function distance(point: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const length = dx * dx + dy * dy
  const t = length && Math.min(1, Math.max(0, ((point.x - from.x) * dx + (point.y - from.y) * dy) / length))
  return Math.hypot(point.x - from.x - t * dx, point.y - from.y - t * dy)
}

/** Drops the points that a straight line comes near enough to (Ramer–Douglas–Peucker). */
export function simplifyPolyline<T extends Point>(points: T[], tolerance: number): T[] {
  if (points.length <= 2) return points
  const keep = new Set([0, points.length - 1])
  // A stack instead of recursion: a long sketch has thousands of points.
  const runs: [number, number][] = [[0, points.length - 1]]
  for (let run = runs.pop(); run; run = runs.pop()) {
    const [first, last] = run
    let farthest = -1
    let most = tolerance
    for (let i = first + 1; i < last; i++) {
      const off = distance(points[i]!, points[first]!, points[last]!)
      if (off > most) [farthest, most] = [i, off]
    }
    if (farthest < 0) continue
    keep.add(farthest)
    runs.push([first, farthest], [farthest, last])
  }
  return points.filter((_, index) => keep.has(index))
}

import type { Point } from '@/common/project'

type PathContext = Pick<CanvasRenderingContext2D, 'beginPath' | 'moveTo' | 'lineTo' | 'quadraticCurveTo'>

const SHORTEST = 0.001

const between = (a: Point, b: Point, fraction: number) =>
  [a.x + (b.x - a.x) * fraction, a.y + (b.y - a.y) * fraction] as const

/** A new path along the part of a polyline between two lengths; `cumulative` holds the length up to each point. */
export function traceArcLengthSegment(
  context: PathContext,
  points: readonly Point[],
  cumulative: readonly number[],
  from: number,
  to: number,
): void {
  context.beginPath()
  let isOpen = false
  for (let k = 1; k < points.length; k++) {
    const start = cumulative[k - 1]!
    const end = cumulative[k]!
    if (end < from) continue
    if (start > to) break
    if (end - start < SHORTEST) continue
    const at = (length: number) => between(points[k - 1]!, points[k]!, (length - start) / (end - start))
    if (!isOpen) context.moveTo(...at(Math.max(start, from)))
    isOpen = true
    context.lineTo(...at(Math.min(end, to)))
  }
}

/** A new path along a polyline's beginning, with rounded corners. */
export function traceArcLengthPrefix(
  context: PathContext,
  points: readonly Point[],
  cumulative: readonly number[],
  length: number,
): void {
  const first = points[0]
  context.beginPath()
  if (!first) return
  context.moveTo(first.x, first.y)
  for (let k = 1; k < points.length && cumulative[k - 1]! < length; k++) {
    const from = points[k - 1]!
    const to = points[k]!
    const start = cumulative[k - 1]!
    if (cumulative[k]! > length) {
      context.lineTo(...between(from, to, (length - start) / (cumulative[k]! - start)))
      return
    }
    if (points.length > 2) context.quadraticCurveTo(from.x, from.y, ...between(from, to, 0.5))
    else context.lineTo(to.x, to.y)
  }
}

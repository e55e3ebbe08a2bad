import { clamp, rounded, thousandths } from '@/common/basics'
import type { Point } from '@/common/project'

/** The graph is this many units wide and high. */
export const CURVE_VIEW_SIZE = 256
const MOST_POINTS = 10

export const IDENTITY_CURVE: readonly Point[] = [
  { x: 0, y: 0 },
  { x: 1, y: 1 },
]

export const isIdentityCurve = (points: readonly Point[]) =>
  points.length === 2 && points.every(({ x, y }, i) => x === i && y === i)

/** A path through the points in graph units that never swings beyond its peaks. */
export function monotoneCurvePath(points: readonly Point[]): string {
  if (points.length < 2) return ''
  const at = points.map(({ x, y }) => ({ x: CURVE_VIEW_SIZE * x, y: CURVE_VIEW_SIZE * (1 - y) }))
  const text = ({ x, y }: Point) => `${rounded(x, 4)} ${rounded(y, 4)}`
  if (at.length === 2) return `M ${text(at[0]!)} L ${text(at[1]!)}`
  const slopes = at.slice(1).map((point, i) => (point.y - at[i]!.y) / (point.x - at[i]!.x || 1))
  const tangents = at.map((_, i) => {
    const [before, after] = [slopes[i - 1], slopes[i]]
    if (before === undefined || after === undefined) return before ?? after ?? 0
    return before * after <= 0 ? 0 : (before + after) / 2
  })
  const pieces = at.slice(1).map((point, i) => {
    const from = at[i]!
    const reach = (point.x - from.x || 1) / 3
    const out = { x: from.x + reach, y: from.y + tangents[i]! * reach }
    const into = { x: point.x - reach, y: point.y - tangents[i + 1]! * reach }
    return `C ${text(out)} ${text(into)} ${text(point)}`
  })
  return [`M ${text(at[0]!)}`, ...pieces].join(' ')
}

/** A place on the graph, from 0 to 1 from its lower left, as an inner point of a curve. */
export const innerPoint = (x: number, y: number): Point => ({
  x: thousandths(clamp(x, 0.01, 0.99)),
  y: thousandths(clamp(y, 0, 1)),
})

const sorted = (points: readonly Point[]) => points.toSorted((a, b) => a.x - b.x)

/** The curve with one more point, and where that stands; null for a full curve. */
export function withPoint(points: readonly Point[], point: Point) {
  if (points.length >= MOST_POINTS) return null
  const next = sorted([...points, point])
  return { points: next, index: next.indexOf(point) }
}

/** The ends of a curve stay where they are. */
export const isInner = (points: readonly Point[], index: number) => index > 0 && index < points.length - 1

export function withPointMoved(points: readonly Point[], index: number, point: Point) {
  if (!isInner(points, index)) return { points, index }
  const next = sorted(points.with(index, point))
  return { points: next, index: next.indexOf(point) }
}

/*
 * Builds the filled outline of a stroke whose width varies along its length. The path is flattened
 * and measured, cut to the part that shows, refined and split into dashes. Each dash then becomes
 * a closed polygon made of two sides, one walked forwards and one backwards. Widths are looked up
 * by the place on the whole path, so neither dashes nor a shortened range shift the taper.
 */
import type { StrokePaint, StrokeTaper } from '../evaluate/paint'
import type { BezierPath, Vec2 } from '../model/types'
import { smoothstep } from '../operators/noise'
import { areaSum, cornerPoints, withoutDoubles } from '../operators/offset'
import { flattenPath } from '../path/segments'
import { add, mix, polygon, subtract, times } from '../path/vector'
import { dashed, type LinePoint, measured, stretchOf } from './dashes'

const STEPS = 40

export const hasTaper = ({ startLength, endLength }: StrokeTaper): boolean => startLength > 0 || endLength > 0

/** The width of a stroke at a share of its length. */
export function taperedWidth({ width: whole, taper }: Pick<StrokePaint, 'width' | 'taper'>) {
  // The share of the full width at a distance from one end, 1 once past the taper. With length 25,
  // width 50 and no ease, a way of 0.125 is half of the taper and gives 0.75.
  const grown = (way: number, length: number, width: number) => {
    if (!(length > 0) || way >= length / 100) return 1
    const t = (way * 100) / length
    // Ease blends from a straight ramp at 0 to the smoothstep curve at 100.
    const eased = t + (smoothstep(t) - t) * (taper.ease / 100)
    return width / 100 + (1 - width / 100) * eased
  }
  // The two ends are multiplied, so where long tapers overlap both make the stroke thinner.
  return (place: number) =>
    whole *
    grown(place, taper.startLength, taper.startWidth) *
    grown(1 - place, taper.endLength, taper.endWidth)
}

/** More points where the width changes, so that the sides follow it. */
const refined = (line: readonly LinePoint[], step: number): LinePoint[] =>
  line.flatMap((point, i) => {
    const next = line[i + 1]
    if (!next) return [point]
    const count = Math.max(1, Math.ceil((next.along - point.along) / step))
    return Array.from({ length: count }, (_, n) => ({
      at: mix(point.at, next.at, n / count),
      along: point.along + ((next.along - point.along) * n) / count,
    }))
  })

export type LinePaint = Pick<StrokePaint, 'cap' | 'join' | 'miterLimit' | 'dashes' | 'dashOffset'>

/** One side of a stroke from its start to its end, and the cap there. */
function side(
  points: readonly Vec2[],
  halves: readonly number[],
  paint: LinePaint,
  tolerance: number,
): Vec2[] {
  // Neighbouring points must differ, or this divides by zero; the caller drops points that make no
  // progress.
  const normals = points.slice(1).map((point, i): Vec2 => {
    const [dx, dy] = subtract(point, points[i]!)
    const length = Math.hypot(dx, dy)
    return [-dy / length, dx / length]
  })
  const last = points.length - 1
  const outline = points.flatMap((point, i): Vec2[] => {
    if (i === 0 || i === last) return [add(point, times(normals[Math.min(i, last - 1)]!, halves[i]!))]
    return cornerPoints(point, normals[i - 1]!, normals[i]!, halves[i]!, { ...paint, tolerance })
  })
  const [end, half, [nx, ny]] = [points[last]!, halves[last]!, normals[last - 1]!]
  // The last normal turned back into the direction of travel, as long as half the width there.
  const ahead: Vec2 = [ny * half, -nx * half]
  if (paint.cap === 'square')
    outline.push(add(outline.at(-1)!, ahead), add(add(end, times([nx, ny], -half)), ahead))
  // Adds only the seven points between the two sides. The half circle's ends are the last point of
  // this side and the first of the other.
  if (paint.cap === 'round')
    for (let i = 1; i < 8; i++) {
      const angle = (Math.PI * i) / 8
      outline.push(add(end, add(times([nx, ny], half * Math.cos(angle)), times(ahead, Math.sin(angle)))))
    }
  return outline
}

/** The shape of a stroke whose width changes on its way; `from` and `to` are the part that shows. */
export function taperedStrokeOutline(
  path: BezierPath,
  widthAt: (place: number) => number,
  tolerance: number,
  paint: LinePaint,
  from = 0,
  to = 1,
): BezierPath[] {
  const line = measured(withoutDoubles(flattenPath(path, tolerance), false))
  const total = line.at(-1)?.along ?? 0
  if (!(total > 0)) return []
  const shown = refined(stretchOf(line, from * total, to * total), total / STEPS)
  return dashed(shown, paint.dashes, paint.dashOffset).flatMap((stroke) => {
    const kept = stroke.filter(({ along }, i) => i === 0 || along > stroke[i - 1]!.along)
    if (kept.length < 2) return []
    const points = kept.map(({ at }) => at)
    const halves = kept.map(({ along }) => widthAt(along / total) / 2)
    // Walking back along the reversed points puts the same normal on the opposite side, and the
    // cap of that second walk closes the start. The halves must be reversed along with the points.
    const outline = [
      ...side(points, halves, paint, tolerance),
      ...side(points.toReversed(), halves.toReversed(), paint, tolerance),
    ]
    // The sign tells which way the outline turns. Reversing the negative ones makes all outlines
    // turn alike, and those with almost no area are dropped.
    const area = areaSum(outline)
    return Math.abs(area) > 1e-9 ? [polygon(area > 0 ? outline : outline.toReversed())] : []
  })
}

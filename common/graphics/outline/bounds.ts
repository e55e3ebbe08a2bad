/*
 * Finds the box around painted shapes and, from it, the larger box that a picture of them needs.
 * Each draw is reduced to points, from the flattened path for a fill and from the outer edge for a
 * stroke, which go through the draw's matrix into a common extent. A second box around the points
 * and handles changes less abruptly than the painted one, so the padded box starts from it and
 * grows in fixed steps only where the painted box sticks out. Results can be kept under a key.
 */
import { Lru } from '@/common/basics'
import type { Rect } from '@/common/geometry'
import type { ShapeDraw } from '../evaluate/contents'
import { type Mat3, mat3TransformPoint } from '../evaluate/matrix'
import type { StrokePaint } from '../evaluate/paint'
import type { BezierPath, Vec2 } from '../model/types'
import { cornerPoints, withoutDoubles } from '../operators/offset'
import { flattenPath } from '../path/segments'
import { add, subtract, times } from '../path/vector'
import { hasTaper, taperedStrokeOutline, taperedWidth } from './taper'

export type Bounds = Rect

/**
 * Starts inside out, so the first point sets all four edges. Without any point the sizes are not
 * finite and the bounds are null. NaN fails every comparison and leaves the edges alone.
 */
class Extent {
  private x0 = Infinity
  private y0 = Infinity
  private x1 = -Infinity
  private y1 = -Infinity

  add([x, y]: Vec2) {
    if (x < this.x0) this.x0 = x
    if (x > this.x1) this.x1 = x
    if (y < this.y0) this.y0 = y
    if (y > this.y1) this.y1 = y
  }

  get bounds(): Bounds | null {
    const { x0, y0, x1, y1 } = this
    return Number.isFinite(x1 - x0) && Number.isFinite(y1 - y0)
      ? { x: x0, y: y0, w: x1 - x0, h: y1 - y0 }
      : null
  }
}

/**
 * The longer of the two transformed axes. A result of 0 becomes 1, because callers divide by it.
 */
export const matrixMaxScale = (m: Mat3): number =>
  Math.max(Math.hypot(m[0], m[3]), Math.hypot(m[1], m[4])) || 1

/** Points that the outer edge of a stroke reaches: its sides, the tips of its corners and its caps. */
function strokePoints(path: BezierPath, paint: StrokePaint, tolerance: number): Vec2[] {
  // The dashes are left out, so the box holds the whole stroke wherever the gaps fall.
  if (!path.closed && hasTaper(paint.taper))
    return taperedStrokeOutline(path, taperedWidth(paint), tolerance, { ...paint, dashes: [] }).flatMap(
      ({ vertices }) => vertices,
    )
  const half = paint.width / 2
  const points = withoutDoubles(flattenPath(path, tolerance), path.closed)
  const [only] = points
  if (!only) return []
  // A path that shrinks to one point shows only its caps, and a butt cap has none.
  if (points.length === 1)
    return paint.cap === 'butt' ? [] : [add(only, [-half, -half]), add(only, [half, half])]
  const count = points.length
  // For an open path the last direction points back to the start. It isn't used, as the last point
  // takes the one before it.
  const directions = points.map((point, i): Vec2 => {
    const along = subtract(points[(i + 1) % count]!, point)
    return times(along, 1 / (Math.hypot(...along) || 1))
  })
  const normal = ([x, y]: Vec2): Vec2 => [-y, x]
  const style = { join: paint.join, miterLimit: paint.miterLimit, tolerance }
  return points.flatMap((point, i): Vec2[] => {
    const isEnd = !path.closed && (i === 0 || i === count - 1)
    if (!isEnd) {
      // Both sides are added, since which of them is the outer one depends on the way the path
      // turns.
      const [before, after] = [normal(directions[(i + count - 1) % count]!), normal(directions[i]!)]
      return [half, -half].flatMap((step) => cornerPoints(point, before, after, step, style))
    }
    if (paint.cap === 'round') return [add(point, [-half, -half]), add(point, [half, half])]
    // Points away from the stroke at either end: against the first direction at the start, along
    // the last one at the end.
    const out = i === 0 ? times(directions[0]!, -1) : directions[count - 2]!
    const tip = paint.cap === 'square' ? add(point, times(out, half)) : point
    return [half, -half].map((step) => add(tip, times(normal(out), step)))
  })
}

function addDraw(extent: Extent, { paths, paint, matrix }: ShapeDraw) {
  // The tolerance applies before the matrix, so it shrinks as the scale grows: at scale 2 it is
  // 0.125, which is 0.25 again once transformed.
  const tolerance = 0.25 / matrixMaxScale(matrix)
  for (const path of paths) {
    const points =
      paint.type === 'stroke' ? strokePoints(path, paint, tolerance) : flattenPath(path, tolerance)
    for (const point of points) extent.add(mat3TransformPoint(matrix, point))
  }
}

/** The box around everything that is painted. */
export function drawsBounds(draws: readonly ShapeDraw[]): Bounds | null {
  const extent = new Extent()
  for (const draw of draws) addDraw(extent, draw)
  return extent.bounds
}

interface DrawGeometry {
  drawn: Bounds | null
  /** Around all points and handles: quick to find, and steady while a shape is edited. */
  control: Bounds | null
  /** Widest stroke. */
  stroke: number
}

function geometryOf(draws: readonly ShapeDraw[]): DrawGeometry {
  const control = new Extent()
  let stroke = 0
  for (const { paths, matrix, paint } of draws) {
    if (paint.type === 'stroke') stroke = Math.max(stroke, paint.width * matrixMaxScale(matrix))
    for (const { vertices, inTangents, outTangents } of paths)
      for (const [i, vertex] of vertices.entries())
        for (const point of [vertex, add(vertex, inTangents[i]!), add(vertex, outTangents[i]!)])
          control.add(mat3TransformPoint(matrix, point))
  }
  return { drawn: drawsBounds(draws), control: control.bounds, stroke }
}

const kept = new Lru<DrawGeometry>(64)

/**
 * The key has to change whenever the draws do, since a known key returns the kept geometry without
 * looking at them. Without a key, or with an empty one, everything is measured anew.
 */
export const cachedDrawBounds = (source: { draws: readonly ShapeDraw[]; key?: string }): DrawGeometry =>
  source.key ? kept.get(source.key, () => geometryOf(source.draws)) : geometryOf(source.draws)

/** Steps in which a picture's edge moves out, so that a small change keeps its size. */
const STEP = 8

/** The box that a picture of the shapes must have, with room for a soft edge. */
export function paddedDrawBounds(
  { drawn, control, stroke }: DrawGeometry,
  feather: number,
  margin: number,
): Bounds | null {
  // With nothing painted there is no box to pad, and the result is null.
  if (!control || !drawn) return drawn
  const soft = Math.max(0, feather) + margin
  const grow = stroke + soft
  // Rounds a shortfall up to whole steps: 3 gives 8, 9 gives 16, and a negative one gives 0. The
  // small subtraction keeps a rounding error from adding a step at exactly 8.
  const missing = (needed: number) => Math.max(0, Math.ceil((needed - 1e-9) / STEP)) * STEP
  // The control box grown by the full stroke width usually has room enough. The edge moves on only
  // if the painted box, such as the tip of a pointed corner, reaches further.
  const left = control.x - grow - missing(control.x - grow - (drawn.x - soft))
  const top = control.y - grow - missing(control.y - grow - (drawn.y - soft))
  const right = control.x + control.w + grow
  const bottom = control.y + control.h + grow
  return {
    x: left,
    y: top,
    w: right + missing(drawn.x + drawn.w + soft - right) - left,
    h: bottom + missing(drawn.y + drawn.h + soft - bottom) - top,
  }
}

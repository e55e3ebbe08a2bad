import type { Size } from '@/common/geometry'
import { pathBox, pathSampler } from '@/common/graphics'
import type { MaskVertex, Point } from '@/common/project'
import { maskPathData } from '@/ui/render/geometry'
import { parsePathSegments } from '@/ui/render/shapes'

/** Enough for a whole circle or two waves. */
const PIECES = 8

export function middleOfPath(path: string): Point {
  const { x, y, width, height } = pathBox(path)
  return { x: x + width / 2, y: y + height / 2 }
}

/** The points of a line that was edited before; null for lines of other kinds. */
function pointsOf(path: string): { at: Point; into: Point; out: Point }[] | null {
  const [first, ...curves] = parsePathSegments(path)
  const start = first?.points[0]
  if (!start || !curves.length || curves.some(({ type }) => type !== 'C')) return null
  const places = [start, ...curves.map(({ points }) => points[3]!)]
  return places.map((at, i) => ({
    at,
    into: curves[i - 1]?.points[2] ?? at,
    out: curves[i]?.points[1] ?? at,
  }))
}

/** A line as few points with handles, in percent of a frame around the line's middle. */
export function verticesOfPath(path: string, frame: Size): MaskVertex[] {
  const middle = middleOfPath(path)
  const known = pointsOf(path)
  if (known)
    return known.map(({ at, into, out }) => ({
      x: 50 + (100 * (at.x - middle.x)) / frame.width,
      y: 50 + (100 * (at.y - middle.y)) / frame.height,
      inX: (100 * (into.x - at.x)) / frame.width,
      inY: (100 * (into.y - at.y)) / frame.height,
      outX: (100 * (out.x - at.x)) / frame.width,
      outY: (100 * (out.y - at.y)) / frame.height,
    }))
  const { at, length } = pathSampler(path)
  const reach = length / PIECES / 3
  return Array.from({ length: PIECES + 1 }, (_, i) => {
    const { x, y, angle } = at(i / PIECES)
    const outX = (100 * reach * Math.cos(angle)) / frame.width
    const outY = (100 * reach * Math.sin(angle)) / frame.height
    return {
      x: 50 + (100 * (x - middle.x)) / frame.width,
      y: 50 + (100 * (y - middle.y)) / frame.height,
      inX: -outX,
      inY: -outY,
      outX,
      outY,
    }
  })
}

/** The line through these points, around the middle of their frame. */
export const pathOfVertices = (vertices: readonly MaskVertex[], frame: Size): string =>
  maskPathData(vertices, false, frame)

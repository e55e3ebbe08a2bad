import type { Size } from '@/common/geometry'
import type { BezierMask, MaskVertex, Point } from '@/common/project'
import { interpolateVertexKeyframes } from './vertices'

const isClosed = ({ closed = true }: Pick<BezierMask, 'closed'>) => closed

/** The vertices beside one; at the ends of an open outline it is its own neighbour. */
function neighbours(vertices: readonly MaskVertex[], i: number, closed: boolean): [MaskVertex, MaskVertex] {
  const { length } = vertices
  if (closed) return [vertices[(i + length - 1) % length]!, vertices[(i + 1) % length]!]
  return [vertices[Math.max(0, i - 1)]!, vertices[Math.min(length - 1, i + 1)]!]
}

export const distance = (a: Point, b: Point) => Math.hypot(b.x - a.x, b.y - a.y)

/** Bends the outline softly through its vertices, with handles as long as the sides they point along. */
export const autoSmoothMaskVertices = (vertices: readonly MaskVertex[], closed = true, tension = 0.5) =>
  vertices.map((vertex, i) => {
    if (vertices.length < 2) return vertex
    const [previous, next] = neighbours(vertices, i, closed)
    const before = distance(vertex, previous)
    const after = distance(vertex, next)
    const both = before + after || 1
    const [x, y] = [(next.x - previous.x) * tension, (next.y - previous.y) * tension]
    return {
      ...vertex,
      inX: (-x * before) / both,
      inY: (-y * before) / both,
      outX: (x * after) / both,
      outY: (y * after) / both,
    }
  })

/** How an outline is bent whose curves are smoothed as it is drawn. */
export const rotoBezierHandles = (vertices: readonly MaskVertex[], closed = true, tension = 0.33) =>
  vertices.map((vertex, i) => {
    if (vertices.length < 2) return { ...vertex }
    const [previous, next] = neighbours(vertices, i, closed)
    const [x, y] = [(next.x - previous.x) * tension, (next.y - previous.y) * tension]
    return { ...vertex, inX: -x, inY: -y, outX: x, outY: y }
  })

/** A mask's points at a time of its clip; those that are as soft as the mask have no softness of their own. */
export function maskPointsAt({ vertices, keyframes, feather: even = 0 }: BezierMask, time: number) {
  const soft = (points: MaskVertex[]) => points.map((point) => ({ ...point, feather: point.feather ?? even }))
  const keyed = keyframes?.vertices?.map(({ time, vertices }) => ({ time, vertices: soft(vertices) }))
  return interpolateVertexKeyframes(soft(vertices), keyed, time).map(
    ({ feather, ...point }): MaskVertex => (feather === even ? point : { ...point, feather }),
  )
}

/** A mask's outline at a time of its clip, with how soft it is at each point. */
export function maskVerticesAtTime(mask: BezierMask, time: number): readonly MaskVertex[] {
  let vertices = maskPointsAt(mask, time).map((point) => ({ feather: mask.feather ?? 0, ...point }))
  const first = mask.firstVertexIndex ?? 0
  if (first > 0 && first < vertices.length && isClosed(mask))
    vertices = [...vertices.slice(first), ...vertices.slice(0, first)]
  return mask.rotoBezier ? rotoBezierHandles(vertices, isClosed(mask)) : vertices
}

/** Moves every vertex by so many pixels away from the middle, or towards it. */
export function expandMaskVertices(vertices: readonly MaskVertex[], pixels: number, { width, height }: Size) {
  if (Math.abs(pixels) < 0.1 || vertices.length < 2) return vertices
  const middle = (key: 'x' | 'y') => vertices.reduce((sum, vertex) => sum + vertex[key], 0) / vertices.length
  const [x, y] = [middle('x'), middle('y')]
  return vertices.map((vertex) => {
    const away = distance({ x, y }, vertex)
    if (away < 0.01) return vertex
    return {
      ...vertex,
      x: vertex.x + ((vertex.x - x) / away) * (pixels / width) * 100,
      y: vertex.y + ((vertex.y - y) / away) * (pixels / height) * 100,
    }
  })
}

export const defaultRectangleMaskVertices = (): MaskVertex[] =>
  [
    [15, 15],
    [85, 15],
    [85, 85],
    [15, 85],
  ].map(([x, y]) => ({ x: x!, y: y!, inX: 0, inY: 0, outX: 0, outY: 0 }))

/** With a radius of 35, four curves of this reach come closest to a circle. */
const ARM = 19.33

export const defaultEllipseMaskVertices = (): MaskVertex[] => [
  { x: 50, y: 15, inX: -ARM, inY: 0, outX: ARM, outY: 0 },
  { x: 85, y: 50, inX: 0, inY: -ARM, outX: 0, outY: ARM },
  { x: 50, y: 85, inX: ARM, inY: 0, outX: -ARM, outY: 0 },
  { x: 15, y: 50, inX: 0, inY: ARM, outX: 0, outY: -ARM },
]

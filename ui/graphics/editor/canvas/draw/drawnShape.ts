import { extentOf } from '@/common/basics'
import { type BezierPath, flattenBezierPath, type Vec2 } from '@/common/graphics'
import type { GraphicTool } from '../../view'

export type ShapeDragKind = Extract<GraphicTool, 'rect' | 'ellipse' | 'star' | 'polygon' | 'line'>

/** Composition pixels of what a mere click makes. */
const DEFAULT_SIZE = 200

const OPEN_PATH_PAINT = {
  fill: { opacity: 0 },
  stroke: { color: '#ffffff', width: 6, opacity: 100 },
}

export interface DrawnShape {
  shape: { type: string } & Partial<BezierPath>
  size?: Vec2
  position: Vec2
  fill?: { opacity: number }
  stroke?: { color: string; width: number; opacity: number }
}

const middle = (a: Vec2, b: Vec2): Vec2 => [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2]

const moved = ({ vertices, ...path }: BezierPath, [dx, dy]: Vec2): BezierPath => ({
  ...path,
  vertices: vertices.map(([x, y]): Vec2 => [x + dx, y + dy]),
})

/** The way of a drag, or one with equal sides that keeps to the longer. */
export function dragVector(start: Vec2, end: Vec2, square: boolean): Vec2 {
  const [dx, dy] = [end[0] - start[0], end[1] - start[1]]
  if (!square) return [dx, dy]
  const side = Math.max(Math.abs(dx), Math.abs(dy))
  return [dx < 0 ? -side : side, dy < 0 ? -side : side]
}

export function drawnShapeParams(
  tool: ShapeDragKind,
  start: Vec2,
  end: Vec2,
  { moved: hasMoved, square }: { moved: boolean; square: boolean },
): DrawnShape {
  if (tool === 'line') {
    const half = DEFAULT_SIZE / 2
    const vertices: Vec2[] = hasMoved
      ? [start, end]
      : [
          [start[0] - half, start[1]],
          [start[0] + half, start[1]],
        ]
    const none: Vec2[] = [
      [0, 0],
      [0, 0],
    ]
    return drawnPathParams({ vertices, inTangents: none, outTangents: none, closed: false })
  }
  if (!hasMoved) return { shape: { type: tool }, size: [DEFAULT_SIZE, DEFAULT_SIZE], position: start }
  const [dx, dy] = dragVector(start, end, square)
  return {
    shape: { type: tool },
    size: [Math.abs(dx), Math.abs(dy)],
    position: [start[0] + dx / 2, start[1] + dy / 2],
  }
}

/** The middle of the box around the drawn line, so that a path turns around itself. */
function centreOf(path: BezierPath): Vec2 {
  const points = flattenBezierPath(path)
  const edges = (axis: 0 | 1) => extentOf(points.map((point) => point[axis]))
  const [left, right] = edges(0)
  const [top, bottom] = edges(1)
  return middle([left, top], [right, bottom])
}

/** A path that stays where it was drawn; an open one is a line and not an area. */
export function drawnPathParams(path: BezierPath): DrawnShape {
  const position = centreOf(path)
  const shape = { type: 'path', ...moved(path, [-position[0], -position[1]]) }
  return { shape, position, ...(!path.closed && OPEN_PATH_PAINT) }
}

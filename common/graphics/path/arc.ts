/*
 * Converts an elliptical arc given by its two end points, as in SVG path data, into cubic curves.
 * It finds the ellipse's center and the angles of start and turn on the unrotated axes, then
 * splits the turn into pieces of at most a quarter circle and maps them back.
 */
import type { Vec2 } from '../model/types'
import type { Segment } from './segments'

interface Arc {
  rx: number
  ry: number
  /** Degrees. */
  rotation: number
  large: boolean
  sweep: boolean
}

/** An elliptical arc between two points as cubic curves, none when both are the same. */
export function arcSegments(from: Vec2, to: Vec2, arc: Arc): Segment[] {
  let rx = Math.abs(arc.rx)
  let ry = Math.abs(arc.ry)
  if (from[0] === to[0] && from[1] === to[1]) return []
  // Without a radius the arc is a straight line.
  if (rx === 0 || ry === 0) return [[from, from, to, to]]
  const phi = (arc.rotation * Math.PI) / 180
  const [cos, sin] = [Math.cos(phi), Math.sin(phi)]
  // Half the way between the points, on the ellipse's own axes.
  const dx = (from[0] - to[0]) / 2
  const dy = (from[1] - to[1]) / 2
  const x = cos * dx + sin * dy
  const y = -sin * dx + cos * dy
  const excess = (x / rx) ** 2 + (y / ry) ** 2
  // Radii too small to span the points are scaled until they just do: radius 5 for points 20 apart
  // gives an excess of 4, and so 10.
  if (excess > 1) {
    rx *= Math.sqrt(excess)
    ry *= Math.sqrt(excess)
  }
  const reach = (rx * y) ** 2 + (ry * x) ** 2
  const side = arc.large === arc.sweep ? -1 : 1
  // Two ellipses fit through the points, and the sign picks the center. Rounding can push the
  // value just below zero, which would make the root NaN.
  const factor = side * Math.sqrt(Math.max(0, ((rx * ry) ** 2 - reach) / reach))
  const centerX = (factor * rx * y) / ry
  const centerY = (-factor * ry * x) / rx
  const start = Math.atan2((y - centerY) / ry, (x - centerX) / rx)
  // The origin lies midway between the points, so the end is the start with both signs flipped.
  let turn = Math.atan2((-y - centerY) / ry, (-x - centerX) / rx) - start
  if (arc.sweep && turn < 0) turn += 2 * Math.PI
  if (!arc.sweep && turn > 0) turn -= 2 * Math.PI

  // The small subtraction keeps a rounding error from adding a piece to an exact quarter.
  const count = Math.max(1, Math.ceil(Math.abs(turn) / (Math.PI / 2) - 1e-9))
  const piece = turn / count
  const handle = (4 / 3) * Math.tan(piece / 4)
  const place = (px: number, py: number): Vec2 => [
    cos * (px * rx + centerX) - sin * (py * ry + centerY) + (from[0] + to[0]) / 2,
    sin * (px * rx + centerX) + cos * (py * ry + centerY) + (from[1] + to[1]) / 2,
  ]
  // The outer ends use the given points themselves, so that the arc joins its neighbours without a
  // gap.
  return Array.from({ length: count }, (_, index): Segment => {
    const a = start + index * piece
    const b = a + piece
    return [
      index === 0 ? from : place(Math.cos(a), Math.sin(a)),
      place(Math.cos(a) - handle * Math.sin(a), Math.sin(a) + handle * Math.cos(a)),
      place(Math.cos(b) + handle * Math.sin(b), Math.sin(b) - handle * Math.cos(b)),
      index === count - 1 ? to : place(Math.cos(b), Math.sin(b)),
    ]
  })
}

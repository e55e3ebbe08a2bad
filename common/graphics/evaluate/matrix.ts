/*
 * Does the affine arithmetic for placing things in the plane: building, multiplying, inverting and
 * taking apart matrices, and leading points, directions and boxes through them. Matrices are plain
 * row-major tuples that no function here changes; each result is a new one. placementMatrix makes
 * the matrix of a placement, products chain such matrices, and the point functions apply the
 * outcome.
 */
import type { Bounds, Rect } from '@/common/geometry'
import type { Vec2 } from '../model/types'

/** An affine map, row by row; the last row is always 0, 0, 1. A product applies the right one first. */
export type Mat3 = readonly [number, number, number, number, number, number, 0, 0, 1]

const IDENTITY: Mat3 = [1, 0, 0, 0, 1, 0, 0, 0, 1]

export const mat3Identity = (): Mat3 => [...IDENTITY]

/**
 * The fixed last row is left out of the sums. Order matters: with a scale of 2 as a and a shift by
 * 10 as b, the point 0 lands on 20; the other way round it lands on 10.
 */
export const mat3Multiply = (a: Mat3, b: Mat3): Mat3 => [
  a[0] * b[0] + a[1] * b[3],
  a[0] * b[1] + a[1] * b[4],
  a[0] * b[2] + a[1] * b[5] + a[2],
  a[3] * b[0] + a[4] * b[3],
  a[3] * b[1] + a[4] * b[4],
  a[3] * b[2] + a[4] * b[5] + a[5],
  0,
  0,
  1,
]

export const mat3Translate = (x: number, y: number): Mat3 => [1, 0, x, 0, 1, y, 0, 0, 1]

export const mat3Scale = (x: number, y: number): Mat3 => [x, 0, 0, 0, y, 0, 0, 0, 1]

export const isIdentity = (m: Mat3): boolean =>
  m[0] === 1 && m[1] === 0 && m[2] === 0 && m[3] === 0 && m[4] === 1 && m[5] === 0

/**
 * Gives null for a matrix that squeezes the plane onto a line or point, or that holds unusable
 * numbers, so callers must handle that case. The new shift is the old one led through the inverted
 * linear part and negated.
 */
export function mat3InvertAffine([a, b, c, d, e, f]: Mat3): Mat3 | null {
  const determinant = a * e - b * d
  if (determinant === 0 || !Number.isFinite(determinant)) return null
  const [ia, ib, id, ie] = [e / determinant, -b / determinant, -d / determinant, a / determinant]
  return [ia, ib, -(ia * c + ib * f), id, ie, -(id * c + ie * f), 0, 0, 1]
}

export const mat3TransformPoint = ([a, b, c, d, e, f]: Mat3, [x, y]: Vec2): Vec2 => [
  a * x + b * y + c,
  d * x + e * y + f,
]

/** Where a matrix leads the corners of a box, clockwise from its upper left one. */
export function cornersThrough(matrix: Mat3, { x, y, w, h }: Rect): Vec2[] {
  const corners: Vec2[] = [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ]
  return corners.map((corner) => mat3TransformPoint(matrix, corner))
}

/** The upright box around them. */
export function boundsThrough(matrix: Mat3, box: Rect): Bounds {
  const corners = cornersThrough(matrix, box)
  const [xs, ys] = [corners.map(([x]) => x), corners.map(([, y]) => y)]
  return { x0: Math.min(...xs), y0: Math.min(...ys), x1: Math.max(...xs), y1: Math.max(...ys) }
}

/** A direction or handle: moved points don't move it. */
export const mat3TransformVector = ([a, b, , d, e]: Mat3, [x, y]: Vec2): Vec2 => [
  a * x + b * y,
  d * x + e * y,
]

/**
 * A mirrored matrix shows as a negative sy, while sx is never negative. The angle is that of the
 * mapped x axis, so whole turns are lost (370 degrees come back as 10), and a skew isn't reported.
 */
export function mat3Decompose([a, b, c, d, e, f]: Mat3) {
  const sy = Math.hypot(b, e)
  return {
    x: c,
    y: f,
    sx: Math.hypot(a, d),
    sy: a * e - b * d < 0 ? -sy : sy,
    rotationDeg: (Math.atan2(d, a) * 180) / Math.PI,
  }
}

export interface Placement {
  anchor: Vec2
  position: Vec2
  /** Percent. */
  scale: Vec2
  /** Degrees. */
  rotation: number
  skew?: number
  skewAxis?: number
}

/**
 * Applies its steps to a point in this order: scale, skew, rotation. The shift is chosen last.
 */
export function placementMatrix({ anchor, position, scale, rotation, skew, skewAxis = 0 }: Placement): Mat3 {
  const turn = (rotation * Math.PI) / 180
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  let [a, b, d, e] = [cos, -sin, sin, cos]
  if (skew) {
    const axis = (skewAxis * Math.PI) / 180
    const lean = Math.tan((-skew * Math.PI) / 180)
    const [c, s] = [Math.cos(axis), Math.sin(axis)]
    // Leans along the axis: turned onto it, sheared, turned back.
    const [ka, kb, kd, ke] = [1 - lean * s * c, lean * c * c, -lean * s * s, 1 + lean * s * c]
    ;[a, b, d, e] = [a * ka + b * kd, a * kb + b * ke, d * ka + e * kd, d * kb + e * ke]
  }
  const [sx, sy] = [scale[0] / 100, scale[1] / 100]
  a *= sx
  d *= sx
  b *= sy
  e *= sy
  // The shift makes the anchor land on the position. With anchor [10, 0], position [100, 50] and a
  // scale of 200 percent, x shifts by 100 - 2 * 10 = 80, and the anchor lands on 2 * 10 + 80 =
  // 100.
  return [
    a,
    b,
    position[0] - a * anchor[0] - b * anchor[1],
    d,
    e,
    position[1] - d * anchor[0] - e * anchor[1],
    0,
    0,
    1,
  ]
}

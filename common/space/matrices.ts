/** Sixteen numbers column by column, the translation in elements 12, 13 and 14. */
export type Mat4 = readonly number[]
export type Vec3 = readonly [x: number, y: number, z: number]

// biome-ignore format: columns of a matrix
export const IDENTITY: Mat4 = [
  1, 0, 0, 0,
  0, 1, 0, 0,
  0, 0, 1, 0,
  0, 0, 0, 1,
]

/** First the second one is applied, then the first. */
export const multiplyMat4 = (a: Mat4, b: Mat4): Mat4 =>
  Array.from({ length: 16 }, (_, at) => {
    const [column, row] = [at >> 2, at & 3]
    return (
      a[row]! * b[column * 4]! +
      a[row + 4]! * b[column * 4 + 1]! +
      a[row + 8]! * b[column * 4 + 2]! +
      a[row + 12]! * b[column * 4 + 3]!
    )
  })

// biome-ignore format: columns of a matrix
export const scalingMat4 = (x: number, y: number, z: number): Mat4 => [
  x, 0, 0, 0,
  0, y, 0, 0,
  0, 0, z, 0,
  0, 0, 0, 1,
]

export const translationMat4 = (x: number, y: number, z: number): Mat4 => [
  ...IDENTITY.slice(0, 12),
  x,
  y,
  z,
  1,
]

const FLAT = 1e-10

/** The way back; the identity where there is none, as for a layer seen exactly from its side. */
export function invertMatrix4(m: Mat4): Mat4 {
  // Determinants of the upper and the lower two rows.
  const rows = (row: number) => {
    const pair = (a: number, b: number) =>
      m[a * 4 + row]! * m[b * 4 + row + 1]! - m[b * 4 + row]! * m[a * 4 + row + 1]!
    return [pair(0, 1), pair(0, 2), pair(0, 3), pair(1, 2), pair(1, 3), pair(2, 3)] as const
  }
  const [s0, s1, s2, s3, s4, s5] = rows(0)
  const [c0, c1, c2, c3, c4, c5] = rows(2)
  const determinant = s0 * c5 - s1 * c4 + s2 * c3 + s3 * c2 - s4 * c1 + s5 * c0
  if (Math.abs(determinant) < FLAT) return IDENTITY
  const at = (column: number, row: number) => m[column * 4 + row]!
  // biome-ignore format: columns of a matrix
  return [
    at(1, 1) * c5 - at(2, 1) * c4 + at(3, 1) * c3,
    -at(0, 1) * c5 + at(2, 1) * c2 - at(3, 1) * c1,
    at(0, 1) * c4 - at(1, 1) * c2 + at(3, 1) * c0,
    -at(0, 1) * c3 + at(1, 1) * c1 - at(2, 1) * c0,

    -at(1, 0) * c5 + at(2, 0) * c4 - at(3, 0) * c3,
    at(0, 0) * c5 - at(2, 0) * c2 + at(3, 0) * c1,
    -at(0, 0) * c4 + at(1, 0) * c2 - at(3, 0) * c0,
    at(0, 0) * c3 - at(1, 0) * c1 + at(2, 0) * c0,

    at(1, 3) * s5 - at(2, 3) * s4 + at(3, 3) * s3,
    -at(0, 3) * s5 + at(2, 3) * s2 - at(3, 3) * s1,
    at(0, 3) * s4 - at(1, 3) * s2 + at(3, 3) * s0,
    -at(0, 3) * s3 + at(1, 3) * s1 - at(2, 3) * s0,

    -at(1, 2) * s5 + at(2, 2) * s4 - at(3, 2) * s3,
    at(0, 2) * s5 - at(2, 2) * s2 + at(3, 2) * s1,
    -at(0, 2) * s4 + at(1, 2) * s2 - at(3, 2) * s0,
    at(0, 2) * s3 - at(1, 2) * s1 + at(2, 2) * s0,
  ].map((value) => value / determinant)
}

export const transformVec3 = (m: Mat4, [x, y, z]: Vec3): Vec3 => [
  m[0]! * x + m[4]! * y + m[8]! * z + m[12]!,
  m[1]! * x + m[5]! * y + m[9]! * z + m[13]!,
  m[2]! * x + m[6]! * y + m[10]! * z + m[14]!,
]

/** Turns normals along with a matrix, also where it stretches. */
export function normalMatrixOf(model: Mat4): number[] {
  const inverse = invertMatrix4([...model.slice(0, 12), 0, 0, 0, 1])
  return [0, 4, 8, 1, 5, 9, 2, 6, 10].map((at) => inverse[at]!)
}

const minus = (a: Vec3, b: Vec3): Vec3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
export const dot = (a: Vec3, b: Vec3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const cross = (a: Vec3, b: Vec3): Vec3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
const normalized = (v: Vec3): Vec3 => {
  const length = Math.hypot(...v) || 1
  return [v[0] / length, v[1] / length, v[2] / length]
}

/** The view from one point to another. */
export function lookAt(from: Vec3, to: Vec3): Mat4 {
  const back = normalized(minus(from, to))
  const aside = Math.abs(back[1]) > 0.99 ? ([1, 0, 0] as const) : ([0, 1, 0] as const)
  const right = normalized(cross(aside, back))
  const up = cross(back, right)
  return [
    ...[right[0], up[0], back[0], 0],
    ...[right[1], up[1], back[1], 0],
    ...[right[2], up[2], back[2], 0],
    ...[-dot(right, from), -dot(up, from), -dot(back, from), 1],
  ]
}

/** Sixteen numbers with the translation in elements 12, 13 and 14. */
export type ViewMatrix = readonly number[]
export type ViewPoint = readonly [x: number, y: number, z: number]

export type SceneView = 'top' | 'front' | 'right' | 'perspective'

/** The four views of a scene, two by two. */
export const MULTI_VIEW_LAYOUT: readonly { key: SceneView; label: string; row: number; col: number }[] = [
  { key: 'top', label: 'Top', row: 0, col: 0 },
  { key: 'front', label: 'Front', row: 0, col: 1 },
  { key: 'right', label: 'Right', row: 1, col: 0 },
  { key: 'perspective', label: 'Perspective', row: 1, col: 1 },
]

/** As everywhere where axes are drawn: x red, y green, z blue. */
export const AXIS_COLORS = { x: '#ff4444', y: '#44ff44', z: '#4488ff' } as const

export const viewIdentity = (): ViewMatrix => viewScaling(1, 1, 1)
export const viewTranslation = (x: number, y: number, z: number): ViewMatrix => [
  ...viewIdentity().slice(0, 12),
  ...[x, y, z, 1],
]
// biome-ignore format: rows of a matrix
export const viewScaling = (x: number, y: number, z: number): ViewMatrix => [
  x, 0, 0, 0,
  0, y, 0, 0,
  0, 0, z, 0,
  0, 0, 0, 1,
]

const turn = (angle: number) => [Math.cos(angle), Math.sin(angle)] as const

export function viewRotationX(angle: number): ViewMatrix {
  const [c, s] = turn(angle)
  return [1, 0, 0, 0, 0, c, s, 0, 0, -s, c, 0, 0, 0, 0, 1]
}
export function viewRotationY(angle: number): ViewMatrix {
  const [c, s] = turn(angle)
  return [c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1]
}
export function viewRotationZ(angle: number): ViewMatrix {
  const [c, s] = turn(angle)
  return [c, s, 0, 0, -s, c, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]
}

export const viewMultiply = (a: ViewMatrix, b: ViewMatrix): ViewMatrix =>
  Array.from({ length: 16 }, (_, at) => {
    const [row, column] = [Math.floor(at / 4), at % 4]
    return [0, 1, 2, 3].reduce((sum, k) => sum + a[4 * row + k]! * b[4 * k + column]!, 0)
  })

export function viewPerspective(fieldOfView: number, aspect: number, near: number, far: number): ViewMatrix {
  const f = 1 / Math.tan(fieldOfView / 2)
  const depth = near - far
  return [f / aspect, 0, 0, 0, 0, f, 0, 0, 0, 0, (far + near) / depth, -1, 0, 0, (2 * far * near) / depth, 0]
}

const rowOf = (m: ViewMatrix, row: number, [x, y, z]: ViewPoint) =>
  m[row]! * x + m[row + 4]! * y + m[row + 8]! * z + m[row + 12]!

export const viewTransformPoint = (point: ViewPoint, m: ViewMatrix): ViewPoint => [
  rowOf(m, 0, point),
  rowOf(m, 1, point),
  rowOf(m, 2, point),
]

export function hexRgbToUnit(hex: string): [number, number, number] {
  const value = Number.parseInt(hex.replace('#', ''), 16)
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255].map((part) => part / 255) as [
    number,
    number,
    number,
  ]
}

/** Where a point lies in one of the straight views. */
export function orthoViewPoint(
  [x, y, z]: ViewPoint,
  view: string,
  cx: number,
  cy: number,
  scale: number,
): [number, number] {
  if (view === 'top') return [cx + x * scale, cy - z * scale]
  if (view === 'front') return [cx + x * scale, cy + y * scale]
  if (view === 'right') return [cx - z * scale, cy + y * scale]
  return [cx, cy]
}

export interface ViewCamera {
  viewMatrix: ViewMatrix
  projMatrix: ViewMatrix
}

/** Where a camera sees a point, and whether it lies before the camera. */
export function cameraViewPoint(
  point: ViewPoint,
  camera: ViewCamera | null | undefined,
  width: number,
  height: number,
): [x: number, y: number, visible: boolean] {
  if (!camera) return [width / 2, height / 2, false]
  const seen = viewTransformPoint(point, camera.viewMatrix)
  const [x, y] = viewTransformPoint(seen, camera.projMatrix)
  const w = rowOf(camera.projMatrix, 3, seen)
  if (!(w > 0)) return [width / 2, height / 2, false]
  return [((x / w + 1) * width) / 2, ((1 - y / w) * height) / 2, true]
}

/** The corners of a layer in the scene, from its upper left one round. */
export const cardCorners = (m: ViewMatrix, halfWidth = 100, halfHeight = 56): ViewPoint[] =>
  (
    [
      [-halfWidth, -halfHeight, 0],
      [halfWidth, -halfHeight, 0],
      [halfWidth, halfHeight, 0],
      [-halfWidth, halfHeight, 0],
    ] as const
  ).map((corner) => viewTransformPoint(corner, m))

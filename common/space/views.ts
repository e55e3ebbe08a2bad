import { dot, type Mat4, multiplyMat4, type Vec3 } from './matrices'
import { frameCamera, type SpaceCamera } from './scene'

export type SpaceSide = 'top' | 'front' | 'side'
export type SpaceViewName = SpaceSide | 'camera'

type Axes = readonly [right: Vec3, down: Vec3, towards: Vec3]

const FRONT: Axes = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
]

/** Where the right and the lower edge of each view lie, and where its eye is. */
const AXES: Record<SpaceViewName, Axes> = {
  top: [
    [1, 0, 0],
    [0, 0, 1],
    [0, -1, 0],
  ],
  front: FRONT,
  side: [
    [0, 0, -1],
    [0, 1, 0],
    [1, 0, 0],
  ],
  camera: FRONT,
}

/** Sees all given points from one side, without perspective: what is equally long looks equally long. */
function sideCamera(side: SpaceSide, points: readonly Vec3[], width: number, height: number): SpaceCamera {
  const [right, down, towards] = AXES[side]
  const extent = (axis: Vec3) => {
    const places = points.map((point) => dot(axis, point))
    const [low, high] = [Math.min(...places), Math.max(...places)]
    return { middle: (low + high) / 2, half: (high - low) / 2, high }
  }
  const [across, along, depth] = [extent(right), extent(down), extent(towards)]
  const share = 1.1 * Math.max(across.half / width, along.half / height, 0.1)
  const [halfWidth, halfHeight] = [share * width, share * height]
  const near = 1
  const eye = depth.high + depth.half + near
  const far = 3 * depth.half + 2 * near + 1
  const viewMatrix: Mat4 = [
    ...[right[0], down[0], towards[0], 0],
    ...[right[1], down[1], towards[1], 0],
    ...[right[2], down[2], towards[2], 0],
    ...[-across.middle, -along.middle, -eye, 1],
  ]
  const position = [0, 1, 2].map(
    (axis) => across.middle * right[axis]! + along.middle * down[axis]! + eye * towards[axis]!,
  ) as unknown as Vec3
  // biome-ignore format: columns of a matrix
  const projMatrix: Mat4 = [
    1 / halfWidth, 0, 0, 0,
    0, -1 / halfHeight, 0, 0,
    0, 0, -2 / (far - near), 0,
    0, 0, -(far + near) / (far - near), 1,
  ]
  return { viewMatrix, projMatrix, position, near, far }
}

/** Points are those that a view from a side has to show. */
export const viewCamera = (
  view: SpaceViewName,
  points: readonly Vec3[],
  { width, height }: { width: number; height: number },
): SpaceCamera => (view === 'camera' ? frameCamera(width, height) : sideCamera(view, points, width, height))

export interface SeenPoint {
  x: number
  y: number
  /** -1 at the nearest, 1 at the farthest that the camera sees. */
  depth: number
  visible: boolean
}

/** Where a point of the scene is seen, in pixels from the upper left corner. */
export function projectPointToViewport(
  [x, y, z]: Vec3,
  view: Mat4,
  projection: Mat4,
  width: number,
  height: number,
): SeenPoint {
  const all = multiplyMat4(projection, view)
  const [clipX, clipY, clipZ, w] = [0, 1, 2, 3].map(
    (row) => all[row]! * x + all[row + 4]! * y + all[row + 8]! * z + all[row + 12]!,
  ) as [number, number, number, number]
  if (Math.abs(w) < 0.0001) return { x: 0, y: 0, depth: 0, visible: false }
  const depth = clipZ / w
  return {
    x: (clipX / w / 2 + 0.5) * width,
    y: (-clipY / w / 2 + 0.5) * height,
    depth,
    visible: depth >= -1 && depth <= 1,
  }
}

/** How far a thing goes that follows a hand in a view: it stays as far from the eye as it is. */
export function wayInView(
  view: SpaceViewName,
  camera: SpaceCamera,
  from: Vec3,
  hand: { x: number; y: number },
  { width, height }: { width: number; height: number },
): Vec3 {
  const [right, down] = AXES[view]
  const seen = (point: Vec3) =>
    projectPointToViewport(point, camera.viewMatrix, camera.projMatrix, width, height)
  const next = (axis: Vec3) => seen([from[0] + axis[0], from[1] + axis[1], from[2] + axis[2]])
  const start = seen(from)
  const across = hand.x / (next(right).x - start.x)
  const along = hand.y / (next(down).y - start.y)
  return [0, 1, 2].map((axis) => across * right[axis]! + along * down[axis]!) as unknown as Vec3
}

/*
 * Checks the matrix arithmetic and the cameras of the 3D scene by sending points through them and
 * looking where they land. Views from the sides are tested in both directions: a way in space is
 * projected to pixels, and those pixels must lead back to the same way. Lengths are in the film's
 * pixels, measured from the middle of the frame.
 */
import { expect, test } from 'vitest'
import {
  frameCamera,
  IDENTITY,
  invertMatrix4,
  lookAt,
  type Mat4,
  multiplyMat4,
  projectPointToViewport,
  type SpaceViewName,
  transformVec3,
  type Vec3,
  viewCamera,
  wayInView,
} from '.'

/**
 * Lopsided on purpose of the check: with a determinant of 9 and a translation, swapped rows and
 * columns would show.
 */
const SOME: Mat4 = [1, 2, 0, 0, -1, 3, 1, 0, 2, 0, 1, 0, 5, 6, 7, 1]

test('a matrix and its inverse cancel out; one that flattens has none', () => {
  const product = multiplyMat4(SOME, invertMatrix4(SOME))
  for (const [at, value] of product.entries()) expect(value).toBeCloseTo(IDENTITY[at]!)
  expect(multiplyMat4(SOME, IDENTITY)).toEqual(SOME)
  expect(multiplyMat4(IDENTITY, SOME)).toEqual(SOME)
  // A determinant below the threshold gives the shared identity itself, hence `toBe`.
  expect(invertMatrix4(Array(16).fill(0))).toBe(IDENTITY)
})

test('what lies in the plane of the film fills the frame, and what comes nearer grows', () => {
  const { viewMatrix, projMatrix } = frameCamera(1920, 1080)
  const all = multiplyMat4(projMatrix, viewMatrix)
  const seen = (point: Vec3) => {
    // `transformVec3` leaves out the fourth row, so the divisor for perspective is worked out
    // here.
    const w = all[3]! * point[0] + all[7]! * point[1] + all[11]! * point[2] + all[15]!
    const [x, y] = transformVec3(all, point)
    return [x / w, y / w] as const
  }
  expect(seen([960, 540, 0])[0]).toBeCloseTo(1)
  // Down on the page is the lower edge.
  expect(seen([960, 540, 0])[1]).toBeCloseTo(-1)
  // In the film's plane this point would land at exactly 0.5. The viewer is 1920 * 1.4 = 2688
  // away, and 600 nearer makes it 1344 / 2088, about 0.64.
  expect(seen([480, 0, 600])[0]).toBeGreaterThan(0.5)
})

// The second viewpoint looks straight along the y axis, where `lookAt` must take another axis to
// find its right side.
test.each<[Vec3]>([[[3, 4, 5]], [[0, 9, 0]]])('a view from %j has its aim straight ahead', (from) => {
  const [x, y, z] = transformVec3(lookAt(from, [0, 0, 0]), [0, 0, 0])
  expect([x, y]).toEqual([expect.closeTo(0), expect.closeTo(0)])
  // The viewer looks along negative z, so the aim lies at minus its distance, 9 for the second
  // point.
  expect(z).toBeCloseTo(-Math.hypot(...from))
})

const FRAME = { width: 1920, height: 1080 }
const CORNERS: Vec3[] = [
  [-960, -540, -700],
  [960, 540, 2600],
]

// Each way is zero along the axis that its view looks along, because a movement on the screen
// can't tell anything about depth.
test.each<[SpaceViewName, Vec3, Vec3]>([
  ['top', [300, 0, 500], [120, 0, -340]],
  ['front', [300, -200, 500], [120, 70, 0]],
  ['side', [300, -200, 500], [0, 70, -340]],
  ['camera', [300, -200, 500], [120, 70, 0]],
])('from the %s, a thing goes where the hand takes it', (view, from, way) => {
  const camera = viewCamera(view, CORNERS, FRAME)
  const seen = (point: Vec3) =>
    projectPointToViewport(point, camera.viewMatrix, camera.projMatrix, FRAME.width, FRAME.height)
  const [start, end] = [seen(from), seen([from[0] + way[0], from[1] + way[1], from[2] + way[2]])]
  expect([start.visible, end.visible]).toEqual([true, true])
  // Only the difference in pixels is handed over, as a drag would give it, together with the point
  // where it began.
  const found = wayInView(view, camera, from, { x: end.x - start.x, y: end.y - start.y }, FRAME)
  for (const [axis, value] of found.entries()) expect(value).toBeCloseTo(way[axis]!, 6)
})

test('from each side all is in sight; nearer to the viewer is lower from the top and left from the side', () => {
  const seen = (view: SpaceViewName, point: Vec3) => {
    const { viewMatrix, projMatrix } = viewCamera(view, CORNERS, FRAME)
    return projectPointToViewport(point, viewMatrix, projMatrix, FRAME.width, FRAME.height)
  }
  // The camera's own view isn't in this loop: it is held to the frame, not to the corners.
  for (const view of ['top', 'front', 'side'] as const)
    for (const corner of CORNERS) {
      const { x, y, visible } = seen(view, corner)
      expect(visible && x > 0 && x < FRAME.width && y > 0 && y < FRAME.height).toBe(true)
    }
  // Pixels count downwards, so a greater y is lower in the picture.
  expect(seen('top', [0, 0, 400]).y).toBeGreaterThan(seen('top', [0, 0, 0]).y)
  expect(seen('side', [0, 0, 400]).x).toBeLessThan(seen('side', [0, 0, 0]).x)
  // The lower right corner of the film's plane falls on the last corner of the frame.
  expect(seen('camera', [960, 540, 0])).toMatchObject({ x: expect.closeTo(1920), y: expect.closeTo(1080) })
})

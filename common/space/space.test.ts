import { expect, test } from 'vitest'
import {
  frameCamera,
  IDENTITY,
  invertMatrix4,
  lookAt,
  type Mat4,
  multiplyMat4,
  transformVec3,
  type Vec3,
} from '.'

const SOME: Mat4 = [1, 2, 0, 0, -1, 3, 1, 0, 2, 0, 1, 0, 5, 6, 7, 1]

test('a matrix and its inverse cancel out; one that flattens has none', () => {
  const product = multiplyMat4(SOME, invertMatrix4(SOME))
  for (const [at, value] of product.entries()) expect(value).toBeCloseTo(IDENTITY[at]!)
  expect(multiplyMat4(SOME, IDENTITY)).toEqual(SOME)
  expect(multiplyMat4(IDENTITY, SOME)).toEqual(SOME)
  expect(invertMatrix4(Array(16).fill(0))).toBe(IDENTITY)
})

test('what lies in the plane of the film fills the frame, and what comes nearer grows', () => {
  const { viewMatrix, projMatrix } = frameCamera(1920, 1080)
  const all = multiplyMat4(projMatrix, viewMatrix)
  const seen = (point: Vec3) => {
    const w = all[3]! * point[0] + all[7]! * point[1] + all[11]! * point[2] + all[15]!
    const [x, y] = transformVec3(all, point)
    return [x / w, y / w] as const
  }
  expect(seen([960, 540, 0])[0]).toBeCloseTo(1)
  // Down on the page is the lower edge.
  expect(seen([960, 540, 0])[1]).toBeCloseTo(-1)
  expect(seen([480, 0, 600])[0]).toBeGreaterThan(0.5)
})

test.each<[Vec3]>([[[3, 4, 5]], [[0, 9, 0]]])('a view from %j has its aim straight ahead', (from) => {
  const [x, y, z] = transformVec3(lookAt(from, [0, 0, 0]), [0, 0, 0])
  expect([x, y]).toEqual([expect.closeTo(0), expect.closeTo(0)])
  expect(z).toBeCloseTo(-Math.hypot(...from))
})

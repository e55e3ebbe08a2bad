import { expect, test } from 'vitest'
import {
  cameraViewPoint,
  hexRgbToUnit,
  orthoViewPoint,
  safeAreaGuideLines,
  viewIdentity,
  viewMultiply,
  viewPerspective,
  viewRotationY,
  viewTransformPoint,
  viewTranslation,
} from '.'

test.each([
  ['top', [120, 40]],
  ['front', [120, 140]],
  ['right', [40, 140]],
  ['perspective', [100, 100]],
])('a point from the %s', (view, place) => {
  expect(orthoViewPoint([10, 20, 30], view, 100, 100, 2)).toEqual(place)
})

test('points are moved, turned and seen by a camera', () => {
  expect(viewTransformPoint([1, 2, 3], viewTranslation(5, 6, 7))).toEqual([6, 8, 10])
  const moved = viewMultiply(viewRotationY(Math.PI / 2), viewTranslation(0, 0, -10))
  expect(viewTransformPoint([1, 0, 0], moved).map(Math.round)).toEqual([0, 0, -11])
  const camera = {
    viewMatrix: viewTranslation(0, 0, -10),
    projMatrix: viewPerspective(Math.PI / 2, 1, 1, 100),
  }
  expect(cameraViewPoint([5, 5, 0], camera, 200, 200).map(Number).map(Math.round)).toEqual([150, 50, 1])
  expect(cameraViewPoint([0, 0, 20], camera, 640, 360)).toEqual([320, 180, false])
  expect(cameraViewPoint([0, 0, 0], null, 640, 360)).toEqual([320, 180, false])
  expect(viewMultiply(viewIdentity(), moved)).toEqual(moved)
})

test('colours and guide lines', () => {
  expect(hexRgbToUnit('#ff8000')).toEqual([1, 128 / 255, 0])
  const all = { actionSafe: true, titleSafe: true, ruleOfThirds: true, centerCross: true }
  const lines = [50, 950, 100, 900, 333, 667, 500]
  expect(safeAreaGuideLines(all, 1000).map(Math.round)).toEqual(lines)
})

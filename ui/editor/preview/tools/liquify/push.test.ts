/*
 * Checks that a mesh made at one picture size can be brushed on at another: the same stroke,
 * scaled, doubles every push, and putting back lessens the largest.
 */
import { expect, test } from 'vitest'
import { freshMesh, pushed, putBack } from './push'

const wide = { width: 1920, height: 1080 }

test.each([
  ['a picture that lies smaller by now', { width: 960, height: 540 }, { x: 480, y: 270 }, 0.5],
  ['a frame that is upright by now', { width: 1080, height: 1920 }, { x: 540, y: 960 }, 1],
])('the brush goes on where it was in %s', (_, size, at, pixel) => {
  const mesh = pushed(freshMesh(wide), { at: { x: 960, y: 540 }, radius: 200 }, { x: 30, y: 0 }, wide)
  const brush = { at, radius: 200 * pixel }
  const again = pushed(mesh, brush, { x: 30 * pixel, y: 0 }, size)
  // In the smaller picture a way of 15 is divided by 540 / 1080 = 0.5, which adds the same 30
  // again in the brush's middle.
  expect(again.cells).toEqual(mesh.cells.map((push) => expect.closeTo(2 * push)))
  expect(Math.max(...putBack(again, brush, size).cells)).toBeLessThan(Math.max(...again.cells))
})

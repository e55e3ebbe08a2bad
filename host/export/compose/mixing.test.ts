import { expect, test } from 'vitest'
import { bytesOf, createPlacing, fillPicture, planesOf } from './planes'
import { drawStill, stillLayerOf } from './still'

const film = { width: 8, height: 4 }
const filled = (size: { width: number; height: number }, grey: number) => {
  const picture = new Uint8Array(bytesOf(size))
  fillPicture(picture, size, [grey, grey, grey])
  return picture
}
const firstRow = (picture: Uint8Array) => [...planesOf(picture, film)[0].bytes.subarray(0, 8)]

test.each([
  ['all of the frame, half seen', [0, 0, 8, 4], 0.5, [126, 126, 126, 126, 126, 126, 126, 126]],
  ['a part of it', [2, 0, 4, 4], 1, [16, 16, 235, 235, 235, 235, 16, 16]],
  ['an edge between two pixels', [2.5, 0, 2, 4], 1, [16, 16, 126, 235, 126, 16, 16, 16]],
] as const)('a picture covers %s', (_name, box, opacity, row) => {
  const target = filled(film, 0)
  createPlacing(film, film, box)(target, filled(film, 255), opacity)
  for (const [i, light] of firstRow(target).entries())
    expect(Math.abs(light - row[i]!)).toBeLessThanOrEqual(1)
})

test('what stands still is read from its pictures on black and white, and lies over others as it did', () => {
  const page = (ground: number) => {
    const bytes = new Uint8Array(film.width * film.height * 4).fill(ground)
    // One pixel of white, one of half-translucent white.
    bytes.fill(255, 8, 12)
    bytes.fill(ground ? 255 : 128, 12, 16)
    return bytes
  }
  const layer = stillLayerOf(page(0), page(255), film)
  expect(layer).toMatchObject({ x: 2, y: 0, width: 4, height: 4 })
  const target = filled(film, 0)
  drawStill(target, film, layer)
  expect(firstRow(target)).toEqual([16, 16, 235, 126, 16, 16, 16, 16])
})

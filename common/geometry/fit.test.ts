import { expect, test } from 'vitest'
import { cover, fitWithin } from './fit'

test('a thumbnail shows the middle of a wide or high picture', () => {
  expect(cover(1920, 800, 320, 180)).toEqual({ x: -56, y: 0, width: 432, height: 180 })
  expect(cover(800, 600, 320, 180)).toEqual({ x: 0, y: -30, width: 320, height: 240 })
})

test('a picture keeps its shape within a limit', () => {
  expect(fitWithin(1080, 1920, 320)).toEqual({ width: 180, height: 320 })
  expect(fitWithin(5000, 1, 320)).toEqual({ width: 320, height: 1 })
})

import { expect, test } from 'vitest'
import { rgbToHsl } from './hslPicker'

test.each([
  [255, 0, 0, [0, 100, 50]],
  [0, 255, 255, [180, 100, 50]],
  [255, 0, 128, [330, 100, 50]],
  [128, 128, 128, [0, 0, 50]],
  [230, 255, 230, [120, 100, 95]],
])('the colour %s %s %s', (r, g, b, expected) => {
  const { h, s, l } = rgbToHsl(r, g, b)
  expect([h, s, l].map(Math.round)).toEqual(expected)
})

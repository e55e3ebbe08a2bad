import { expect, test } from 'vitest'
import { scaleToFit } from '.'

const picture = { width: 1920, height: 1080 }

test.each([
  ['a film whose width was rounded has no dark column beside its picture', 854, 480, 854 / 1920],
  ['one whose height was rounded has no dark row', 1000, 562, 1000 / 1920],
  ['a wider one shows all of the picture', 1000, 480, 480 / 1080],
])('%s', (_what, width, height, scale) => {
  expect(scaleToFit({ width, height }, picture)).toBeCloseTo(scale, 9)
})

import { expect, test } from 'vitest'
import { scaleToFit } from '.'

const picture = { width: 1920, height: 1080 }

test.each([
  ['a film whose width was rounded is filled to its edges', [854, 480], [854, 480]],
  ['so is one whose height was rounded', [1000, 562], [1000, 562]],
  ['a wider one shows all of the picture in its shape', [1000, 480], [(480 * 16) / 9, 480]],
])('%s', (_what, [width, height], [wide, high]) => {
  const { x, y } = scaleToFit({ width: width!, height: height! }, picture)
  expect(x * picture.width).toBeCloseTo(wide!, 9)
  expect(y * picture.height).toBeCloseTo(high!, 9)
})

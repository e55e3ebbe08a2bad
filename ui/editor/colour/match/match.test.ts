import { expect, test } from 'vitest'
import { computeColorMatch, imageColorStats } from './match'

const reference = { luma: 0.5, lumaStd: 0.3, chroma: 0.15, r: 0.6, g: 0.5, b: 0.4 }
const current = { luma: 0.4, lumaStd: 0.2, chroma: 0.1, r: 0.5, g: 0.5, b: 0.5 }
const graded = { light: { exposure: 20, contrast: -10 }, color: { saturation: 5, temperature: 50 } }

test.each([
  ['a clip without a grade', current, {}, [31, 29, 13, 33]],
  ['a graded clip', current, { light: { exposure: 20 }, color: { temperature: 50 } }, [56, 29, 13, 79]],
  ['the reference itself', reference, graded, [20, -10, 5, 50]],
  ['a far darker clip', { ...reference, luma: 0.125 }, {}, [100, -100, -50, 0]],
  ['a black picture', { ...reference, luma: 0 }, graded, [20, -10, 5, 50]],
])('%s comes close to the reference', (_, picture, adjust, [exposure, contrast, saturation, temperature]) => {
  expect(computeColorMatch(reference, picture, adjust)).toEqual({
    exposure,
    contrast,
    saturation,
    temperature,
  })
})

test('clear pixels don’t count', () => {
  const data = Uint8ClampedArray.of(255, 0, 0, 255, 0, 255, 0, 0)
  expect(imageColorStats({ data }, 1)).toMatchObject({ r: 1, g: 0, luma: 0.2126, lumaStd: 0, chroma: 1 })
  expect(imageColorStats({ data: data.subarray(4) })).toBeNull()
})

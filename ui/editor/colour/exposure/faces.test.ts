import { expect, test } from 'vitest'
import { faceLightOf } from './faces'

/** An oval of one colour with darker eyes, on another. */
function portrait(skin: readonly number[], ground: readonly number[], { wide = 25, hasEyes = true } = {}) {
  const [width, height] = [320, 180]
  const data = new Uint8ClampedArray(width * height * 4)
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const isFace = ((x - 160) / wide) ** 2 + ((y - 90) / 35) ** 2 < 1
      const isEye = hasEyes && isFace && Math.abs(Math.abs(x - 160) - 10) < 5 && Math.abs(y - 80) < 4
      const shade = isFace && hasEyes ? 1 - Math.abs(x - 160) / 100 : 1
      data.set([...(isFace ? skin : ground).map((code) => code * (isEye ? 0.3 : shade)), 255], i)
    }
  return { width, height, data }
}

const GREY = [110, 115, 120]

test.each([
  ['light skin', [224, 172, 140], 0.65],
  ['dark skin', [110, 70, 50], 0.26],
  ['light skin in the dark', [90, 66, 52], 0.25],
])('finds %s', (_, skin, light) => {
  expect(faceLightOf(portrait(skin, GREY))).toBeCloseTo(light, 1)
})

test.each([
  ['a picture without people', portrait([60, 160, 70], GREY)],
  ['an even wall in the colour of skin', portrait(GREY, [224, 172, 140], { hasEyes: false })],
  ['a lying plank', portrait([224, 172, 140], GREY, { wide: 150 })],
])('takes %s for no face', (_, picture) => {
  expect(faceLightOf(picture)).toBeNull()
})

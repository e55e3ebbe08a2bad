import { expect, it } from 'vitest'
import { mapColours } from '../pixels'
import type { Pixels } from '../types'
import { applyColourTable, colourTable, entriesPicture } from './colourTable'

/** Every code in every channel, next to many others. */
const colours = (): Pixels => ({
  width: 256,
  height: 256,
  data: Uint8ClampedArray.from({ length: 256 * 256 * 4 }, (_, i) => {
    const [x, y] = [(i >> 2) & 255, i >> 10]
    return [x, y, (x * 7 + y * 3) & 255, x ^ y][i & 3]!
  }),
})

it.each<[string, Parameters<typeof mapColours>[1]]>([
  ['nothing', (r, g, b) => [r, g, b]],
  ['the negative', (r, g, b) => [255 - r, 255 - g, 255 - b]],
  ['turned channels', (r, g, b) => [b, r, g]],
  ['a curve', (r, g, b) => [255 * (r / 255) ** 0.8, 255 * (g / 255) ** 1.3, b * 0.9 + 20]],
  ['less colour', (r, g, b) => [(r * 2 + g + b) / 4, (r + g * 2 + b) / 4, (r + g + b * 2) / 4]],
])('a table draws %s as its rule does, to a code', (_, rule) => {
  const picture = colours()
  const expected = mapColours(picture, rule).data
  applyColourTable(picture, colourTable(mapColours(entriesPicture(), rule)))
  const worst = picture.data.reduce((most, code, i) => Math.max(most, Math.abs(code - expected[i]!)), 0)
  expect(worst).toBeLessThanOrEqual(1)
})

/*
 * Checks the counting behind the scopes on small made-up pictures whose bins can be worked out by
 * hand; no canvas or page is needed.
 */
import { expect, test } from 'vitest'
import { columnBins, computeHistogram, renderDensityColumns, rgbToUv, vectorscopeBins } from './measure'

const plain = (color: readonly number[], width = 320, height = 180) => ({
  width,
  height,
  data: Uint8ClampedArray.from({ length: width * height * 4 }, (_, i) => [...color, 255][i % 4]!),
})

test('one colour is one point of the vectorscope', () => {
  const [u, v] = rgbToUv(191, 0, 0)
  expect([u, v]).toEqual([expect.closeTo(-0.25, 2), expect.closeTo(0.75, 2)])
  const { side, counts, max } = vectorscopeBins(plain([191, 0, 0]).data, 273, 2)
  expect(counts.filter(Boolean)).toHaveLength(1)
  expect(counts.indexOf(max)).toBe(Math.round(136 - v * 136) * side + Math.round(136 + u * 136))
})

test('a black picture lies at the bottom', () => {
  const black = plain([0, 0, 0])
  const { channels, max } = computeHistogram(black.data)
  expect(max).toBe(320 * 180)
  expect(channels.map((counts) => counts[0])).toEqual([max, max, max])
  const layers = [{ ...columnBins(black, 256, 'luma'), color: [140, 255, 200] as const }]
  const rows = renderDensityColumns(layers, 256, 256)
  // Level 0 fills just the last of 256 rows. The layer's colour has no zero channel, so each byte
  // there must be set.
  expect(rows.subarray(0, 255 * 256 * 4).some(Boolean)).toBe(false)
  expect(rows.subarray(255 * 256 * 4).every(Boolean)).toBe(true)
})

test('the tones of a picture between black bars are seen in the histogram', () => {
  const picture = plain([0, 0, 0])
  // Half the pixels spread over the 101 levels from 60 to 160, about 285 each, against 28800 black
  // ones. Measured against black, level 100 would reach only 0.01.
  for (let i = 0; i < picture.data.length / 2; i += 4) picture.data.fill(60 + (i % 101), i, i + 3)
  const { channels, max } = computeHistogram(picture.data)
  expect(channels[0][100]! / max).toBeGreaterThan(0.5)
})

test('columns count from left to right, each channel on its own', () => {
  const picture = plain([0, 0, 0], 4, 1)
  // Byte 12 begins the fourth pixel, which shares the second column with a black one.
  picture.data.set([10, 20, 30], 12)
  const { counts } = columnBins(picture, 2, 'green')
  expect([counts[0], counts[256], counts[256 + 20]]).toEqual([2, 1, 1])
})

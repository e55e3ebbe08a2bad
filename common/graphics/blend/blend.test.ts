import { describe, expect, test } from 'vitest'
import { BLEND_MODES, type BlendMode } from '../model'
import { blendPixel, hash01, type Pixel } from '.'

const round = (pixel: Pixel) => pixel.map((part) => Math.round(part * 1000) / 1000)

const OTHERS = /dissolve|stencil|silhouette|alphaAdd|luminescent/i
const general = BLEND_MODES.map(({ id }) => id).filter((id) => !OTHERS.test(id))

describe('every mode that mixes colours', () => {
  const source: Pixel = [0.3, 0.1, 0.2, 0.5]
  const backdrop: Pixel = [0.2, 0.4, 0.6, 0.8]

  test.each(general)('%s leaves what nothing covers, and shows what covers nothing', (mode) => {
    expect(round(blendPixel(mode, [0, 0, 0, 0], backdrop))).toEqual(round(backdrop))
    expect(round(blendPixel(mode, source, [0, 0, 0, 0]))).toEqual(round(source))
  })
})

test.each<[BlendMode, Pixel]>([
  ['normal', [0.5, 0.5, 0.5, 1]],
  ['multiply', [0.1, 0.2, 0.4, 1]],
  ['screen', [0.6, 0.7, 0.9, 1]],
  ['overlay', [0.2, 0.4, 0.8, 1]],
  ['difference', [0.3, 0.1, 0.3, 1]],
  ['hardMix', [0, 0, 1, 1]],
  ['color', [0.384, 0.384, 0.384, 1]],
  ['luminosity', [0.316, 0.516, 0.916, 1]],
  ['silhouetteAlpha', [0, 0, 0, 0]],
])('grey in the mode %s over a blue', (mode, expected) => {
  expect(round(blendPixel(mode, [0.5, 0.5, 0.5, 1], [0.2, 0.4, 0.8, 1]))).toEqual(expected)
})

test('a dissolving layer shows as many pixels as it covers, all of them wholly', () => {
  const red: Pixel = [0.25, 0, 0, 0.25]
  const shown = Array.from({ length: 4000 }, (_, seed) => blendPixel('dissolve', red, [0, 0, 0, 0], seed))
  expect(new Set(shown.map(String))).toEqual(new Set(['1,0,0,1', '0,0,0,0']))
  expect(shown.filter(([r]) => r === 1).length / 4000).toBeCloseTo(0.25, 1)
  expect(hash01(7)).toBe(hash01(7))
})

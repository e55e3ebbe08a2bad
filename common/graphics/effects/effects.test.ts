/*
 * Pins down how far effects reach beyond a layer, how far a blur may lower the raster scale, how
 * centres are converted for a padded picture, and which effects graphic layers accept. The
 * expected numbers are worked out by hand.
 */
import { describe, expect, test } from 'vitest'
import { effectParamsForRaster } from './place'
import { capRasterScaleForBlur, effectStackReach } from './reach'
import { effectLabel, findGraphicEffect } from './specs'

const size = { w: 400, h: 300 }

// Reaches of stacked effects add up: 10 for the blur, 5 as the length of the offset (3, 4) and 6
// for the shadow's blur make 21. The box blur counts 8 four times, and -12 counts as 12.
test.each([
  [
    'blur and shadow',
    [
      { effectId: 'blur', params: { radius: 10 } },
      { effectId: 'dropShadow', params: { offsetX: 3, offsetY: 4, blur: 6 } },
    ],
    21,
  ],
  ['a zoom blur by the size of the layer', [{ effectId: 'zoom-blur', params: { amount: 20 } }], 80],
  [
    'a box blur, once more each time',
    [{ effectId: 'fast-box-blur', params: { radius: 8, iterations: 4 } }],
    32,
  ],
  ['distances of any other effect', [{ effectId: 'rgbSplit', params: { amount: -12 } }], 12],
])('effects reach out: %s', (_, effects, reach) => {
  expect(effectStackReach(effects, size)).toBe(reach)
})

test('a large blur is drawn on a smaller picture', () => {
  const blurred = (radius: number) => capRasterScaleForBlur([{ effectId: 'blur', params: { radius } }], 1)
  expect([blurred(50), blurred(120), blurred(5000)]).toEqual([1, 1 / 4, 1 / 8])
})

test('the middle of a layer stays its middle in a picture with a margin on one side', () => {
  // The padded picture is twice as wide, so the middle at 50 lies at 50 / 200 = 0.25 of it. The
  // height is unchanged and stays at one half.
  const boxes = { source: { x: 0, y: 0, w: 100, h: 100 }, padded: { x: 0, y: 0, w: 200, h: 100 } }
  const bulge = effectParamsForRaster({ effectId: 'bulge', params: { center: { x: 0.5, y: 0.5 } } }, boxes)
  expect(bulge.center).toEqual({ x: 0.25, y: 0.5 })
  const zoom = effectParamsForRaster({ effectId: 'zoom-blur', params: { centerX: 50, centerY: 50 } }, boxes)
  expect(zoom).toEqual({ centerX: 25, centerY: 50 })
})

describe('effects of graphic layers', () => {
  test('those that need a film are refused with a reason', () => {
    expect(findGraphicEffect('blur')).toMatchObject({
      id: 'blur',
      params: [{ name: 'radius', ui: 'slider' }],
    })
    // A null label means there is no reason to refuse the effect.
    expect([findGraphicEffect('echo'), effectLabel('blur'), effectLabel('nothing')]).toEqual([
      null,
      null,
      'Unbekannter Effekt',
    ])
    expect(effectLabel('warpStabilizer')).toBe('Benötigt eine Stabilisierungsanalyse des Videos')
  })
})

/*
 * Checks the colour effects by the exact codes they give for tiny pictures. Most cases go through
 * applyEffectStack with an effect id and a few parameters, so they cover the lookup and the
 * defaults as well as the arithmetic. The minimax case calls its function directly. The helpers
 * build one-row pictures and the effect instances for them.
 */
import { describe, expect, it } from 'vitest'
import { getEffectDefinition } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { applyEffectStack } from '../../stack'
import type { Pixels } from '../../types'
import { applyMinimax } from './minimax'

type Rgb = [number, number, number]

const picture = (...colours: Rgb[]): Pixels => ({
  width: colours.length,
  height: 1,
  data: Uint8ClampedArray.from(colours.flatMap((colour) => [...colour, 200])),
})

/**
 * Params may be partial or empty; cases with {} rely on the defaults of the effect.
 */
const instance = (effectId: string, params: Record<string, unknown>): EffectInstance => ({
  instanceId: effectId,
  effectId,
  name: effectId,
  enabled: true,
  params,
  keyframes: {},
})

/**
 * Spread into a plain array of four codes, so that toEqual can compare it with a literal.
 */
const drawn = (colour: Rgb, effectId: string, params: Record<string, unknown>) => [
  ...applyEffectStack(picture(colour), [instance(effectId, params)]).data,
]

const RED: Rgb = [255, 0, 0]
const GREY: Rgb = [90, 90, 90]
const PURE_RED = { color: '#ff0000', amount: 100 }
const full = Array(12).fill(1)

describe('colour effects on the CPU', () => {
  // A row holds the title, the input colour, the effect id, its parameters and the expected
  // colour. For selectiveColor on white, black 100 is cut to a third, so 255 * (1 - 1 / 3) = 170.
  it.each<[string, Rgb, string, Record<string, unknown>, Rgb]>([
    ['a neutral wheel changes nothing', [12, 130, 201], 'liftGammaGain', {}, [12, 130, 201]],
    ['a wheel tints what is dark', [60, 60, 60], 'liftGammaGain', { lift: [0.2, 0, 0] }, [93, 60, 60]],
    ['black stays', [0, 0, 0], 'colorBalance', { shadowR: 100 }, [0, 0, 0]],
    ['gain leaves shadows alone', [10, 10, 10], 'liftGammaGain', { gain: [2, 2, 2] }, [10, 10, 10]],
    ['half a turn of hue', RED, 'hueCurves', { hueVsHue: full }, [0, 255, 255]],
    ['greys have no hue to turn', GREY, 'hueCurves', { hueVsHue: full, hueVsLuma: full }, GREY],
    ['a chosen hue turns', RED, 'hslSecondary', { hueShift: 120 }, [0, 255, 0]],
    ['another hue stays', [0, 255, 0], 'hslSecondary', { hueShift: 120 }, [0, 255, 0]],
    ['the selection as a mask', RED, 'hslSecondary', { showMask: true }, [255, 255, 255]],
    ['the selection turned round', RED, 'hslSecondary', { showMask: true, invert: true }, [0, 0, 0]],
    ['the kept colour', [250, 10, 5], 'leaveColor', {}, [250, 10, 5]],
    ['the others as greys', [0, 0, 255], 'leaveColor', {}, [29, 29, 29]],
    ['a ramp by luma', [255, 255, 255], 'tritone', { highlights: '#102030' }, [16, 32, 48]],
    ['a white pixel at the level', [128, 128, 128], 'threshold', { level: 128 }, [255, 255, 255]],
    ['a cool look leaves skin its colour', [224, 172, 140], 'lookTable', { look: 'cool' }, [187, 164, 158]],
    ['a look takes colours away', RED, 'lookTable', { look: 'bw' }, [54, 54, 54]],
    [
      'white stays brightest',
      [255, 255, 255],
      'selectiveColor',
      { range: 'whites', black: 100 },
      [170, 170, 170],
    ],
    ['white has no hue to get', [255, 255, 255], 'tint', { amount: 100 }, [255, 255, 255]],
    ['what is lighter than a pure red is told from it', [150, 150, 150], 'tint', PURE_RED, [255, 105, 105]],
    ['what is darker keeps the hue', [38, 38, 38], 'tint', PURE_RED, [127, 0, 0]],
    ['orange glass makes nothing yellow', [230, 230, 230], 'photoFilter', { density: 100 }, [255, 226, 185]],
    ['glass keeps the light', GREY, 'photoFilter', { color: '#ffffff', density: 100 }, GREY],
  ])('%s', (_, colour, effectId, params, expected) => {
    // The added 200 demands that alpha comes through unchanged.
    expect(drawn(colour, effectId, params)).toEqual([...expected, 200])
  })

  it('spreads the brightness of a picture that one can see through, too', () => {
    const image = picture([60, 60, 60], [120, 120, 120])
    // Both pixels get alpha 90. The effect skips what has less than half of the highest alpha,
    // here 45, so both still count, and 60 and 120 are spread to 0 and 255.
    for (const at of [3, 7]) image.data[at] = 90
    const { data } = applyEffectStack(image, [instance('auto-levels', {})])
    expect([...data]).toEqual([0, 0, 0, 90, 255, 255, 255, 90])
  })

  it('spreads fog evenly while the camera moves by a little', () => {
    // Of 200 pixels, one after the other leaves the darkest code; the middle one stays.
    const middles = [8, 7, 6, 5, 4, 3].map((dark) => {
      // The cut takes 2 percent of 201 pixels, about 4. With 8 pixels at 140 the low end is 140 +
      // 4.02 / 8 = 140.5, and with 4 or fewer it is about 141. Ends at whole codes would jump from
      // 140 to 141 in one step and move the middle from about 128 to 121.
      const codes = Array.from({ length: 200 }, (_, i) => (i < dark ? 140 : i < 100 ? 141 : 160))
      const { data } = applyEffectStack(
        picture(...codes.map((code): Rgb => [code, code, code]), [150, 150, 150]),
        [instance('auto-levels', { clip: 2 })],
      )
      // Red of pixel 200, the code of 150 appended after the 200 others.
      return data[800]!
    })
    // Slicing off the first entry makes middles[i] the one before middle.
    for (const [i, middle] of middles.slice(1).entries())
      expect(Math.abs(middle - middles[i]!)).toBeLessThanOrEqual(3)
  })

  it('leaves letters of one colour as they are, whose thin edges hold it only roughly', () => {
    const image = picture(...Array<Rgb>(20).fill([51, 51, 51]), [32, 32, 32], [64, 64, 64])
    // Alpha 8 is below half of 200, so the codes 32 and 64 are left out. What remains is 51 alone,
    // a range too small to spread; had the edges counted, 51 would have moved.
    for (const edge of [20, 21]) image.data[4 * edge + 3] = 8
    const { data } = applyEffectStack(image, [instance('auto-levels', {})])
    expect([...data.slice(0, 4)]).toEqual([51, 51, 51, 200])
  })

  it('takes a channel of the pixel beside it and repeats the edge', () => {
    const { data } = applyEffectStack(picture([1, 0, 0], [2, 0, 0], [3, 0, 0]), [
      instance('channelShift', { redShiftX: 2 }),
    ])
    // The first pixel reads the third, and the other two read beyond the end, where the last code
    // 3 is repeated.
    expect([data[0], data[4], data[8]]).toEqual([3, 3, 3])
  })

  it('lets bright spots grow in both directions', () => {
    const image: Pixels = { width: 5, height: 5, data: new Uint8ClampedArray(100) }
    // Red of the centre pixel alone, with everything else 0, so growing by 1 must give a square of
    // 3 by 3, which is 9 codes of 255.
    image.data[(2 * 5 + 2) * 4] = 255
    const grown = applyMinimax(image, { operation: 'max', radius: 1, channel: 'rgb' })
    expect(grown.data.filter((code) => code === 255)).toHaveLength(9)
    const back = applyMinimax(grown, { operation: 'min', radius: 1, channel: 'rgb' })
    // Shrinking by the same radius must undo the growth exactly.
    expect(back.data).toEqual(image.data)
  })

  it('reads stored values of the wrong kind as the defaults', () => {
    const params = { hueShift: null, saturation: 'x', lightness: Number.NaN }
    // An unchanged red would prove little if the id had no definition, so that is checked first.
    expect(getEffectDefinition('hslSecondary')).toBeDefined()
    expect(drawn(RED, 'hslSecondary', params)).toEqual([...RED, 200])
  })
})

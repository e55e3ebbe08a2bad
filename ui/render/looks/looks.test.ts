/*
 * Pins down the exact filter text that a clip's props lead to, the order of its steps, and the
 * insets with which a crop cuts a box. Filter texts are compared as whole strings, so a changed
 * order or rounding shows up here.
 */
import { describe, expect, test } from 'vitest'
import { clipCropInsets, cropInsetsInBox } from '@/common/geometry'
import { clipLookFilter, vignetteOf } from '.'

describe('the look of a clip', () => {
  test('costs nothing while nothing is set', () => {
    // A contrast of 0 counts as an offset, so it means 100 % and is left out like the brightness.
    expect(clipLookFilter({ props: { brightness: 100, contrast: 0, lutPreset: 'none', tint: 0 } })).toBe('')
  })

  // The rows 49 and 50 sit on either side of the switch: below it a value is added to 100, from it
  // on the value is the percentage itself.
  test.each([
    [20, 'brightness(1.2)'],
    [-30, 'brightness(0.7)'],
    [49, 'brightness(1.49)'],
    [50, 'brightness(0.5)'],
    [150, 'brightness(1.5)'],
  ])('takes a brightness of %d as %s', (brightness, filter) => {
    expect(clipLookFilter({ props: { brightness } })).toBe(filter)
  })

  test('is built in one order', () => {
    const props = {
      saturation: 50,
      lutPreset: 'cinematic',
      tint: 25,
      noiseReduction: { enabled: true, strength: 50 },
    }
    // The tint gives 25 / 2.5 = 10 degrees; noise reduction of 50 gives a blur of 0.02 * 50 = 1 px
    // and a contrast of 1 + 0.003 * 50 = 1.15. Every object inherits toString, so this id checks
    // that only the table's own entries count.
    expect(
      clipLookFilter({
        props,
        effects: [
          { id: 'sharpen', type: 'effect' },
          { id: 'toString', type: 'effect' },
        ],
      }),
    ).toBe(
      'saturate(0.5) saturate(1) contrast(1.15) brightness(1) hue-rotate(10deg) contrast(1.2) ' +
        'blur(1px) contrast(1.15)',
    )
  })

  test('sharpens and fades only once, as an effect', () => {
    expect(
      clipLookFilter({ props: { simpleColor: { adjust: { effects: { sharpen: 50, fade: 50 } } } } }),
    ).toBe('')
  })

  test('has the stronger of two vignettes', () => {
    // The greater value wins; the two are not added up to 90.
    expect(
      vignetteOf({ props: { vignette: 30, simpleColor: { adjust: { effects: { vignette: 60 } } } } }),
    ).toBe(60)
  })
})

describe('a crop', () => {
  test('cuts the picture, not the bars around it', () => {
    // The picture fits the box as 1000 by 562.5, which leaves bars of 21.875 % above and below. A
    // tenth of its height is 5.625 % of the box, together 27.5; the sides have no bars.
    expect(cropInsetsInBox(10, 10, 10, 10, 1920, 1080, 1000, 1000)).toEqual(
      [27.5, 10, 27.5, 10].map((side) => expect.closeTo(side)),
    )
    // Without a known width the bars can't be worked out, and the insets apply to the box as they
    // are.
    expect(cropInsetsInBox(10, 0, 0, 0, undefined, 1080, 1000, 1000)).toEqual([10, 0, 0, 0])
  })

  test('leaves a clip in its part of a split layout', () => {
    const box = { width: 100, height: 100 }
    const split = { splitLayout: 'split-right', cropX: 50, cropW: 50 }
    // Insets run top, right, bottom, left: cutting 50 % from the left leaves the right half.
    expect(clipCropInsets(split, null, box)).toEqual([0, 0, 0, 50])
    expect(clipCropInsets({ ...split, cropTop: 5 }, null, box)).toEqual([5, 0, 0, 50])
    expect(clipCropInsets({}, null, box)).toBeNull()
  })
})

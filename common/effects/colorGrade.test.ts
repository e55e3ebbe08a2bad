/*
 * Pins down the numbers by which simple colour settings turn into CSS filter text, curve tables
 * and changed pixels. `graded` runs the whole pixel path, from `simpleColorGrade` to
 * `applyColorPixelOps`, so its results can be held against the filter text for the page. Curve
 * sampling and the choice of a look are also checked alone, because the grade builds on both.
 */
import { describe, expect, it } from 'vitest'
import type { Point } from '@/common/project'
import { applyColorPixelOps, hasColorAdjustments, simpleColorCssFilter, simpleColorGrade } from './colorGrade'
import { curveTableValues } from './curves'
import { resolveLutLook } from './looks'
import { DEFAULT_SIMPLE_COLOR, type SimpleColor } from './simpleColor'

const curve = (...points: [number, number][]): { points: Point[] } => ({
  points: points.map(([x, y]) => ({ x, y })),
})
const pixels = (...data: number[]) => ({ data: Uint8ClampedArray.from(data) })
/**
 * Spread into a plain array, because `toEqual` does not take a typed array for a plain one.
 */
const graded = (settings: SimpleColor, ...pixel: number[]) => [
  ...applyColorPixelOps(pixels(...pixel), simpleColorGrade(settings).pixelOps).data,
]

describe('simple colour grade', () => {
  // No row sets a temperature or a curve, hence `pixelOps` is null throughout. Blacks of -20, for
  // example, give 100 - 20 * 0.08 = 98.4 % brightness and 100 + 20 * 0.2 = 104 % contrast.
  it.each<[SimpleColor, string]>([
    [{ adjust: { color: { richness: 20 }, light: { contrast: 10 } } }, 'saturate(130%) contrast(107%)'],
    [{ adjust: { color: { richness: -70 } } }, 'saturate(30%)'],
    [{ adjust: { effects: { fade: 20 } } }, 'brightness(120%) contrast(90%)'],
    [{ adjust: { effects: { fade: -20, sharpen: -5 } } }, ''],
    [{ adjust: { light: { blacks: 20 } } }, 'contrast(96%) brightness(102%)'],
    [{ adjust: { light: { blacks: -20 } } }, 'brightness(98.4%) contrast(104%)'],
    [{ adjust: { color: { tint: 8 } } }, 'hue-rotate(5.2deg)'],
    [{ lut: { name: 'Film.cube', strength: 50 } }, 'saturate(87.5%) contrast(112.5%)'],
    [DEFAULT_SIMPLE_COLOR, ''],
  ])('%j draws with "%s"', (settings, cssFilter) => {
    expect(simpleColorGrade(settings)).toMatchObject({ cssFilter, pixelOps: null })
    expect(hasColorAdjustments({ props: { simpleColor: settings } })).toBe(cssFilter !== '')
  })

  it('warms a pixel, in page and pixels by the same gains', () => {
    const settings = { adjust: { color: { temperature: 50 } } }
    expect(graded(settings, 100, 50, 200, 128)).toEqual([130, 46, 140, 128])
    // 220 * 1.3 = 286 has to stop at 255 instead of wrapping round.
    expect(graded(settings, 220, 0, 0, 255)[0]).toBe(255)
    expect(simpleColorCssFilter(settings)).toContain("color-interpolation-filters='sRGB'")
    expect(simpleColorCssFilter(settings)).toContain('1.3 0 0 0 0 0 0.925 0 0 0 0 0 0.7 0 0 0 0 0 1 0')
  })

  // A single point is no curve. Three points on the diagonal still give a table, since only the
  // exact pair of corners counts as straight and the slopes are eased at each point.
  it.each<[Point[], string | null]>([
    [curve([0, 0], [1, 1]).points, null],
    [curve([0.5, 0.5]).points, null],
    [
      curve([0, 0], [0.5, 0.5], [1, 1]).points,
      '0.000 0.042 0.102 0.173 0.250 0.327 0.398 0.458 0.500 0.542 0.602 0.673 0.750 0.827 0.898 0.958 1.000',
    ],
    [
      curve([0, 0.1], [1, 0.9]).points,
      '0.100 0.129 0.167 0.212 0.263 0.318 0.377 0.438 0.500 0.562 0.623 0.682 0.738 0.788 0.833 0.871 0.900',
    ],
  ])('samples the curve %j', (points, table) => {
    expect(curveTableValues(points)).toBe(table)
  })

  it('bends through uneven points as the film does between them', () => {
    const table = curveTableValues(curve([0, 0], [0.3, 0.6], [1, 1]).points)!.split(' ')
    // Entry 2 lies at x = 2/16 = 0.125, left of the middle point at 0.3, and entry 10 at 0.625,
    // right of it, so both segment widths are tested.
    expect([table[2], table[10]]).toEqual(['0.253', '0.802'])
  })

  it('applies the master curve below a channel curve, as the page does', () => {
    const rgb = curve([0, 0], [0.5, 0.7], [1, 1])
    expect(graded({ curves: { rgb } }, 128, 128, 128, 255)).toEqual([179, 179, 179, 255])
    const lowered = curve([0, 0], [0.5, 0.2], [1, 1])
    // Green has only the master curve. Red goes from 128 to 179 by the master and then through
    // `lowered`, which the last line repeats in two separate steps.
    const [red, green] = graded({ curves: { rgb, rot: lowered } }, 128, 128, 128, 255)
    expect(green).toBe(179)
    expect(red).toBe(graded({ curves: { rgb: lowered } }, 179, 0, 0, 255)[0])
  })

  // A file path is reduced to a look, a strength of 40 becomes 0.4, and zero intensity means no
  // look. 'constructor' must not be found as an inherited object property.
  it.each([
    [{}, { lutPreset: 'C:\\luts\\Teal.CUBE' }, { name: 'cool', intensity: 1 }],
    [{ lut: { name: 'bw', strength: 40 } }, {}, { name: 'bw', intensity: 0.4 }],
    [{ lut: { name: 'bw', intensity: 0 } }, {}, null],
    [{ lut: { name: 'constructor' } }, {}, null],
  ])('reads the look of %j %j', (settings, props, look) => {
    expect(resolveLutLook(settings, props)).toEqual(look)
  })
})

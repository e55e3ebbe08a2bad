/*
 * Checks the colour match against pictures made from numbers. Graded pixels are measured by
 * imageColorStats, and the fit gets a callback that grades and measures again for the sliders it
 * tries, so no renderer is needed. One test spoils a copy and expects the sliders that undo it,
 * one starts from a perfect match, and the last feeds bars and clear pixels straight to the
 * measuring functions.
 */
import { expect, test } from 'vitest'
import { clamp } from '@/common/basics'
import { type ColorMatchAdjustments, fitColorMatch } from './fit'
import { imageColorStats, withoutBars } from './stats'

const NEUTRAL: ColorMatchAdjustments = { exposure: 0, contrast: 0, saturation: 0, temperature: 0 }

/** Skin, sky, leaves and greys, with a few strong colours. */
const scene = Uint8ClampedArray.from(
  Array.from({ length: 600 }, (_, i) => {
    // Codes stay between 40 and 209, so a warmth of 30, which multiplies red by 1.18, ends below
    // 247 and nothing is lost by clipping.
    const light = 40 + ((i * 37) % 170)
    const hue = [
      [1, 0.8, 0.65],
      [0.6, 0.8, 1],
      [0.6, 0.9, 0.5],
      [1, 1, 1],
    ][i % 4]!
    return [...hue.map((share) => share * light), 255]
  }).flat(),
)

/** What the sliders do to pixels, in the order of the film. */
function graded(
  pixels: Uint8ClampedArray,
  { exposure, contrast, saturation, temperature }: ColorMatchAdjustments,
) {
  const out = new Uint8ClampedArray(pixels.length)
  const warmth = (temperature / 100) * 0.6
  for (let i = 0; i < pixels.length; i += 4) {
    // Warmth comes first, then saturation around the grey, then exposure, then contrast around
    // 127.5. Each step is clamped, so another order gives other pixels.
    const [r, g, b] = [pixels[i]! * (1 + warmth), pixels[i + 1]!, pixels[i + 2]! * (1 - warmth)].map((code) =>
      clamp(code, 0, 255),
    ) as [number, number, number]
    const grey = 0.213 * r + 0.715 * g + 0.072 * b
    for (const [channel, code] of [r, g, b].entries()) {
      const lit = clamp(grey + (code - grey) * (1 + 0.015 * saturation), 0, 255) * (1 + 0.008 * exposure)
      out[i + channel] = (clamp(lit, 0, 255) - 127.5) * (1 + 0.007 * contrast) + 127.5
    }
    out[i + 3] = 255
  }
  return out
}

const statsOf = (data: Uint8ClampedArray) => imageColorStats({ data: data as ImageData['data'] }, 1)!

test.each<[string, Partial<ColorMatchAdjustments>]>([
  ['warmer', { temperature: 30 }],
  ['colder, darker and flatter', { temperature: -20, exposure: -25, contrast: -20 }],
  ['paler', { saturation: -40 }],
])('a copy made %s gets the colours of its reference back', (_, change) => {
  const copy = graded(scene, { ...NEUTRAL, ...change })
  const found = fitColorMatch(statsOf(scene), NEUTRAL, (tried) => statsOf(graded(copy, tried)))!
  const result = graded(copy, found)
  // A quarter of these differences belong to alpha and are 0. The limit is read at 95 percent, so
  // a few strong colours that were clipped may be further off.
  const away = scene.map((code, i) => Math.abs(code - result[i]!)).toSorted()
  expect(away[Math.floor(away.length * 0.95)]).toBeLessThanOrEqual(6)
})

test('what looks like its reference already stays as it is', () => {
  const sliders = { exposure: 20, contrast: -10, saturation: 5, temperature: 50 }
  const measure = (tried: ColorMatchAdjustments) => statsOf(graded(scene, tried))
  expect(fitColorMatch(measure(sliders), sliders, measure)).toEqual(sliders)
})

test('black bars beside a picture don’t count, and clear pixels only as far as they are seen', () => {
  const [width, height] = [20, 12]
  const data = new Uint8ClampedArray(width * height * 4)
  for (let p = 0; p < width * height; p++) {
    // Bars four columns wide stand on both sides. Were they counted, mean red would fall to 12/20
    // of its value.
    const isInside = p % width >= 4 && p % width < 16
    data.set(isInside ? [200, (p * 7) % 256, 100, 255] : [0, 0, 0, 255], p * 4)
  }
  expect(imageColorStats(withoutBars({ data, width, height } as ImageData), 1)?.r).toBeCloseTo(200 / 255)
  const dark = new Uint8ClampedArray(data.length).map((_, i) => (i % 4 === 3 ? 255 : 0))
  expect(withoutBars({ data: dark, width, height } as ImageData).data).toHaveLength(data.length)
  expect(imageColorStats({ data: Uint8ClampedArray.of(255, 0, 0, 255, 0, 255, 0, 0) }, 1)).toMatchObject({
    r: 1,
    g: 0,
  })
  // An alpha of 85 weighs a third, so red is 1 / (1 + 1/3) = 0.75.
  expect(imageColorStats({ data: Uint8ClampedArray.of(255, 0, 0, 255, 0, 255, 0, 85) }, 1)?.r).toBeCloseTo(
    0.75,
  )
  expect(imageColorStats({ data: Uint8ClampedArray.of(0, 255, 0, 0) }, 1)).toBeNull()
})

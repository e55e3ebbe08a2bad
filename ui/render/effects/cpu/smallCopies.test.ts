/*
 * Draws the same effect at different scales and compares the results in pixels of the full-size
 * film. One test asks that random parts stay in place on a smaller copy, the other that a blurred
 * edge keeps its width on a larger one. Params and frame get the same scale as the picture, or the
 * sizes would not match.
 */
import { expect, it } from 'vitest'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import { cpuEffectRenderers } from '../registry'
import type { CpuFrame, Pixels } from '../types'

const LINES = 120

/** A slope from dark to light, whatever the size. */
const picture = (width: number, height: number): Pixels => ({
  width,
  height,
  data: Uint8ClampedArray.from({ length: width * height * 4 }, (_, i) =>
    i % 4 < 3 ? (((i >> 2) % width) / width) * 200 : 255,
  ),
})

function draw(id: string, params: object, scale: number): Pixels {
  const definition = getEffectDefinition(id)!
  // At 0.502 this is 201 by 60 pixels.
  const image = picture(Math.round(400 * scale), Math.round(LINES * scale))
  const values = effectParamsAt(definition, { params: { ...params } }, 0, scale)
  return cpuEffectRenderers[definition.renderFn]!(image, values, { time: 1, scale } as CpuFrame)
}

// The copy is rounded up to 201 pixels, a little more than a whole number of cells.
it.each([
  ['cellPattern', { size: 40, opacity: 100 }, 12],
  ['foam', { bubbleSize: 40, bubbleSizeVariation: 0 }, 12],
  ['glitchScanlines', { intensity: 100, scanlineGap: 4, displacement: 100, rgbSplit: 0 }, 1],
  ['scatter', { amount: 50, randomness: 100, grain: 20 }, 6],
])('%s has its random parts in the same places on a copy of any size', (id, params, most) => {
  const film = draw(id, params, 1)
  const copy = draw(id, params, 0.502)
  let difference = 0
  for (let y = 0; y < copy.height; y++)
    for (let x = 0; x < copy.width; x++) {
      // The nearest film pixel: column 100 of the copy is compared with column 199.
      const at =
        Math.min(LINES - 1, Math.round(y / 0.502)) * film.width + Math.min(399, Math.round(x / 0.502))
      difference += Math.abs(film.data[at * 4]! - copy.data[(y * copy.width + x) * 4]!)
    }
  // The mean difference in red per pixel, so a few stray pixels at the edges of cells are allowed.
  expect(difference / copy.width / copy.height).toBeLessThan(most)
})

/** How many of the film's pixels a hard edge is wide after an effect. */
function edgeWidth(id: string, params: object, scale: number): number {
  // The width is not rounded, so the scale must make it whole.
  const [width, height] = [300 * scale, 3]
  const data = new Uint8ClampedArray(width * height * 4).map((_, i) =>
    i % 4 === 3 || (i >> 2) % width < width / 2 ? 255 : 60,
  )
  const definition = getEffectDefinition(id)!
  const values = effectParamsAt(definition, { params: { ...params } }, 0, scale)
  const effect = cpuEffectRenderers[definition.renderFn]!
  const drawn = effect({ width, height, data }, values, { time: 1, scale } as CpuFrame).data
  // The first row is enough, as the edge is upright. The flat sides are 255 and 60, so codes
  // between 80 and 235 belong to the softened edge.
  const between = drawn.slice(0, width * 4).filter((code, i) => i % 4 === 0 && code > 80 && code < 235)
  // Back to film pixels: 60 at scale 2 count as 30.
  return between.length / scale
}

it.each([
  ['fast-box-blur', { radius: 50, iterations: 1 }],
  ['compound-blur', { maxBlur: 50 }],
  ['camera-lens-blur', { radius: 30 }],
])('%s is as soft on a clip that is enlarged, where its picture has more pixels', (id, params) => {
  const film = edgeWidth(id, params, 1)
  // Makes sure that the edge was softened at all before the widths are compared.
  expect(film).toBeGreaterThan(20)
  expect(Math.abs(edgeWidth(id, params, 2) - film)).toBeLessThan(film * 0.1)
})

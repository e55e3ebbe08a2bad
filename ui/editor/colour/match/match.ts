import { clamp } from '@/common/basics'
import type { ColorAdjust } from '@/common/editing/effects'

/** Means over a picture; channels from 0 to 1. */
interface ImageColorStats {
  r: number
  g: number
  b: number
  luma: number
  lumaStd: number
  chroma: number
}

export function imageColorStats(image: Pick<ImageData, 'data'> | null, step = 4): ImageColorStats | null {
  const data = image?.data
  if (!data || data.length < 4) return null
  const sums = { r: 0, g: 0, b: 0, luma: 0, squares: 0, chroma: 0 }
  let count = 0
  for (let i = 0; i + 3 < data.length; i += 4 * Math.max(1, Math.floor(step))) {
    if (!data[i + 3]) continue
    const [r, g, b] = [data[i]! / 255, data[i + 1]! / 255, data[i + 2]! / 255]
    const luma = 0.2126 * r + 0.7152 * g + 0.0722 * b
    sums.r += r
    sums.g += g
    sums.b += b
    sums.luma += luma
    sums.squares += luma * luma
    sums.chroma += Math.max(r, g, b) - Math.min(r, g, b)
    count++
  }
  if (!count) return null
  const luma = sums.luma / count
  return {
    r: sums.r / count,
    g: sums.g / count,
    b: sums.b / count,
    luma,
    lumaStd: Math.sqrt(Math.max(0, sums.squares / count - luma * luma)),
    chroma: sums.chroma / count,
  }
}

export interface ColorMatchAdjustments {
  exposure: number
  contrast: number
  saturation: number
  temperature: number
}

const ratio = (a: number, b: number) => (b > 0.001 ? a / b : 1)
const whole = (value: number) => clamp(Math.round(value), -100, 100)

/** What a slider multiplies by, changed by a factor and read as a slider again. */
const slid = (value: number, perStep: number, factor: number) =>
  whole(((1 + perStep * value) * factor - 1) / perStep)

/** How far red and blue move apart at the ends of the temperature slider. */
const WARMTH = 0.6

function temperatureFor(value: number, factor: number): number {
  const shift = (Math.abs(value) / 100) * WARMTH
  const now = value >= 0 ? (1 + shift) / (1 - shift) : (1 - shift) / (1 + shift)
  const wanted = now * factor
  return whole((((wanted - 1) / (wanted + 1)) * 100) / WARMTH)
}

/** The sliders with which a clip comes close to a reference; both pictures as they look with the present ones. */
export function computeColorMatch(
  reference: ImageColorStats | null,
  current: ImageColorStats | null,
  { light, color }: ColorAdjust = {},
): ColorMatchAdjustments | null {
  if (!reference || !current) return null
  const brightness = ratio(reference.luma, current.luma)
  // A brighter picture has more contrast and colour by itself.
  const beside = (factor: number) => factor / (brightness || 1)
  return {
    exposure: slid(light?.exposure ?? 0, 0.008, brightness),
    contrast: slid(light?.contrast ?? 0, 0.007, beside(ratio(reference.lumaStd, current.lumaStd))),
    saturation: slid(color?.saturation ?? 0, 0.015, beside(ratio(reference.chroma, current.chroma))),
    temperature: temperatureFor(
      color?.temperature ?? 0,
      ratio(ratio(reference.r, reference.b), ratio(current.r, current.b)),
    ),
  }
}

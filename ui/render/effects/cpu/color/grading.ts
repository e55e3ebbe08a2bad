/*
 * Recolours pixels by hue, saturation and lightness: through curves, within a chosen range of
 * colours, or over the whole picture. Each effect turns a pixel's bytes into hue (in turns, so 1
 * is 360 degrees), saturation and lightness, scales the saturation and clamps it to 0 to 1, then
 * goes through withLightness back to bytes. The curves and the range return the image itself when
 * their settings ask for no change.
 */
import { clamp, clamp01 } from '@/common/basics'
import { evalHueCurve, evalLumaCurve, type HueCurves, hueCurvesNeutral, isCurveFlat } from '@/common/effects'
import { chroma, hslToRgbBytes, rgbBytesToHsl, withLightness } from '../../colours'
import { mapColours, smoothstep } from '../../pixels'
import type { EffectOf, Pixels } from '../../types'

const TABLE_STEPS = 1024

/** Curves are read for each pixel, so they are worked out beforehand. */
function tableOf(valueAt: (x: number) => number): (x: number) => number {
  const table = Float32Array.from({ length: TABLE_STEPS + 1 }, (_, i) => valueAt(i / TABLE_STEPS))
  return (x) => {
    const position = clamp01(x) * TABLE_STEPS
    // The start stops one short of the end, so that x = 1 reads entries 1023 and 1024 with a
    // fraction of 1 and never runs past the table.
    const i = Math.min(Math.floor(position), TABLE_STEPS - 1)
    return table[i]! + (table[i + 1]! - table[i]!) * (position - i)
  }
}

export function applyHueCurves(image: Pixels, params: HueCurves): Pixels {
  if (hueCurvesNeutral(params)) return image
  const saturationAt = tableOf((hue) => evalHueCurve(params.hueVsSat, hue))
  const turnAt = tableOf((hue) => evalHueCurve(params.hueVsHue, hue))
  const lightAt = tableOf((hue) => evalHueCurve(params.hueVsLuma, hue))
  const saturationAtLuma = tableOf((x) => evalLumaCurve(params.lumaVsSat, x))
  const keepsGreys = isCurveFlat(params.lumaVsSat)
  return mapColours(image, (r, g, b) => {
    const [h, s, l] = rgbBytesToHsl(r, g, b)
    if (s < 1e-6 && keepsGreys) return [r, g, b]
    const full = clamp01(s * Math.max(0, 1 + saturationAt(h)) * Math.max(0, 1 + saturationAtLuma(l)))
    const change = clamp(lightAt(h), -1, 1) * smoothstep(0, 0.4, chroma(s, l))
    // Darkening takes at most 35% of the lightness, and lightening slows down towards white: from
    // 0.5, a change of 1 gives 0.75 and a change of -1 gives 0.325.
    const lit = l * (1 + change * (change < 0 ? 0.35 : 1 - l))
    return hslToRgbBytes(...withLightness([h + turnAt(h) * 0.5, full, l], lit))
  })
}

export const applyHslSecondary: EffectOf<'hslSecondary'> = (image, params) => {
  const { showMask, hueShift, saturation, lightness, invert, centerHue, centerSat, centerLum } = params
  if (!showMask && !hueShift && !saturation && !lightness) return image
  const soft = params.soften / 100
  const within = (range: number, edge: number, distance: number) =>
    1 - smoothstep(range, range + soft * edge + 0.001, distance)
  const centerColour = chroma(centerSat / 100, centerLum / 100)
  // Greys are taken with all hues, or where greys are asked for.
  const greys = params.hueRange >= 180 || centerSat < 10 ? 1 : 0

  return mapColours(image, (r, g, b) => {
    const [h, s, l] = rgbBytesToHsl(r, g, b)
    // By its saturation a pale forehead would be more colourful than an orange suit.
    const colour = chroma(s, l)
    const turn = Math.abs(h * 360 - centerHue)
    // Hue goes round, so 350 and 10 degrees are 20 apart, not 340.
    const hue = within(params.hueRange, 60, Math.min(turn, 360 - turn))
    // At chroma 0 the first factor is `greys` alone, and from 0.15 on it is the match of hue
    // alone. The factors multiply, so one complete miss leaves the pixel out.
    const chosen =
      (greys + (hue - greys) * smoothstep(0, 0.15, colour)) *
      within(params.satRange, 30, 100 * Math.abs(colour - centerColour)) *
      within(params.lumRange, 30, Math.abs(l * 100 - centerLum))
    const weight = invert ? 1 - chosen : chosen
    if (showMask) {
      const grey = Math.round(weight * 255)
      return [grey, grey, grey]
    }
    const full = clamp01(s * (1 + (saturation / 100) * weight))
    // The room left towards black or white limits the shift, so settings from -100 to 100 can't
    // push the lightness out of 0 to 1.
    const lit = l + (lightness / 100) * weight * Math.min(0.5, lightness < 0 ? l : 1 - l)
    return hslToRgbBytes(...withLightness([h + (hueShift / 360) * weight, full, l], lit))
  })
}

export const applyHueSaturation: EffectOf<'hue-saturation'> = (
  image,
  { masterHue, masterSaturation, masterLightness },
) =>
  mapColours(image, (r, g, b) => {
    const [h, s, l] = rgbBytesToHsl(r, g, b)
    const full = clamp01(s * (1 + masterSaturation / 100))
    return hslToRgbBytes(...withLightness([h + masterHue / 360, full, l], l + masterLightness / 200))
  })

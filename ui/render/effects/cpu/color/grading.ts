import { clamp01 } from '@/common/basics'
import { evalHueCurve, evalLumaCurve, type HueCurves, hueCurvesNeutral, isCurveFlat } from '@/common/effects'
import { hslToRgb, rgbToHsl } from '../../colours'
import { mapColours, smoothstep } from '../../pixels'
import type { Pixels } from '../../types'

const TABLE_STEPS = 1024

/** Curves are read for each pixel, so they are worked out beforehand. */
function tableOf(valueAt: (x: number) => number): (x: number) => number {
  const table = Float32Array.from({ length: TABLE_STEPS + 1 }, (_, i) => valueAt(i / TABLE_STEPS))
  return (x) => {
    const position = clamp01(x) * TABLE_STEPS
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
    const [h, s, l] = rgbToHsl(r, g, b)
    if (s < 1e-6 && keepsGreys) return [r, g, b]
    return bytes(
      h + turnAt(h) * 0.5,
      s * Math.max(0, 1 + saturationAt(h)) * Math.max(0, 1 + saturationAtLuma(l)),
      l + lightAt(h) * 0.5 * s,
    )
  })
}

interface Secondary {
  centerHue: number
  hueRange: number
  centerSat: number
  satRange: number
  centerLum: number
  lumRange: number
  soften: number
  invert: boolean
  showMask: boolean
  hueShift: number
  saturation: number
  lightness: number
}

export function applyHslSecondary(image: Pixels, params: Secondary): Pixels {
  const { showMask, hueShift, saturation, lightness, invert } = params
  if (!showMask && !hueShift && !saturation && !lightness) return image
  const soft = params.soften / 100
  const within = (range: number, edge: number, distance: number) =>
    1 - smoothstep(range, range + soft * edge + 0.001, distance)

  return mapColours(image, (r, g, b) => {
    const [h, s, l] = rgbToHsl(r, g, b)
    const turn = Math.abs(h * 360 - params.centerHue)
    const chosen =
      within(params.hueRange, 60, Math.min(turn, 360 - turn)) *
      within(params.satRange, 30, Math.abs(s * 100 - params.centerSat)) *
      within(params.lumRange, 30, Math.abs(l * 100 - params.centerLum))
    const weight = invert ? 1 - chosen : chosen
    if (showMask) {
      const grey = Math.round(weight * 255)
      return [grey, grey, grey]
    }
    return bytes(
      h + (hueShift / 360) * weight,
      s * (1 + (saturation / 100) * weight),
      l + (lightness / 100) * 0.5 * weight,
    )
  })
}

interface MasterHsl {
  masterHue: number
  masterSaturation: number
  masterLightness: number
}

export function applyHueSaturation(
  image: Pixels,
  { masterHue, masterSaturation, masterLightness }: MasterHsl,
): Pixels {
  return mapColours(image, (r, g, b) => {
    const [h, s, l] = rgbToHsl(r, g, b)
    return bytes(h + masterHue / 360, s * (1 + masterSaturation / 100), l + masterLightness / 100)
  })
}

function bytes(h: number, s: number, l: number): [number, number, number] {
  const [r, g, b] = hslToRgb(h, clamp01(s), clamp01(l))
  return [Math.round(r * 255), Math.round(g * 255), Math.round(b * 255)]
}

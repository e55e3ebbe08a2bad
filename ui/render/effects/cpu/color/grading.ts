import { clamp01 } from '@/common/basics'
import { evalHueCurve, evalLumaCurve, type HueCurves, hueCurvesNeutral, isCurveFlat } from '@/common/effects'
import { hslToRgb, rgbToHsl } from '../../colours'
import { copyPixels, mapColours, smoothstep } from '../../pixels'
import type { Pixels } from '../../types'

interface Wheels {
  lift?: readonly number[]
  gamma?: readonly number[]
  gain?: readonly number[]
  shadowWidth: number
  highlightStart: number
}

const triple = (values: readonly number[] | undefined, neutral: number) =>
  [0, 1, 2].map((i) => (Number.isFinite(values?.[i]) ? values![i]! : neutral))

const LIGHT_STEPS = 4096
const BEND_STEPS = 4096
/** Lifted codes reach beyond white. */
const MOST = 2

const steps = (count: number, valueAt: (i: number) => number) =>
  Float32Array.from({ length: count + 1 }, (_, i) => valueAt(i))

export function applyLiftGammaGain(image: Pixels, params: Wheels): Pixels {
  const lift = triple(params.lift, 0)
  const gamma = triple(params.gamma, 1)
  const gain = triple(params.gain, 1)
  const isAt = (values: number[], neutral: number) =>
    values.every((value) => Math.abs(value - neutral) < 1e-6)
  if (isAt(lift, 0) && isAt(gamma, 1) && isAt(gain, 1)) return image

  const { shadowWidth, highlightStart } = params
  const lightness = (i: number) => i / LIGHT_STEPS
  const shadows = steps(
    LIGHT_STEPS,
    (i) => 1 - smoothstep(shadowWidth - 0.1, shadowWidth + 0.1, lightness(i)),
  )
  const highlights = steps(LIGHT_STEPS, (i) =>
    smoothstep(highlightStart - 0.1, highlightStart + 0.1, lightness(i)),
  )
  const bends = gamma.map((value) =>
    steps(BEND_STEPS * MOST, (i) => (i / BEND_STEPS) ** (1 / Math.max(value, 0.1))),
  )
  const out = copyPixels(image)
  const { data } = out
  // Written out: while a wheel is dragged this runs for every colour, again and again.
  for (let i = 0; i < data.length; i += 4) {
    const light = (0.2126 * data[i]! + 0.7152 * data[i + 1]! + 0.0722 * data[i + 2]!) / 255
    const at = Math.round(light * LIGHT_STEPS)
    const dark = shadows[at]!
    const bright = highlights[at]!
    const middle = Math.max(1 - dark - bright, 0)
    for (let c = 0; c < 3; c++) {
      const lifted = data[i + c]! / 255 + lift[c]! * dark
      const bent = bends[c]![Math.min(BEND_STEPS * MOST, Math.max(0, Math.round(lifted * BEND_STEPS)))]!
      data[i + c] = 255 * (lifted + (bent - lifted) * middle) * (1 + (gain[c]! - 1) * bright)
    }
  }
  return out
}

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

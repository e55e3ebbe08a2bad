/*
 * Maps tones from code to code. Most of the work is a function of a single code given to mapCodes;
 * curves instead build a table for each channel, and threshold judges a pixel by its luma. Levels,
 * curves and threshold map the picture whatever their settings, while the others return the image
 * itself when there is nothing to do.
 */
import { clamp01 } from '@/common/basics'
import type { Point } from '@/common/project'
import { channelTable, luma, mapChannels, mapCodes, mapColours } from '../../pixels'
import type { EffectOf, Pixels } from '../../types'

/** Brings a tone further from 0, but not beyond 1, or nearer to it. */
const spread = (tone: number, by: number) => (tone * by) / (1 + Math.max(by - 1, 0) * Math.abs(tone))

export const applyBrightnessContrast: EffectOf<'brightnessContrast'> = (image, { brightness, contrast }) => {
  if (!brightness && !contrast) return image
  return mapCodes(image, (code) => {
    const lit = spread(code / 255, 2 ** (brightness * 0.03))
    // Contrast works on a scale from -1 to 1 around mid-grey, which therefore stays put. At
    // contrast 50 the factor is 2, and a tone of 0.5 becomes 1 / 1.5, about 0.67.
    return 127.5 + 127.5 * spread(2 * lit - 1, 2 ** (contrast * 0.02))
  })
}

export const applyExposure: EffectOf<'exposure'> = (image, { exposure, gamma }) => {
  if (!exposure && gamma === 1) return image
  const power = 1 / Math.max(gamma, 0.01)
  return mapCodes(image, (code) => ((code / 255) * 2 ** exposure) ** power * 255)
}

export function applyPosterize(image: Pixels, { levels }: { levels: number }): Pixels {
  if (levels >= 256) return image
  // Fewer than two levels would divide by zero. Four levels give a step of 85, and so the codes 0,
  // 85, 170 and 255.
  const step = 255 / (Math.max(2, Math.round(levels)) - 1)
  return mapCodes(image, (code) => Math.round(Math.round(code / step) * step))
}

export const applyInvert: EffectOf<'invert'> = (image, { amount }) =>
  amount <= 0 ? image : mapCodes(image, (code) => code + ((255 - 2 * code) * amount) / 100)

export const applyLevels: EffectOf<'levels'> = (image, params) => {
  const { inputBlack, inputWhite, gamma, outputBlack, outputWhite } = params
  const range = Math.max(inputWhite - inputBlack, 1)
  return mapCodes(image, (code) => {
    const value = clamp01((code - inputBlack) / range) ** (1 / Math.max(gamma, 0.01))
    return Math.round(outputBlack + value * (outputWhite - outputBlack))
  })
}

/** The codes of a curve through points; it runs on in its outermost shape beyond them. */
function curveCodes(points: readonly Point[] | null | undefined): Uint8ClampedArray {
  if (!points || points.length < 2) return channelTable((code) => code)
  const sorted = points.toSorted((a, b) => a.x - b.x)
  return channelTable((code) => {
    const p = code / 255
    // The last point has no follower; -1 keeps it from starting a segment, as p is never below 0.
    const k = sorted.findIndex((point, i) => point.x <= p && p <= (sorted[i + 1]?.x ?? -1))
    const a = k < 0 ? sorted[0]! : sorted[k]!
    const b = k < 0 ? sorted.at(-1)! : sorted[k + 1]!
    const t = a.x === b.x ? 0 : (p - a.x) / (b.x - a.x)
    return Math.round((a.y + (b.y - a.y) * t * t * (3 - 2 * t)) * 255)
  })
}

type CurvePoints = Partial<
  Record<'masterPoints' | 'redPoints' | 'greenPoints' | 'bluePoints', readonly Point[]>
>

export function applyCurves(image: Pixels, params: CurvePoints): Pixels {
  const master = curveCodes(params.masterPoints)
  const after = (points: readonly Point[] | undefined) => {
    const codes = curveCodes(points)
    // The master curve comes first, and its result is the index into the channel's own table.
    return channelTable((code) => codes[master[code]!]!)
  }
  return mapChannels(image, after(params.redPoints), after(params.greenPoints), after(params.bluePoints))
}

export const applyCCThreshold: EffectOf<'threshold'> = (image, { level, softness }) =>
  mapColours(image, (r, g, b) => {
    const light = luma(r, g, b)
    // The ramp runs from level - softness to level + softness: at level 128 and softness 10, a
    // luma of 128 gives 127.5 and one of 138 gives 255.
    const value = softness > 0 ? (127.5 * (light - level + softness)) / softness : light >= level ? 255 : 0
    return [value, value, value]
  })

import { clamp, clamp01 } from '@/common/basics'
import { luma, mapCodes, mapColours } from '../../pixels'
import type { EffectOf } from '../../types'

/** Brings a tone further from 0, but not beyond 1, or nearer to it. */
const spread = (tone: number, by: number) => (tone * by) / (1 + Math.max(by - 1, 0) * Math.abs(tone))

export const applyBrightnessContrast: EffectOf<'brightnessContrast'> = (image, { brightness, contrast }) => {
  if (!brightness && !contrast) return image
  return mapCodes(image, (code) => {
    const lit = spread(code / 255, 2 ** (brightness * 0.03))
    return 127.5 + 127.5 * spread(2 * lit - 1, 2 ** (contrast * 0.02))
  })
}

export const applyExposure: EffectOf<'exposure'> = (image, { exposure, gamma }) => {
  if (!exposure && gamma === 1) return image
  const power = 1 / Math.max(gamma, 0.01)
  return mapCodes(image, (code) => ((code / 255) * 2 ** exposure) ** power * 255)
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

export const applyCCThreshold: EffectOf<'threshold'> = (image, { level, softness }) => {
  return mapColours(image, (r, g, b) => {
    const light = luma(r, g, b)
    const value =
      softness > 0
        ? clamp(((light - level + softness) / (2 * softness)) * 255, 0, 255)
        : light >= level
          ? 255
          : 0
    return [value, value, value]
  })
}

import { clamp01 } from '@/common/basics'
import { hexToRgb, rgbBytesToHsl } from '../../colours'
import { copyPixels, luma } from '../../pixels'
import type { EffectOf } from '../../types'
import { featherAlpha, keepByColour, softStep } from './alphaWeights'

/** The channel of a screen's colour. */
function screenOf(keyColor: string): 0 | 1 | 2 {
  const [r, g, b] = hexToRgb(keyColor)
  return g > r && g > b ? 1 : b > r ? 2 : 0
}

const LIGHT = [0.299, 0.587, 0.114] as const

/** Takes the light that a screen throws on people out of a pixel, which stays as bright. */
function despill(data: Uint8ClampedArray, i: number, screen: 0 | 1 | 2, amount: number) {
  const [one, other] = [data[i + ((screen + 1) % 3)]!, data[i + ((screen + 2) % 3)]!]
  const larger = Math.max(one, other)
  const most = larger + ((one + other) / 2 - larger) * Math.max(0, 2 * amount - 1)
  const spill = Math.max(0, data[i + screen]! - most) * Math.min(1, 2 * amount)
  for (let c = 0; c < 3; c++) data[i + c] = data[i + c]! + spill * (LIGHT[screen] - (c === screen ? 1 : 0))
}

/** Clears what has the hue and saturation of a colour, in light and in shadow. */
export const applyKeylight: EffectOf<'keylight'> = (
  image,
  { keyColor, tolerance, softness, spillSuppression, edgeFeather = 0 },
) => {
  const [keyHue, keySaturation] = rgbBytesToHsl(...hexToRgb(keyColor))
  const edge = tolerance / 100
  const soft = softness / 100
  const screen = screenOf(keyColor)
  const out = copyPixels(image)
  const { data } = out
  for (let i = 0; i < data.length; i += 4) {
    const r = data[i]!
    const g = data[i + 1]!
    const b = data[i + 2]!
    const [hue, full] = rgbBytesToHsl(r, g, b)
    const saturation = Math.min(full, (3 * (Math.max(r, g, b) - Math.min(r, g, b))) / 255)
    const turn = Math.abs(hue - keyHue)
    const distance = Math.hypot(4 * Math.min(turn, 1 - turn), saturation - keySaturation)
    data[i + 3] = Math.round(data[i + 3]! * softStep(distance, edge, soft))
    despill(data, i, screen, spillSuppression / 100)
  }
  return featherAlpha(out, edgeFeather)
}

/** As far as it says, but from a bright colour never as far as to greys: people would go with it. */
function reachOf([r, g, b]: readonly [number, number, number], share: number): number {
  const mean = (r + g + b) / 3
  const grey = Math.hypot(r - mean, g - mean, b - mean) / WHITE
  const colourful = clamp01((grey - 0.05) / 0.15)
  const most = 2 + (0.9 * grey - 2) * colourful * colourful * (3 - 2 * colourful)
  return share / Math.cbrt(1 + (share / most) ** 3)
}

/** From black. */
const WHITE = 255 * 1.732

export const applyColorKey: EffectOf<'colorKey'> = (
  image,
  { keyColor, tolerance, edgeThin = 0, edgeFeather },
) => {
  const key = hexToRgb(keyColor)
  const [keyRed, keyGreen, keyBlue] = key
  const edge = reachOf(key, tolerance / 100)
  const soft = reachOf(key, (tolerance + edgeFeather) / 100) - edge
  return keepByColour(image, (r, g, b) => {
    const away = Math.hypot(r - keyRed, g - keyGreen, b - keyBlue) / WHITE
    const weight = softStep(away, edge, soft)
    return weight > 0 && weight < 1 ? weight - edgeThin / 10 : weight
  })
}

/** Codes over which an edge without any softness falls. */
const STEEP = 1e-9

export const applyLumaKey: EffectOf<'lumaKey'> = (
  image,
  { keyType, threshold, tolerance, edgeFeather = 0 },
) => {
  const low = threshold - tolerance
  const high = threshold + tolerance
  const keyed = keepByColour(image, (r, g, b) => {
    const light = luma(r, g, b)
    return 1 - (keyType === 'key-out-brighter' ? light - low : high - light) / Math.max(high - low, STEEP)
  })
  return featherAlpha(keyed, edgeFeather)
}

const CHANNELS: Record<string, (r: number, g: number, b: number) => number> = {
  red: (r) => r,
  green: (_, g) => g,
  blue: (_, __, b) => b,
}

/** Clears the dark end of a channel and keeps its light end, with a slope between that softness widens. */
export const applyExtract: EffectOf<'extract'> = (image, { channel, blackPoint, whitePoint, softness }) => {
  const codeOf = CHANNELS[channel] ?? luma
  const low = Math.min(blackPoint, whitePoint) - Math.max(0, softness)
  const high = Math.max(blackPoint, whitePoint) + Math.max(0, softness)
  return keepByColour(image, (r, g, b) => 1 - (high - codeOf(r, g, b)) / Math.max(high - low, STEEP))
}

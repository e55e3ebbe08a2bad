import { hexToRgb, rgbToHsl } from '../../colours'
import { copyPixels, luma } from '../../pixels'
import type { Pixels } from '../../types'
import { featherAlpha, keepByColour, softStep } from './alphaWeights'

interface Keylight {
  keyColor: string
  tolerance: number
  softness: number
  spillSuppression: number
  edgeFeather?: number
}

/** Clears what has the hue and saturation of a colour, in light and in shadow. */
export function applyKeylight(
  image: Pixels,
  { keyColor, tolerance, softness, spillSuppression, edgeFeather = 0 }: Keylight,
): Pixels {
  const [keyHue, keySaturation] = rgbToHsl(...hexToRgb(keyColor))
  const edge = tolerance / 100
  const soft = softness / 100
  const spilled = edge + 2 * soft
  const out = copyPixels(image)
  const { data } = out
  for (let i = 0; i < data.length; i += 4) {
    const r = data[i]!
    const g = data[i + 1]!
    const b = data[i + 2]!
    const [hue, saturation] = rgbToHsl(r, g, b)
    const turn = Math.abs(hue - keyHue)
    const distance = Math.hypot(4 * Math.min(turn, 1 - turn), saturation - keySaturation)
    const weight = softStep(distance, edge, soft)
    data[i + 3] = Math.round(data[i + 3]! * weight)
    if (weight === 0 || distance >= spilled) continue
    const towardsGrey = (1 - distance / spilled) * (spillSuppression / 100)
    const grey = luma(r, g, b)
    data[i] = r + (grey - r) * towardsGrey
    data[i + 1] = g + (grey - g) * towardsGrey
    data[i + 2] = b + (grey - b) * towardsGrey
  }
  return featherAlpha(out, edgeFeather)
}

interface ColorKey {
  keyColor: string
  tolerance: number
  edgeThin?: number
  edgeFeather: number
}

export function applyColorKey(
  image: Pixels,
  { keyColor, tolerance, edgeThin = 0, edgeFeather }: ColorKey,
): Pixels {
  const [keyRed, keyGreen, keyBlue] = hexToRgb(keyColor)
  const edge = (tolerance * 2.55) ** 2
  const soft = (edgeFeather * 2.55) ** 2
  return keepByColour(image, (r, g, b) => {
    const weight = softStep((r - keyRed) ** 2 + (g - keyGreen) ** 2 + (b - keyBlue) ** 2, edge, soft)
    return weight > 0 && weight < 1 ? weight - edgeThin / 10 : weight
  })
}

interface LumaKey {
  keyType: string
  threshold: number
  tolerance: number
  edgeFeather?: number
}

export function applyLumaKey(
  image: Pixels,
  { keyType, threshold, tolerance, edgeFeather = 0 }: LumaKey,
): Pixels {
  const low = threshold - tolerance
  const high = threshold + tolerance
  const keyed = keepByColour(image, (r, g, b) => {
    const light = luma(r, g, b)
    if (keyType === 'key-out-brighter')
      return light > high ? 0 : light > low ? 1 - (light - low) / (high - low) : 1
    return light < low ? 0 : light < high ? (light - low) / (high - low) : 1
  })
  return featherAlpha(keyed, edgeFeather)
}

interface Extract {
  channel: string
  blackPoint: number
  whitePoint: number
  softness: number
}

const CHANNELS: Record<string, (r: number, g: number, b: number) => number> = {
  red: (r) => r,
  green: (_, g) => g,
  blue: (_, __, b) => b,
}

/** Clears the dark end of a channel and keeps its light end, with a slope between that softness widens. */
export function applyExtract(image: Pixels, { channel, blackPoint, whitePoint, softness }: Extract): Pixels {
  const codeOf = CHANNELS[channel] ?? luma
  const low = Math.min(blackPoint, whitePoint) - Math.max(0, softness)
  const high = Math.max(blackPoint, whitePoint) + Math.max(0, softness)
  return keepByColour(image, (r, g, b) => {
    const value = codeOf(r, g, b)
    return value >= high ? 1 : value <= low ? 0 : (value - low) / (high - low)
  })
}

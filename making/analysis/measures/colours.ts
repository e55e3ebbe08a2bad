import { clamp, clamp01 } from '@/common/basics'
import { rgbOfHex } from '@/common/colour'

type Rgb = [red: number, green: number, blue: number]

/** What colours without a hue are called, from which lightness. */
const GREYS: readonly [from: number, word: string][] = [
  [0.93, 'white'],
  [0.8, 'near-white'],
  [0.62, 'light-grey'],
  [0.38, 'mid-grey'],
  [0.16, 'dark-grey'],
  [0, 'black'],
]

const HUES: readonly [below: number, word: string][] = [
  [15, 'red'],
  [45, 'orange'],
  [70, 'yellow'],
  [165, 'green'],
  [195, 'cyan'],
  [260, 'blue'],
  [290, 'purple'],
  [345, 'magenta'],
  [Infinity, 'red'],
]

/** A colour in words, such as "dark blue"; null for what is no colour. */
export function colourNameOfHex(hex: unknown): string | null {
  const rgb = rgbOfHex(hex)
  if (!rgb) return null
  const [red, green, blue] = rgb.map((channel) => channel / 255) as Rgb
  const most = Math.max(red, green, blue)
  const least = Math.min(red, green, blue)
  const lightness = (most + least) / 2
  const chroma = most - least
  const saturation = chroma === 0 ? 0 : chroma / (1 - Math.abs(2 * lightness - 1) || 1)
  if (saturation < 0.18 || lightness > 0.96 || lightness < 0.04)
    return GREYS.find(([from]) => lightness >= from)![1]
  let hue = (red - green) / chroma + 4
  if (most === red) hue = (green - blue) / chroma
  else if (most === green) hue = (blue - red) / chroma + 2
  const degrees = (hue * 60 + 360) % 360
  let shade = 'mid'
  if (lightness < 0.35) shade = 'dark'
  else if (lightness > 0.68) shade = 'light'
  return `${shade} ${HUES.find(([below]) => degrees < below)![1]}`
}

/** The word of the first bound that a value is below; there is one word more than bounds. */
export const bandWord = (
  value: unknown,
  bounds: readonly number[],
  words: readonly string[],
): string | null => {
  if (typeof value !== 'number' || !Number.isFinite(value)) return null
  const place = bounds.findIndex((bound) => value < bound)
  return words[place === -1 ? bounds.length : place] ?? null
}

/** CIE L* as people know brightness from pictures: 0 to 255. */
export function lumaOfLightness(lightness: unknown): number | null {
  if (typeof lightness !== 'number' || !Number.isFinite(lightness)) return null
  const level = clamp(lightness, 0, 100)
  const light = level > 8 ? ((level + 16) / 116) ** 3 : level / 903.3
  const encoded = light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055
  return Math.round(clamp01(encoded) * 255)
}

/** The cast of a picture in words; both null where it has none. */
export function warmthWords(warmth: unknown) {
  if (typeof warmth !== 'number' || !Number.isFinite(warmth)) return null
  const strong = Math.abs(warmth)
  if (strong < 0.12) return { strength: null, hue: null }
  return {
    strength: bandWord(strong, [0.3, 0.6], ['slightly', 'moderately', 'strongly']),
    hue: warmth > 0 ? 'warm' : 'cool',
  }
}

export function meanDominantColour(colours: readonly { hex?: string; share?: number }[] = []): Rgb | null {
  const weighed = colours.filter(({ share }) => typeof share === 'number')
  const whole = weighed.reduce((sum, { share }) => sum + share!, 0)
  if (whole <= 0) return null
  const mean: Rgb = [0, 0, 0]
  for (const { hex, share } of weighed)
    for (const [channel, value] of (rgbOfHex(hex) ?? []).entries()) mean[channel]! += (value * share!) / whole
  return mean.some((channel) => channel > 0) ? mean : null
}

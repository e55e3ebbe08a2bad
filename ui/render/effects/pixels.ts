import { clamp01 } from '@/common/basics'
import type { Pixels } from './types'

export const newPixels = (width: number, height: number): Pixels => ({
  width,
  height,
  data: new Uint8ClampedArray(width * height * 4),
})

export const copyPixels = ({ width, height, data }: Pixels): Pixels => ({ width, height, data: data.slice() })

type Rgb = readonly [r: number, g: number, b: number]

/** A new picture in which every pixel's colour is a function of its own colour; alpha stays. */
export function mapColours(image: Pixels, colour: (r: number, g: number, b: number) => Rgb): Pixels {
  const out = copyPixels(image)
  const { data } = out
  for (let i = 0; i < data.length; i += 4) {
    // Taking the list apart at once is half as fast here.
    const rgb = colour(data[i]!, data[i + 1]!, data[i + 2]!)
    data[i] = rgb[0]
    data[i + 1] = rgb[1]
    data[i + 2] = rgb[2]
  }
  return out
}

/** Tables of 256 codes for the three colour channels; alone, the first one is for all of them. */
type Tables = [red: ArrayLike<number>, green?: ArrayLike<number>, blue?: ArrayLike<number>]

export function mapInPlace({ data }: Pixels, ...[red, green = red, blue = red]: Tables) {
  for (let i = 0; i < data.length; i += 4) {
    data[i] = red[data[i]!]!
    data[i + 1] = green[data[i + 1]!]!
    data[i + 2] = blue[data[i + 2]!]!
  }
}

/** A new picture in which the colour channels go through tables; alpha stays. */
export function mapChannels(image: Pixels, ...tables: Tables): Pixels {
  const out = copyPixels(image)
  mapInPlace(out, ...tables)
  return out
}

/** The codes of a rule for one channel, clamped and rounded as pixels are. */
export const channelTable = (rule: (code: number) => number): Uint8ClampedArray =>
  Uint8ClampedArray.from({ length: 256 }, (_, code) => rule(code))

/** A new picture in which all three colour channels follow one rule for their codes. */
export const mapCodes = (image: Pixels, rule: (code: number) => number): Pixels =>
  mapChannels(image, channelTable(rule))

/** Whole weights, so that the luma of a grey is exactly its code. */
export const luma = (r: number, g: number, b: number) => (299 * r + 587 * g + 114 * b) / 1000

export function smoothstep(from: number, to: number, value: number): number {
  const t = clamp01((value - from) / (to - from))
  return t * t * (3 - 2 * t)
}

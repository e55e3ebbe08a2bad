/*
 * Moves, combines and mixes the channels of a picture. Shift and set channels both go through
 * routeChannels, which looks up a reader for each of the four outputs. The combiner and the
 * channel shift change a copy while reading the untouched input, so a channel already written
 * cannot feed the next one. The mixer leaves the walk over the pixels to mapColours.
 */
import { clamp } from '@/common/basics'
import { rgbBytesToHsl } from '../../colours'
import { copyPixels, luma, mapColours } from '../../pixels'
import type { EffectOf, Pixels } from '../../types'

const SOURCES: Record<string, (r: number, g: number, b: number, a: number) => number> = {
  red: (r) => r,
  green: (_, g) => g,
  blue: (_r, _g, b) => b,
  alpha: (_r, _g, _b, a) => a,
  luminance: (r, g, b) => Math.round(luma(r, g, b)),
  full: () => 255,
  // Hue comes as a share of a full turn, so pure green at 120 degrees is stored as 85.
  hue: (r, g, b) => Math.round(rgbBytesToHsl(r, g, b)[0] * 255),
  saturation: (r, g, b) => Math.round(rgbBytesToHsl(r, g, b)[1] * 255),
}

function routeChannels(image: Pixels, sources: readonly string[]): Pixels {
  // The order is red, green, blue, alpha; a name that is not in the table reads red.
  const readers = sources.map((source) => SOURCES[source] ?? SOURCES.red!)
  const out = copyPixels(image)
  const from = image.data
  for (let i = 0; i < from.length; i += 4)
    for (let c = 0; c < 4; c++)
      out.data[i + c] = readers[c]!(from[i]!, from[i + 1]!, from[i + 2]!, from[i + 3]!)
  return out
}

export const applyShiftChannels: EffectOf<'shiftChannels'> = (image, from) =>
  routeChannels(image, [from.redFrom, from.greenFrom, from.blueFrom, from.alphaFrom])

export const applySetChannels: EffectOf<'setChannels'> = (image, from) =>
  routeChannels(image, [from.redSource, from.greenSource, from.blueSource, from.alphaSource])

/**
 * Results are not limited here: add makes 300 of 200 and 100, and subtract can fall below 0.
 * Multiply treats 255 as one, so 128 times 128 gives 64.
 */
const COMBINE: Record<string, (target: number, source: number) => number> = {
  copy: (_, source) => source,
  add: (target, source) => target + source,
  subtract: (target, source) => target - source,
  multiply: (target, source) => Math.round((target * source) / 255),
}

/**
 * Whatever is neither red nor green counts as blue.
 */
const channelIndex = (name: string) => (name === 'red' ? 0 : name === 'green' ? 1 : 2)

export const applyChannelCombiner: EffectOf<'channelCombiner'> = (
  image,
  { fromChannel, toChannel, mode },
) => {
  const combine = COMBINE[mode]
  if (!combine) return image
  const from = channelIndex(fromChannel)
  const to = channelIndex(toChannel)
  const out = copyPixels(image)
  for (let i = 0; i < out.data.length; i += 4)
    out.data[i + to] = combine(image.data[i + to]!, image.data[i + from]!)
  return out
}

export const applyChannelShift: EffectOf<'channelShift'> = (image, shifts) => {
  const { width, height, data } = image
  const out = copyPixels(image)
  for (const [c, name] of (['red', 'green', 'blue'] as const).entries()) {
    const dx = Math.round(shifts[`${name}ShiftX`])
    const dy = Math.round(shifts[`${name}ShiftY`])
    if (!dx && !dy) continue
    for (let y = 0; y < height; y++) {
      // The shift is added to the place that is read, so a positive one moves the channel left or
      // up. Places outside repeat the edge.
      const row = clamp(y + dy, 0, height - 1) * width
      for (let x = 0; x < width; x++)
        out.data[(y * width + x) * 4 + c] = data[(row + clamp(x + dx, 0, width - 1)) * 4 + c]!
    }
  }
  return out
}

const MIXED = ['Red', 'Green', 'Blue'] as const
/**
 * The first part of a key is the output and the second the input: redGreen is how much green goes
 * into red, in percent.
 */
type Mix = Record<`${'red' | 'green' | 'blue'}${(typeof MIXED)[number]}`, number>

export function applyChannelMixer(image: Pixels, mix: Mix): Pixels {
  const weights = (['red', 'green', 'blue'] as const).map((out) =>
    MIXED.map((from) => mix[`${out}${from}`] / 100),
  )
  const [red, green, blue] = weights as [number[], number[], number[]]
  // With redRed and redGreen at 50, a red of 200 and a green of 100 make 150. The weights need not
  // add up to 100, so the picture can get lighter or darker.
  const sum = (weights: number[], r: number, g: number, b: number) =>
    weights[0]! * r + weights[1]! * g + weights[2]! * b
  return mapColours(image, (r, g, b) => [sum(red, r, g, b), sum(green, r, g, b), sum(blue, r, g, b)])
}

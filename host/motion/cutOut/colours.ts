import type { ColourPicture } from '../fill/ground'

const LEVELS = 16
const SHIFT = 4
const BINS = LEVELS ** 3
/** What a kind of pixels has of a colour that was never seen in it. */
const UNSEEN = 0.02 / BINS

const binOf = (data: Uint8Array, at: number) =>
  ((data[at]! >> SHIFT) * LEVELS + (data[at + 1]! >> SHIFT)) * LEVELS + (data[at + 2]! >> SHIFT)

/** Which colours a part of a picture has, as shares that add up to 1. */
export type Colours = Float32Array

/** Neighbouring colours are alike: light and noise change them a little. */
function blurred(counts: Float32Array): Float32Array {
  let from = counts
  for (const step of [1, LEVELS, LEVELS * LEVELS]) {
    const to = new Float32Array(BINS)
    for (let bin = 0; bin < BINS; bin++) {
      const level = Math.floor(bin / step) % LEVELS
      const before = level > 0 ? from[bin - step]! : from[bin]!
      const after = level < LEVELS - 1 ? from[bin + step]! : from[bin]!
      to[bin] = 0.5 * from[bin]! + 0.25 * (before + after)
    }
    from = to
  }
  return from
}

/** The colours of those pixels that count; null when none does. */
export function coloursOf({ data }: ColourPicture, counts: (pixel: number) => boolean): Colours | null {
  const seen = new Float32Array(BINS)
  let total = 0
  for (let pixel = 0; pixel * 3 < data.length; pixel++)
    if (counts(pixel)) {
      seen[binOf(data, pixel * 3)]!++
      total++
    }
  if (!total) return null
  const colours = blurred(seen)
  for (let bin = 0; bin < BINS; bin++) colours[bin]! /= total
  return colours
}

export const mixed = (old: Colours, now: Colours | null, share: number): Colours =>
  now ? old.map((part, bin) => (1 - share) * part + share * now[bin]!) : old

/** How much likelier a pixel's colour is in the one than in the other, as a logarithm. */
export function likelihoodOf(inside: Colours, outside: Colours): (data: Uint8Array, pixel: number) => number {
  const odds = inside.map((part, bin) => Math.log((part + UNSEEN) / (outside[bin]! + UNSEEN)))
  return (data, pixel) => odds[binOf(data, pixel * 3)]!
}

import { clamp01 } from '@/common/basics'
import type { BlendMode } from '../model/blendModes'
import { COLOUR_BLENDS, type Colour, luminance } from './colours'
import { CHANNEL_BLENDS } from './separable'

/** Red, green, blue and alpha from 0 to 1, the colour multiplied by alpha. */
export type Pixel = readonly [number, number, number, number]

function hashBits(n: number): number {
  let h = n ^ 0x9e3779b9
  h = Math.imul(h ^ (h >>> 16), 0x85ebca6b)
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35)
  return (h ^ (h >>> 16)) >>> 0
}

/** A number in [0, 1) that belongs to a whole number. */
export const hash01 = (n: number): number => hashBits(n) / 2 ** 32

/** Scatters dissolving pixels the same way in every frame. */
export const pixelSeed = (index: number): number => index + Math.floor(hash01(index) * 2147483647)

const straight = ([r, g, b, a]: Pixel): Colour => (a > 0 ? [r / a, g / a, b / a] : [0, 0, 0])

/** The colour where a source and its backdrop both cover everything. */
function blendColor(mode: BlendMode, source: Colour, backdrop: Colour): Colour {
  const whole = (COLOUR_BLENDS as Partial<Record<BlendMode, (s: Colour, b: Colour) => Colour>>)[mode]
  if (whole) return whole(source, backdrop)
  const channel = (CHANNEL_BLENDS as Partial<Record<BlendMode, (s: number, b: number) => number>>)[mode]
  if (!channel) return [clamp01(source[0]), clamp01(source[1]), clamp01(source[2])]
  return [
    clamp01(channel(source[0], backdrop[0])),
    clamp01(channel(source[1], backdrop[1])),
    clamp01(channel(source[2], backdrop[2])),
  ]
}

function composite(mode: BlendMode, source: Pixel, backdrop: Pixel): Pixel {
  const s = straight(source)
  const b = straight(backdrop)
  const [, , , as] = source
  const [, , , ab] = backdrop
  const c = blendColor(mode, s, b)
  const mix = (i: 0 | 1 | 2) => clamp01(as * (1 - ab) * s[i] + as * ab * c[i] + (1 - as) * ab * b[i])
  return [mix(0), mix(1), mix(2), clamp01(as + ab * (1 - as))]
}

const times = ([r, g, b, a]: Pixel, factor: number): Pixel => [r * factor, g * factor, b * factor, a * factor]

const lightOf = ([r, g, b]: Pixel) => clamp01(luminance([r, g, b]))

const dissolve = (source: Pixel, backdrop: Pixel, seed: number): Pixel =>
  hash01(seed) < source[3] ? composite('normal', [...straight(source), 1], backdrop) : backdrop

/** Modes that work on what covers rather than on colours. */
const PIXEL_BLENDS: Partial<Record<BlendMode, (source: Pixel, backdrop: Pixel, seed: number) => Pixel>> = {
  dissolve,
  dancingDissolve: dissolve,
  stencilAlpha: (s, b) => times(b, s[3]),
  silhouetteAlpha: (s, b) => times(b, 1 - s[3]),
  stencilLuma: (s, b) => times(b, lightOf(s)),
  silhouetteLuma: (s, b) => times(b, 1 - lightOf(s)),
  alphaAdd(s, b) {
    const alpha = clamp01(s[3] + b[3])
    return times([...straight(composite('normal', s, b)), 1], alpha)
  },
  luminescentPremul: (s, b) => [
    clamp01(s[0] + b[0]),
    clamp01(s[1] + b[1]),
    clamp01(s[2] + b[2]),
    clamp01(s[3] + b[3]),
  ],
}

export const blendPixel = (mode: BlendMode, source: Pixel, backdrop: Pixel, seed = 0): Pixel =>
  PIXEL_BLENDS[mode]?.(source, backdrop, seed) ?? composite(mode, source, backdrop)

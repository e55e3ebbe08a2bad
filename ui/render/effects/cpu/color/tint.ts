/*
 * Colours pixels by their own brightness or hue: with ramps, a tint, a glass filter, one colour
 * kept among greys, or a running rainbow. The ramps, sepia, tint and glass hand blendColours a
 * function that gives a target colour for each pixel, and it mixes that in by percent, returning
 * the image itself at 0 or less. applyLeaveColor and applyColorama map the pixels themselves.
 */
import { clamp01 } from '@/common/basics'
import { hexToRgb, hueDegrees } from '../../colours'
import { luma, mapColours } from '../../pixels'
import type { EffectOf, Pixels } from '../../types'

type Rgb = readonly [number, number, number]

/** Lays a colour that is worked out from each pixel over it, in percent. */
function blendColours(image: Pixels, percent: number, target: (r: number, g: number, b: number) => Rgb) {
  if (percent <= 0) return image
  const amount = percent / 100
  return mapColours(image, (r, g, b) => {
    const [tr, tg, tb] = target(r, g, b)
    return [r + (tr - r) * amount, g + (tg - g) * amount, b + (tb - b) * amount]
  })
}

/** The colours of a ramp with stops at equal distances from black to white, for every code of luma. */
function ramp(stops: readonly string[]): (r: number, g: number, b: number) => Rgb {
  const colours = stops.map(hexToRgb)
  const segments = colours.length - 1
  return (r, g, b) => {
    const position = (luma(r, g, b) / 255) * segments
    // White lands exactly on the last stop, so it is held to the last segment with f = 1. With
    // three stops, a luma of 191.25 gives position 1.5, halfway between the second and the third.
    const i = Math.min(Math.floor(position), segments - 1)
    const [from, to] = [colours[i]!, colours[i + 1]!]
    const f = position - i
    return [from[0] + (to[0] - from[0]) * f, from[1] + (to[1] - from[1]) * f, from[2] + (to[2] - from[2]) * f]
  }
}

export const applySepia: EffectOf<'sepia'> = (image, { intensity }) =>
  blendColours(image, intensity, (r, g, b) => [
    Math.min(255, 0.393 * r + 0.769 * g + 0.189 * b),
    Math.min(255, 0.349 * r + 0.686 * g + 0.168 * b),
    Math.min(255, 0.272 * r + 0.534 * g + 0.131 * b),
  ])

export const applyDuotone: EffectOf<'duotone'> = (image, { shadowColor, highlightColor, intensity }) =>
  blendColours(image, intensity, ramp([shadowColor, highlightColor]))

export const applyTintMap: EffectOf<'tintMap'> = (image, { mapBlack, mapWhite, amount }) =>
  blendColours(image, amount, ramp([mapBlack, mapWhite]))

export const applyTritone: EffectOf<'tritone'> = (image, { shadows, midtones, highlights, blend }) =>
  blendColours(image, blend, ramp([shadows, midtones, highlights]))

export const applyCCToner: EffectOf<'toner'> = (image, stops) =>
  blendColours(
    image,
    100,
    ramp([stops.darkest, stops.shadows, stops.midtones, stops.highlights, stops.brightest]),
  )

/** A colour that is as light as asked; towards black and white it gets paler, and keeps its hue. */
function asLight(r: number, g: number, b: number, light: number): Rgb {
  // Moving all channels by the same amount brings the luma to `light`, but can push a channel
  // below 0 or above 255.
  const more = light - luma(r, g, b)
  const least = Math.min(r, g, b) + more
  const most = Math.max(r, g, b) + more
  // The share of each channel's distance from `light` that still fits. With light at 100 and the
  // lowest channel at -50 it is 100 / 150, which puts that channel at exactly 0; the smaller share
  // suits both ends.
  const strength = Math.min(
    least < 0 ? light / (light - least) : 1,
    most > 255 ? (255 - light) / (most - light) : 1,
  )
  const code = (own: number) => light + (own + more - light) * strength
  return [code(r), code(g), code(b)]
}

/** Gives the whole picture one hue and keeps how light each pixel is. */
export const applyTintEffect: EffectOf<'tint'> = (image, { color, amount }) => {
  const tint = hexToRgb(color)
  return blendColours(image, amount, (r, g, b) => asLight(...tint, luma(r, g, b)))
}

/** Coloured glass before the lens: it takes away light of the other colours. */
export const applyPhotoFilter: EffectOf<'photoFilter'> = (image, { color, density, preserveLuminosity }) => {
  const glass = hexToRgb(color)
  return blendColours(image, density, (r, g, b) => {
    const filtered: Rgb = [(r * glass[0]) / 255, (g * glass[1]) / 255, (b * glass[2]) / 255]
    // Glass can only darken, so this step gives the pixel its former luma back and keeps the cast.
    return preserveLuminosity ? asLight(...filtered, luma(r, g, b)) : filtered
  })
}

export const applyLeaveColor: EffectOf<'leaveColor'> = (image, { targetColor, tolerance, edgeSoftness }) => {
  const kept = hueDegrees(...hexToRgb(targetColor))
  return mapColours(image, (r, g, b) => {
    const turn = Math.abs(hueDegrees(r, g, b) - kept)
    const distance = Math.min(turn, 360 - turn)
    // 0 within the tolerance, then rising to 1 across the soft edge: with tolerance 20 and
    // softness 10, a distance of 25 gives 0.5. The floor of 0.1 keeps a softness of 0 from
    // dividing by zero.
    const greyness = clamp01((distance - tolerance) / Math.max(edgeSoftness, 0.1))
    const grey = luma(r, g, b)
    const mixed = (code: number) => code + (grey - code) * greyness
    return [mixed(r), mixed(g), mixed(b)]
  })
}

export const applyColorama: EffectOf<'colorama'> = (image, { inputPhase, outputCycle, saturation }) => {
  const u = saturation / 100
  // Centres the colours on mid-grey: full saturation needs no lift, and at 0 all channels come out
  // at 0.5.
  const lift = 0.5 - u / 2
  return mapColours(image, (r, g, b) => {
    const turns = (luma(r, g, b) / 255 + inputPhase / 360) * (outputCycle || 1)
    // Subtracting the floor also brings negative turns into 0 to 1: -0.25 becomes 0.75, so x is
    // 4.5 and falls in the fifth sector.
    const x = (turns - Math.floor(turns)) * 6
    const f = u * (1 - Math.abs((x % 2) - 1))
    const sectors: Rgb[] = [
      [u, f, 0],
      [f, u, 0],
      [0, u, f],
      [0, f, u],
      [f, 0, u],
      [u, 0, f],
    ]
    const [cr, cg, cb] = sectors[Math.floor(x) % 6]!
    return [(cr + lift) * 255, (cg + lift) * 255, (cb + lift) * 255]
  })
}

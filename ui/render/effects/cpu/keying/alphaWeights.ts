import { clamp01 } from '@/common/basics'
import { copyPixels } from '../../pixels'
import { alphaPlane, boxMean, type Plane } from '../../planes'
import type { Pixels } from '../../types'

/** Keeps of each pixel as much as the rule for its colour says, from 0 to 1. */
export function keepByColour(image: Pixels, weightOf: (r: number, g: number, b: number) => number): Pixels {
  const out = copyPixels(image)
  const { data } = out
  for (let i = 0; i < data.length; i += 4)
    data[i + 3] = Math.round(data[i + 3]! * clamp01(weightOf(data[i]!, data[i + 1]!, data[i + 2]!)))
  return out
}

/** A new picture with these codes as its alpha. */
export function withAlpha(image: Pixels, alpha: Plane | ((pixel: number) => number)): Pixels {
  const out = copyPixels(image)
  const { data } = out
  for (let p = 0, i = 3; i < data.length; p++, i += 4)
    data[i] = typeof alpha === 'function' ? alpha(p) : alpha[p]!
  return out
}

/** Softens the edge of what is left. */
export function featherAlpha(image: Pixels, feather: number): Pixels {
  if (feather <= 0) return image
  return withAlpha(image, boxMean(alphaPlane(image), image.width, Math.ceil(feather)))
}

/** Rises from 0 at an edge to 1 at the end of its softness; a hard edge without any. */
export const softStep = (distance: number, edge: number, softness: number) =>
  distance < edge ? 0 : distance < edge + softness ? (distance - edge) / softness : 1

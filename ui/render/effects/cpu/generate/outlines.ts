import { clamp01 } from '@/common/basics'
import { hexToRgb } from '../../colours'
import { distanceTo } from '../../distances'
import type { Plane } from '../../planes'
import type { EffectIn, EffectOf, Pixels } from '../../types'

/** Colours all that is not clear. */
export const applyFillEffect: EffectOf<'fill'> = (image, { color, opacity }) => {
  const { data } = image
  const fill = hexToRgb(color)
  for (let i = 0; i < data.length; i += 4)
    for (let c = 0; c < 3; c++) data[i + c]! += ((fill[c]! - data[i + c]!) * opacity) / 100
  return image
}

/** How much of the line's width lies on the picture. */
const SHARE_INSIDE: Record<string, number> = { inside: 1, center: 0.5, outside: 0 }

/** A shadow, a glow or the haze that a key leaves is thinner than what it lies around. */
const DENSE = 0.9

/** Pixels from a thin spot to what lies around it: a key leaves such spots inside of people. */
const SPOT = 3

/** How much of each pixel belongs to what stands in a picture. */
function coverOf({ width, height, data }: Pixels): Plane {
  const alphaOf = (p: number) => data[p * 4 + 3]!
  const cover = new Float32Array(width * height)
  let densest = 1
  for (let p = 0; p < cover.length; p++) densest = Math.max(densest, alphaOf(p))
  const dense = densest * DENSE
  const isDenseAlong = (p: number, step: number, room = SPOT) => {
    for (let k = 1; k <= SPOT && k <= room; k++) if (alphaOf(p + k * step) >= dense) return true
    return false
  }
  for (let y = 0, p = 0; y < height; y++)
    for (let x = 0; x < width; x++, p++) {
      const alpha = alphaOf(p)
      if (alpha === 0) continue
      if (alpha >= dense) {
        cover[p] = 1
        continue
      }
      const isSpot =
        isDenseAlong(p, -1, x) &&
        isDenseAlong(p, 1, width - 1 - x) &&
        isDenseAlong(p, -width) &&
        isDenseAlong(p, width)
      if (isSpot) {
        cover[p] = alpha / densest
        continue
      }
      // An edge is smooth within one pixel, from what lies outside it.
      const sides = [
        alphaOf(x > 0 ? p - 1 : p),
        alphaOf(x < width - 1 ? p + 1 : p),
        alphaOf(y > 0 ? p - width : p),
        alphaOf(y < height - 1 ? p + width : p),
      ]
      const outside = Math.min(...sides)
      if (Math.max(...sides) >= dense) cover[p] = Math.max(0, (alpha - outside) / (densest - outside))
    }
  return cover
}

/** A line around what stands in the picture, over its shadow. Where the picture ends, it has an edge as well. */
export const applyStrokeEffect: EffectIn<'stroke', 'isCutOff'> = (
  image,
  { color, width: line, position },
  { isCutOff },
) => {
  const { width, height, data } = image
  const stroke = hexToRgb(color)
  const inner = line * (SHARE_INSIDE[position] ?? 0.5)
  const outer = line - inner
  const cover = coverOf(image)
  const toClear = inner > 0 && distanceTo(width, height, (p) => 1 - cover[p]!)
  const toShape = outer > 0 && distanceTo(width, height, (p) => cover[p]!)
  for (let y = 0, p = 0; y < height; y++)
    for (let x = 0; x < width; x++, p++) {
      const i = p * 4
      const own = cover[p]!
      if (toClear && own > 0) {
        const edge = isCutOff ? Number.POSITIVE_INFINITY : Math.min(x + 1, y + 1, width - x, height - y)
        const depth = Math.min(toClear[p]!, edge)
        const over = clamp01(inner + 1 - depth)
        for (let c = i; c < i + 3; c++) data[c]! += (stroke[c - i]! - data[c]!) * over
      }
      if (toShape && own < 1) {
        const near = clamp01(outer + 1 - toShape[p]!)
        if (near === 0) continue
        const alpha = (data[i + 3]! / 255) * (own > 0 ? 1 : 1 - near)
        const behind = near * (1 - own)
        for (let c = i; c < i + 3; c++)
          data[c] = (data[c]! * alpha + stroke[c - i]! * behind) / (alpha + behind)
        data[i + 3] = (alpha + behind) * 255
      }
    }
  return image
}

import { clamp01 } from '@/common/basics'
import { hexToRgb } from '../../colours'
import { distanceTo } from '../../distances'
import type { EffectIn, EffectOf } from '../../types'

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

/** A line around what is not clear. Where the picture ends, it has an edge as well. */
export const applyStrokeEffect: EffectIn<'stroke', 'isCutOff'> = (
  image,
  { color, width: line, position },
  { isCutOff },
) => {
  const { width, height, data } = image
  const stroke = hexToRgb(color)
  const inner = line * (SHARE_INSIDE[position] ?? 0.5)
  const outer = line - inner
  const toClear = inner > 0 && distanceTo(width, height, (p) => 1 - data[p * 4 + 3]! / 255)
  const toShape = outer > 0 && distanceTo(width, height, (p) => data[p * 4 + 3]! / 255)
  for (let y = 0, p = 0; y < height; y++)
    for (let x = 0; x < width; x++, p++) {
      const i = p * 4
      const alpha = data[i + 3]! / 255
      if (toClear && alpha > 0) {
        const edge = isCutOff ? Number.POSITIVE_INFINITY : Math.min(x + 1, y + 1, width - x, height - y)
        const depth = Math.min(toClear[p]!, edge)
        const over = clamp01(inner + 1 - depth)
        for (let c = i; c < i + 3; c++) data[c]! += (stroke[c - i]! - data[c]!) * over
      }
      if (toShape && alpha < 1) {
        const behind = clamp01(outer + 1 - toShape[p]!) * (1 - alpha)
        if (behind === 0) continue
        for (let c = i; c < i + 3; c++)
          data[c] = (data[c]! * alpha + stroke[c - i]! * behind) / (alpha + behind)
        data[i + 3] = (alpha + behind) * 255
      }
    }
  return image
}

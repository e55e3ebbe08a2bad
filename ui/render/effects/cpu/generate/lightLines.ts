/*
 * Draws rings and beams of light over a picture. Both effects hand `cover` a rule that fills in a
 * pixel's colour and returns how strongly it covers, from 0 to 1. The rings are first drawn along
 * a single ray, which the rule then reads by distance; the beam is worked out anew for each pixel.
 */
import { clamp01 } from '@/common/basics'
import { eachBirth } from '../../births'
import { hexToRgb } from '../../colours'
import { seenAt } from '../../ownPicture'
import { smoothstep } from '../../pixels'
import type { EffectIn, EffectOf } from '../../types'
import { cover } from './patterns'

/** Rings that start in the middle, widen and fade. */
export const applyRadioWaves: EffectIn<'radioWaves'> = (
  image,
  { frequency, expansion, lifespan, color, strokeWidth },
  frame,
) => {
  const { time, scale } = frame
  const middle = seenAt(image, frame)
  // All rings have one middle, so what they look like along one ray is enough.
  const ray = new Float32Array(Math.ceil(Math.hypot(image.width, image.height)) * 2 + 2)
  const soft = strokeWidth / 2 + scale
  // Thinner than a pixel, a line is paler.
  const reach = Math.max(soft, 1)
  eachBirth(frequency, lifespan, time, (_, born) => {
    const radius = expansion.sum(born, time)
    // Half-way through its life a ring keeps a quarter of its strength. A `soft` of 0.3 is drawn 1
    // wide at 0.3 of the strength.
    const fade = (Math.max(0, 1 - (time - born) / lifespan) ** 2 * soft) / reach
    for (let k = Math.max(0, Math.ceil((radius - reach) * 2)); k <= (radius + reach) * 2; k++)
      if (k < ray.length)
        ray[k] = Math.max(ray[k]!, fade * (1 - smoothstep(0, reach, Math.abs(k / 2 - radius))))
  })
  const light = hexToRgb(color)
  return cover(image, (x, y, colour) => {
    for (let c = 0; c < 3; c++) colour[c] = light[c]!
    // The ray has two entries for each pixel of distance; in between, the value is interpolated.
    const away = Math.hypot(x - middle.x, y - middle.y) * 2
    const k = Math.floor(away)
    return ray[k]! + (ray[k + 1]! - ray[k]!) * (away - k)
  })
}

export const applyBeam: EffectOf<'beam'> = (image, params) => {
  const { width, height } = image
  const startX = (params.startX / 100) * width
  const startY = (params.startY / 100) * height
  const wayX = (params.endX / 100) * width - startX
  const wayY = (params.endY / 100) * height - startY
  // When both ends coincide, the 1 avoids a division by zero and the beam becomes a round spot.
  const square = wayX * wayX + wayY * wayY || 1
  const inside = hexToRgb(params.insideColor)
  const outside = hexToRgb(params.outsideColor)
  const soft = params.softness / 100
  return cover(image, (x, y, colour) => {
    const share = clamp01(((x - startX) * wayX + (y - startY) * wayY) / square)
    const half = (params.startThickness + (params.endThickness - params.startThickness) * share) / 2
    const away = Math.hypot(x - startX - wayX * share, y - startY - wayY * share)
    // The glow lies around the beam itself, as wide as it is soft.
    const glow = half * (1 + 2 * soft)
    if (away >= glow + 0.5) return 0
    // With `half` 10 and softness 50, the colour changes between 4.5 and 10.5 from the axis, while
    // the cover fades from 4.5 to 20.5.
    const edge = smoothstep(half * (1 - soft) - 0.5, half + 0.5, away)
    for (let c = 0; c < 3; c++) colour[c] = inside[c]! + (outside[c]! - inside[c]!) * edge
    return 1 - smoothstep(half * (1 - soft) - 0.5, glow + 0.5, away)
  })
}

import { alphaPlane, boxMean, lumaPlane, type Plane } from '../../planes'
import type { EffectIn } from '../../types'
import { warp } from './warp'

/** Red moves sideways, green up and down, middle values not at all. The clip itself is the map when none is chosen. */
export const applyDisplacementMap: EffectIn<'displacementMap'> = (
  image,
  { hAmount, vAmount, mapLayer, wrap },
  frame,
) => {
  const map = mapLayer ? frame.getLayerFrame?.(mapLayer) : image
  if (!map || (hAmount === 0 && vAmount === 0)) return image
  const { width, height } = image
  const wraps = wrap === 'wrap'
  return warp(image, (spot) => {
    const i = (spot.y * width + spot.x) * 4
    // Clear places of the map are black without meaning it.
    const strength = map.data[i + 3]! / 255 / 128
    spot.x += (map.data[i]! - 128) * strength * hAmount
    spot.y += (map.data[i + 1]! - 128) * strength * vAmount
    if (!wraps) return
    spot.x -= Math.floor(spot.x / width) * width
    spot.y -= Math.floor(spot.y / height) * height
  })
}

/** How much of the relief an outline makes: it is far steeper than what a picture shows, and letters would tear. */
const OUTLINE = 0.1

/** Looks through glass whose relief is the picture's own brightness. */
export const applyCCGlass: EffectIn<'cc-glass'> = (
  image,
  { bumpHeight, softness, displacement },
  { scale },
) => {
  const { width, height } = image
  const [relief, cover] = [lumaPlane(image), alphaPlane(image)].map((plane) =>
    boxMean(plane, width, Math.round(softness)),
  ) as [Plane, Plane]
  for (let p = 0; p < relief.length; p++)
    if (cover[p]! < 255) relief[p]! *= OUTLINE + ((1 - OUTLINE) * 255) / Math.max(cover[p]!, 1)
  const slope = (from: number, to: number) =>
    cover[from]! < 1 || cover[to]! < 1 ? 0 : relief[to]! - relief[from]!
  // On a smaller copy slopes are steeper and distances shorter.
  const strength = ((bumpHeight * displacement) / 25 / 255) * scale * scale
  if (strength === 0) return image
  return warp(image, (spot) => {
    const { x, y } = spot
    const p = y * width + x
    spot.x -= slope(x > 0 ? p - 1 : p, x < width - 1 ? p + 1 : p) * strength
    spot.y -= slope(y > 0 ? p - width : p, y < height - 1 ? p + width : p) * strength
  })
}

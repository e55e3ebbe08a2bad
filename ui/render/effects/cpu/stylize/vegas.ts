/*
 * Finds the long outlines of a picture and lets dashes of light run along them. Each outline pixel
 * gets its distance from the outline's beginning, which then picks the lit stretches of a pattern
 * that shifts with time. The light is mixed into the image's own data, so the outlines have to be
 * found first.
 */
import { clamp01 } from '@/common/basics'
import { hexToRgb } from '../../colours'
import { boxMean, lumaPlane } from '../../planes'
import type { EffectIn, Pixels } from '../../types'

/** Codes between both sides of an outline; hair and cloth have softer ones. */
const CONTRAST = 35
/** Pixels of the film that an outline is long at least. */
const SHORTEST = 90

/** Where outlines run: for each pixel on one how far it is from its beginning, for all others -1. */
function outlinesOf(image: Pixels, scale: number): Int32Array {
  const { width, height } = image
  const radius = Math.max(1, Math.round(4 * scale))
  const tones = boxMean(boxMean(lumaPlane(image), width, radius, true), width, radius, true)
  const steep = new Float32Array(tones.length)
  const isEdge = new Uint8Array(tones.length)
  // The border stays free of edges, so the steps in `around` can neither leave the array nor wrap
  // into another row.
  for (let y = 1; y < height - 1; y++)
    for (let p = y * width + 1; p < (y + 1) * width - 1; p++)
      steep[p] = Math.hypot(tones[p + 1]! - tones[p - 1]!, tones[p + width]! - tones[p - width]!)
  // A step of CONTRAST blurred over 2 * radius + 1 pixels rises by that fraction per pixel, and
  // `steep` spans two. At scale 1 the radius is 4, which gives 70 / 9, about 7.8.
  const least = (2 * CONTRAST) / (2 * radius + 1)
  for (let y = 1; y < height - 1; y++)
    for (let p = y * width + 1; p < (y + 1) * width - 1; p++) {
      if (steep[p]! < least) continue
      const right = tones[p + 1]! - tones[p - 1]!
      const down = tones[p + width]! - tones[p - width]!
      // Only the steepest place across an outline belongs to it.
      const across =
        Math.abs(right) > 2.4 * Math.abs(down)
          ? 1
          : Math.abs(down) > 2.4 * Math.abs(right)
            ? width
            : right * down > 0
              ? width + 1
              : width - 1
      // Of two equally steep neighbours only the later one stays, which keeps outlines thin.
      if (steep[p]! >= steep[p - across]! && steep[p]! > steep[p + across]!) isEdge[p] = 1
    }

  const places = new Int32Array(tones.length).fill(-1)
  const around = [1, -1, width, -width, width + 1, width - 1, 1 - width, -width - 1]
  for (let start = 0; start < isEdge.length; start++) {
    if (!isEdge[start] || places[start]! >= 0) continue
    const line = [start]
    places[start] = 0
    // `line` grows while it is walked, so a place is the fewest steps from the start, and a closed
    // outline is numbered both ways round.
    for (let k = 0; k < line.length; k++)
      for (const step of around) {
        const next = line[k]! + step
        if (!isEdge[next] || places[next]! >= 0) continue
        places[next] = places[line[k]!]! + 1
        line.push(next)
      }
    if (line.length >= SHORTEST * scale) continue
    for (const p of line) {
      isEdge[p] = 0
      places[p] = -1
    }
  }
  return places
}

/** Dashes of light that run along the outlines. */
export const applyVegas: EffectIn<'vegas'> = (
  image,
  { segments, width: line, color, speed, length },
  { time, scale },
) => {
  const { width, height, data } = image
  const light = hexToRgb(color)
  const places = outlinesOf(image, scale)
  const dashes = segments / 1000 / scale
  const run = speed.sum(0, time)
  const cover = new Float32Array(places.length)
  const reach = Math.ceil(line / 2 + 0.5)
  for (let p = 0; p < places.length; p++) {
    if (places[p]! < 0) continue
    const place = places[p]! * dashes - run
    // `floor` keeps the fraction positive when `run` exceeds the place. With 10 segments at scale
    // 1 a dash begins every 100 pixels, and a length of 0.5 lights 50 of them.
    if (place - Math.floor(place) >= length) continue
    const x = p % width
    const y = Math.floor(p / width)
    for (let down = Math.max(-reach, -y); down <= Math.min(reach, height - 1 - y); down++)
      for (let right = Math.max(-reach, -x); right <= Math.min(reach, width - 1 - x); right++) {
        const at = p + down * width + right
        // The larger cover wins, so overlapping dots don't add up.
        cover[at] = Math.max(cover[at]!, clamp01(line / 2 + 0.5 - Math.hypot(right, down)))
      }
  }
  for (let p = 0, i = 0; p < cover.length; p++, i += 4)
    if (cover[p]) for (let c = 0; c < 3; c++) data[i + c]! += (light[c]! - data[i + c]!) * cover[p]!
  return image
}

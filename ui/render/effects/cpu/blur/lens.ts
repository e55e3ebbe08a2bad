/*
 * Blurs a picture by a radius that may differ from pixel to pixel. The effects turn their
 * parameters into a largest radius, a function for the radius at a pixel index and, where needed,
 * an aperture shape and a weight for bright places. blurThroughAperture then does the blurring.
 * With a largest radius of 0 they hand back the image they were given, not a copy.
 */
import { clamp } from '@/common/basics'
import { luma, smoothstep } from '../../pixels'
import type { EffectIn, EffectOf } from '../../types'
import { type Aperture, blurThroughAperture } from './aperture'

/** Bright places blur, black ones stay sharp. */
export const applyCompoundBlur: EffectOf<'compound-blur'> = (image, { maxBlur }) => {
  const largest = Math.max(0, maxBlur)
  if (largest === 0) return image
  const { data } = image
  return blurThroughAperture(image, {
    largest,
    radiusAt(pixel) {
      const i = pixel * 4
      // With maxBlur 10, a luma of 128 gives round(5.02) = 5.
      return Math.round((luma(data[i]!, data[i + 1]!, data[i + 2]!) / 255) * largest)
    },
  })
}

/** Keeps a band sharp and blurs what lies further from it, like a photo of a small model. */
export const applyTiltShift: EffectOf<'tilt-shift'> = (
  image,
  { blurAmount, centerY, angle, bandWidth, feather, highlight },
) => {
  const { width, height } = image
  const largest = Math.max(0, blurAmount)
  if (largest === 0) return image
  const cos = Math.cos((angle * Math.PI) / 180)
  const sin = Math.sin((angle * Math.PI) / 180)
  const middle = (centerY / 100) * height
  // Half the band lies on either side of the middle line: 20 percent of a height of 1000 keeps 100
  // pixels sharp each way.
  const sharp = ((bandWidth / 100) * height) / 2
  // At least one pixel, so that smoothstep has a range to rise over when feather is 0.
  const soft = Math.max(((feather / 100) * height) / 2, 1)
  return blurThroughAperture(image, {
    largest,
    radiusAt(pixel) {
      const x = pixel % width
      const y = (pixel - x) / width
      // Distance from a line through (width / 2, middle); at angle 0 this is just |y - middle|.
      const distance = Math.abs((y - middle) * cos - (x - width / 2) * sin)
      return largest * smoothstep(sharp, sharp + soft, distance)
    },
    weightOf: (mean) => 1 + (mean / 255) * (highlight / 100) * 3,
  })
}

/** A regular polygon whose sides bulge towards the circle around it. */
function irisOf(radius: number, blades: number, roundness: number): Aperture {
  const sector = (2 * Math.PI) / blades
  // A row starts with left 1 and right -1, which marks it as empty. The first column that fits
  // then sets left, and later ones move right alone, so dx has to run upwards.
  const left = new Int16Array(2 * radius + 1).fill(1)
  const right = new Int16Array(2 * radius + 1).fill(-1)
  for (let dy = -radius; dy <= radius; dy++)
    for (let dx = -radius; dx <= radius; dx++) {
      const angle = Math.atan2(dy, dx)
      // Floor folds negative angles in as well: with six blades, -90 degrees becomes -90 + 2 * 60
      // = 30.
      const inSector = angle - Math.floor(angle / sector) * sector
      // How far the straight side is in this direction: the full radius at a corner, and 8.66 of
      // 10 halfway between two corners of a hexagon.
      const side = (radius * Math.cos(sector / 2)) / Math.cos(inSector - sector / 2)
      // Roundness 1 moves the limit out to the circle; the tiny addition keeps corner pixels that
      // rounding would drop.
      if (Math.hypot(dx, dy) > side + (radius - side) * roundness + 1e-9) continue
      const row = dy + radius
      if (left[row]! > right[row]!) left[row] = dx
      right[row] = dx
    }
  return { reach: radius, left, right }
}

export const applyCameraLensBlur: EffectIn<'camera-lens-blur'> = (
  image,
  { radius, bladeCount, irisRoundness, gain, threshold, blurMap },
  frame,
) => {
  const largest = Math.round(Math.max(0, radius))
  if (largest === 0) return image
  // The map is read at the image's own pixel index, so both need the same size. Without a map the
  // radius is the same everywhere.
  const map = blurMap ? frame.getLayerFrame?.(blurMap)?.data : undefined
  return blurThroughAperture(image, {
    largest,
    radiusAt: map
      ? (pixel) => (largest * (map[pixel * 4]! + map[pixel * 4 + 1]! + map[pixel * 4 + 2]!)) / 765
      : () => largest,
    aperture: irisOf(largest, clamp(Math.round(bladeCount), 5, 8), irisRoundness / 100),
    weightOf: (mean) => (mean > threshold ? 1 + (mean / 255) * (gain / 100) * 5 : 1),
  })
}

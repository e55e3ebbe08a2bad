/*
 * Moves or softens the edge of a cut-out by changing its alpha alone. Each effect reads the old
 * alpha, derives a plane from it (a blur, or distances to clear pixels) where it needs one, and
 * has `withAlpha` write the result into a copy. Neighbours are therefore read from the untouched
 * picture, never from results already written.
 */
import { clamp01 } from '@/common/basics'
import { alphaPlane, boxMean, type Plane } from '../../planes'
import type { EffectIn, EffectOf, Pixels } from '../../types'
import { withAlpha } from './alphaWeights'

/** Shrinks what is left by whole pixels, or lets it grow. */
export const applySimpleChoker: EffectOf<'simpleChoker'> = (image, { chokeAmount }) => {
  const reach = Math.abs(Math.round(chokeAmount))
  if (reach === 0) return image
  const { width, height } = image
  const alpha = alphaPlane(image)
  const shrinks = chokeAmount > 0
  const furthest = shrinks ? 0 : 255
  // Half the width of a disc at each row's distance from its middle: a reach of 2 gives 2, 1 and
  // 0.
  const halves = Array.from({ length: reach + 1 }, (_, dy) => Math.floor(Math.sqrt(reach * reach - dy * dy)))
  return withAlpha(image, (pixel) => {
    const x = pixel % width
    const y = (pixel - x) / width
    let found = alpha[pixel]!
    for (let dy = -reach; dy <= reach; dy++) {
      // Rows beyond the picture repeat its border row, so the frame itself does not count as clear
      // and wears nothing away.
      const row = Math.min(Math.max(y + dy, 0), height - 1) * width
      const half = halves[Math.abs(dy)]!
      const end = row + Math.min(x + half, width - 1)
      for (let p = row + Math.max(x - half, 0); p <= end; p++) {
        const value = alpha[p]!
        if (shrinks ? value < found : value > found) found = value
      }
      // Nothing can go beyond 0 or 255, so the remaining rows are skipped.
      if (found === furthest) break
    }
    return found
  })
}

const blurred = (plane: Plane, { width }: Pixels, radius: number) =>
  boxMean(plane, width, Math.max(0, Math.round(radius)), true)

export const applyMatteChoker: EffectIn<'matteChoker', 'scale'> = (
  image,
  { geometricSoftness, choke, grayLevelSoftness },
  { scale },
) => {
  // As far as the edge shall go, its matte has to be soft.
  const radius = Math.max(geometricSoftness, (Math.abs(choke) / 10) * scale)
  const soft = blurred(alphaPlane(image), image, radius)
  // A positive choke raises the level that counts as the edge, which shrinks the matte; a negative
  // one lets it grow. With a choke of 20 and a softness of 10, the ramp runs from 0.54 to 0.64,
  // and a blurred alpha of 150 becomes about 123.
  const middle = 0.5 + (0.45 * choke) / 100
  // The lower limit keeps the ramp from having no width, which would divide by zero.
  const edge = Math.max(grayLevelSoftness / 200, 0.001)
  const [from, to] = [Math.max(middle - edge, 0), Math.min(middle + edge, 1)]
  return withAlpha(image, (pixel) => 255 * clamp01((soft[pixel]! / 255 - from) / (to - from)))
}

export const applyRefineEdge: EffectOf<'refineEdge'> = (image, { smooth, feather, contrast, shiftEdge }) => {
  const soft = blurred(blurred(alphaPlane(image), image, smooth), image, feather)
  // Contrast turns about 128, after the shift: an alpha of 138 with a contrast of 50 becomes 148,
  // and with a shift of 10 as well 199.
  return withAlpha(image, (pixel) => 128 + (soft[pixel]! + shiftEdge * 2.55 - 128) * (1 + contrast / 50))
}

/**
 * Approximate distance in pixels to the nearest fully clear pixel, in two sweeps. Straight steps
 * cost 1 and diagonal ones the root of 2. Without a clear pixel all distances stay infinite.
 */
function distanceToClear({ width, height, data }: Pixels): Plane {
  const distance = new Float32Array(width * height)
  for (let p = 0; p < distance.length; p++) distance[p] = data[p * 4 + 3] === 0 ? 0 : Number.POSITIVE_INFINITY
  // Down with what lies above and to the left (-1), then up with the rest (1).
  const visit = (x: number, y: number, side: number) => {
    const p = y * width + x
    let nearest = distance[p]!
    if (x + side >= 0 && x + side < width) nearest = Math.min(nearest, distance[p + side]! + 1)
    if (y + side >= 0 && y + side < height) {
      const row = (y + side) * width
      nearest = Math.min(nearest, distance[row + x]! + 1)
      if (x > 0) nearest = Math.min(nearest, distance[row + x - 1]! + Math.SQRT2)
      if (x < width - 1) nearest = Math.min(nearest, distance[row + x + 1]! + Math.SQRT2)
    }
    distance[p] = nearest
  }
  // Each sweep has to run in this order, since `visit` builds on neighbours that the same sweep
  // has already settled.
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) visit(x, y, -1)
  for (let y = height - 1; y >= 0; y--) for (let x = width - 1; x >= 0; x--) visit(x, y, 1)
  return distance
}

/** Wears away the edge of a cut-out, softly. */
export const applyInnerKey: EffectOf<'innerKey'> = (image, { shrinkAmount, softness }) => {
  if (shrinkAmount <= 0) return image
  const distance = distanceToClear(image)
  // For a shrink of 2 and a softness of 50 this is 1: alpha is gone up to a distance of 1 and
  // whole again from 2. The minimum avoids dividing by zero.
  const soft = Math.max(0.5, (softness / 100) * shrinkAmount)
  return withAlpha(
    image,
    (pixel) => image.data[pixel * 4 + 3]! * clamp01((distance[pixel]! - shrinkAmount + soft) / soft),
  )
}

/*
 * Blurs by replacing a pixel with the mean of samples along a straight line through or from it.
 * The effects work out where the line starts, its step and its number of samples, and meanAlong
 * writes the result. The directional and vector blurs share one angle and go through smear, while
 * the radial and zoom blurs take the direction from a centre. Samples come from the input and
 * results go to a separate picture, so smeared pixels are not smeared again.
 */
import { clamp } from '@/common/basics'
import type { ParamsOf } from '@/common/effects'
import { copyPixels, luma, newPixels } from '../../pixels'
import { meanAlong } from '../../sampling'
import type { EffectFrame, EffectIn, EffectOf, Pixels } from '../../types'

/** Smears every pixel by `reach` pixels to both sides along an angle. */
function smear(image: Pixels, angle: number, reachAt: (i: number) => number): Pixels {
  const { width, height } = image
  const out = copyPixels(image)
  const cos = Math.cos((angle * Math.PI) / 180)
  const sin = Math.sin((angle * Math.PI) / 180)
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const reach = reachAt(i)
      // A reach of 3 takes 7 samples one pixel apart, with the pixel itself in the middle. Where
      // the reach is 0 the copied pixel stays.
      if (reach > 0) meanAlong(out.data, i, image, x - cos * reach, y - sin * reach, cos, sin, 2 * reach + 1)
    }
  return out
}

export const applyDirectionalBlur: EffectOf<'directional-blur'> = (image, { angle, distance }) => {
  const reach = Math.round(Math.max(0, distance))
  return reach === 0 ? image : smear(image, angle, () => reach)
}

/** Bright pixels smear further than dark ones; empty ones, around a title, as far as what is there does on average. */
export const applyVectorBlur: EffectIn<'vector-blur'> = (image, { amount, angle }, { scale }) => {
  const { data } = image
  // The division by 255 belongs to the light: at amount 100 and scale 1, white reaches 50 pixels.
  const longest = (clamp(amount, 0, 100) * 0.5 * scale) / 255
  const lightAt = (i: number) => luma(data[i]!, data[i + 1]!, data[i + 2]!)
  let [light, filled] = [0, 0]
  for (let i = 0; i < data.length; i += 4) {
    light += lightAt(i)
    filled += data[i + 3]!
  }
  // Mean light per unit of alpha; a wholly clear picture gives 0 instead of dividing by zero.
  const usual = filled && light / filled
  // The missing alpha is filled up with usual light. If that is 100 / 255, a clear pixel counts as
  // light 100 and reaches 20 pixels at full amount and scale 1.
  return smear(image, angle, (i) => Math.round((lightAt(i) + usual * (255 - data[i + 3]!)) * longest))
}

type CentredBlur = ParamsOf<'radial-blur'>

/** Smears along the rays from a centre, as far everywhere. */
export function applyRadialBlur(
  image: Pixels,
  { amount, centerX, centerY }: CentredBlur,
  { scale }: EffectFrame,
): Pixels {
  const strength = clamp(amount, 0, 100)
  if (strength === 0) return image
  const { width, height } = image
  const out = copyPixels(image)
  const cx = (centerX / 100) * width
  const cy = (centerY / 100) * height
  // Strength 50 gives a reach of 10 steps of one pixel at scale 1, so 21 samples; weak blurs still
  // get 5.
  const reach = Math.max(Math.round(strength / 5), 2)
  const step = strength * 0.02 * scale
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const length = Math.hypot(x - cx, y - cy)
      // This close to the centre a ray has no usable direction, and at length 0 the division would
      // fail.
      if (length < 1) continue
      const dx = ((x - cx) / length) * step
      const dy = ((y - cy) / length) * step
      meanAlong(out.data, i, image, x - dx * reach, y - dy * reach, dx, dy, 2 * reach + 1)
    }
  return out
}

/** Smears away from a centre, further at the edges. */
export function applyZoomBlur(image: Pixels, { amount, centerX, centerY }: CentredBlur): Pixels {
  const strength = clamp(amount, 0, 100)
  if (strength === 0) return image
  const { width, height } = image
  const out = newPixels(width, height)
  const cx = (centerX / 100) * width
  const cy = (centerY / 100) * height
  const count = Math.max(Math.round(strength / 5), 2)
  // The step is a share of the way to the centre. At strength 100 there are 20 samples 0.025
  // apart, the last at 0.475 of that distance further out.
  const step = (strength * 0.005) / count
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4)
      meanAlong(out.data, i, image, x, y, (x - cx) * step, (y - cy) * step, count)
  return out
}

/*
 * Swells a picture from points on an ellipse around its middle. The ellipse is measured once, then
 * each pixel adds up the pull of all points, fading with distance, and reads from the place this
 * leads to.
 */
import { clamp } from '@/common/basics'
import { type Placed, reachFrom, standOf } from '../../ownPicture'
import type { EffectIn } from '../../types'
import { warp } from './warp'

/** Points on an ellipse pull the picture outwards, each its surroundings; of a title or shape where it stands. */
export const applyReshape: EffectIn<'reshape', keyof Placed> = (
  image,
  { progress, elasticity, correspondencePoints },
  frame,
) => {
  if (progress <= 0) return image
  const stand = standOf(image, frame)
  const middle = stand ?? { x: image.width / 2, y: image.height / 2 }
  const { width, height } = stand
    ? { width: 2 * reachFrom(image, stand, 'x'), height: 2 * reachFrom(image, stand, 'y') }
    : image
  const share = progress / 100
  const count = clamp(Math.round(correspondencePoints), 1, 20)
  const size = Math.hypot(width, height)
  // The sine is 0 again at full progress, so elasticity changes only the way there: at 100 and
  // half progress the swing is about 0.63.
  const swing = 1 + (elasticity / 100) * Math.sin(3 * Math.PI * share) * Math.exp(-2 * share)
  // Many points lie close together and must not pull harder for it.
  const strength = (-0.12 * size * share * swing) / Math.max(1, count / 4)
  // At a quarter of the diagonal from a point its pull has dropped to about 0.61.
  const spread = 2 * (0.25 * size) ** 2
  const cos = Float64Array.from({ length: count }, (_, k) => Math.cos((2 * Math.PI * k) / count))
  const sin = Float64Array.from({ length: count }, (_, k) => Math.sin((2 * Math.PI * k) / count))
  return warp(
    image,
    (spot) => {
      let pullX = 0
      let pullY = 0
      for (let k = 0; k < count; k++) {
        const dx = spot.x - middle.x - 0.3 * width * cos[k]!
        const dy = spot.y - middle.y - 0.3 * height * sin[k]!
        const distance = Math.sqrt(dx * dx + dy * dy) + 1
        const pull = Math.exp(-(distance * distance) / spread)
        pullX += cos[k]! * pull
        pullY += sin[k]! * pull
      }
      // Strength is negative for a positive swing: reading from further in moves the picture
      // outwards.
      spot.x += pullX * strength
      spot.y += pullY * strength
    },
    true,
  )
}

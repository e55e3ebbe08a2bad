import type { EffectIn } from '../../types'
import { blurThroughAperture } from '../blur/aperture'

/** What the darkest and the brightest place of a depth map are apart. */
const DEPTH_RANGE = 5000
/** Pixels of blur for each step away from the focus, with the aperture wide open. */
const BLUR_PER_STEP = 0.02

/** Blurs what lies before or behind the focus. */
export const applyDOF3D: EffectIn<'dof-3d', 'getDepthMap' | 'scale'> = (
  image,
  { focalDistance, aperture, maxBlur, layerDepth },
  frame,
) => {
  const perStep = (aperture / 100) * BLUR_PER_STEP * frame.scale
  const radiusOf = (depth: number) => Math.min(maxBlur, Math.abs(depth - focalDistance) * perStep)
  const depth = frame.getDepthMap?.()?.data
  const radii = depth && Float32Array.from({ length: 256 }, (_, code) => radiusOf((code / 255) * DEPTH_RANGE))
  const whole = radiusOf(layerDepth)
  if (!depth && whole < 0.5) return image
  return blurThroughAperture(image, {
    largest: maxBlur,
    radiusAt: depth ? (pixel) => radii![depth[pixel * 4]!]! : () => whole,
  })
}

import { clamp01 } from '@/common/basics'
import { hexToRgb } from '../../colours'
import { copyPixels } from '../../pixels'
import type { EffectIn } from '../../types'

/** Hides the distance in fog: by the clip's own depth, or all of a flat clip alike. */
export const applyFog3D: EffectIn<'fog-3d', 'getDepthMap'> = (
  image,
  { fogColor, fogNear, fogFar, fogDensity, layerDepth },
  frame,
) => {
  // Crossed, they mean the same distances.
  const near = Math.min(fogNear, fogFar)
  const span = Math.max(fogNear, fogFar) - near
  if (span === 0) return image
  const density = fogDensity / 100
  const depth = frame.getDepthMap?.()
  const whole = clamp01((layerDepth - near) / span) * density
  if (!depth && whole === 0) return image
  const fog = hexToRgb(fogColor)
  const out = copyPixels(image)
  const { data } = out
  for (let i = 0; i < data.length; i += 4) {
    const share = depth ? (depth.data[i]! / 255) * density : whole
    for (const [channel, code] of fog.entries())
      data[i + channel] = Math.round(data[i + channel]! * (1 - share) + code * share)
  }
  return out
}

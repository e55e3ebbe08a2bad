import { clamp01 } from '@/common/basics'
import type { ParamsOf } from '@/common/effects'
import { hexToRgb } from '../../colours'
import { copyPixels } from '../../pixels'
import type { EffectFrame, Pixels } from '../../types'

/** Hides the distance in fog: by the clip's own depth, or all of a flat clip alike. */
export function applyFog3D(
  image: Pixels,
  { fogColor, fogNear, fogFar, fogDensity, layerDepth }: ParamsOf<'fog-3d'>,
  frame: Pick<EffectFrame, 'getDepthMap'>,
): Pixels {
  const span = fogFar - fogNear
  if (span === 0) return image
  const density = fogDensity / 100
  const depth = frame.getDepthMap?.()
  const whole = clamp01((layerDepth - fogNear) / span) * density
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

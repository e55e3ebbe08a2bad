import { clamp01 } from '@/common/basics'
import { luma } from '../../pixels'
import type { EffectIn } from '../../types'
import { softStep, withAlpha } from './alphaWeights'

/** Clears what looks as in a picture of the empty scene. */
export const applyDifferenceMatte: EffectIn<'differenceMatte', 'getLayerFrame'> = (
  image,
  { referenceLayer, tolerance, softness },
  frame,
) => {
  const reference = referenceLayer ? frame.getLayerFrame?.(referenceLayer)?.data : undefined
  if (!reference) return image
  const { data } = image
  return withAlpha(image, (pixel) => {
    const i = pixel * 4
    const difference = Math.hypot(
      data[i]! - reference[i]!,
      data[i + 1]! - reference[i + 1]!,
      data[i + 2]! - reference[i + 2]!,
    )
    return data[i + 3]! * softStep(difference, tolerance * 2.55, softness * 2.55)
  })
}

const CHANNELS: Record<string, (data: Uint8ClampedArray, i: number) => number> = {
  luminance: (data, i) => luma(data[i]!, data[i + 1]!, data[i + 2]!),
  red: (data, i) => data[i]!,
  green: (data, i) => data[i + 1]!,
  blue: (data, i) => data[i + 2]!,
  alpha: (data, i) => data[i + 3]!,
}

/** Keeps as much of the clip as another layer is bright or opaque; the clip itself when none is chosen. */
export const applySetMatte: EffectIn<'setMatte', 'getLayerFrame'> = (
  image,
  { matteLayer, channel, invert, offsetX, offsetY },
  frame,
) => {
  const source = matteLayer ? frame.getLayerFrame?.(matteLayer) : image
  if (!source) return image
  const { width, height } = image
  const codeOf = CHANNELS[channel] ?? CHANNELS.luminance!
  const dx = Math.round(offsetX)
  const dy = Math.round(offsetY)
  return withAlpha(image, (pixel) => {
    const x = (pixel % width) - dx
    const y = Math.floor(pixel / width) - dy
    const isInside = x >= 0 && x < width && y >= 0 && y < height
    const i = (y * width + x) * 4
    let value = isInside ? codeOf(source.data, i) : 0
    // The soft edge of white writing on a clear ground is white too, but half there.
    if (isInside && source !== image && channel !== 'alpha') value *= source.data[i + 3]! / 255
    return (image.data[pixel * 4 + 3]! * (invert ? 255 - value : value)) / 255
  })
}

/** Keeps the farther half of a clip with depth; of a flat one all or nothing, by the depth of its layer. */
export const applyDepthMatte: EffectIn<'depth-matte', 'getDepthMap'> = (
  image,
  { nearPlane, farPlane, feather, invert, layerDepth },
  frame,
) => {
  const depth = frame.getDepthMap?.()
  const range = farPlane - nearPlane
  const soft = Math.max(1, feather) / Math.abs(range)
  const keep = (place: number) => {
    const weight = range === 0 ? 0 : clamp01((place - 0.5 + soft) / (2 * soft))
    return invert ? 1 - weight : weight
  }
  const whole = keep(clamp01((layerDepth - nearPlane) / range))
  return withAlpha(
    image,
    (pixel) => image.data[pixel * 4 + 3]! * (depth ? keep(depth.data[pixel * 4]! / 255) : whole),
  )
}

import { type Size, shorterSide } from '@/common/geometry'
import { MASK_SHAPE_PRESETS, type ShapeMask } from '@/ui/render/masks'

/** A clip's mask with another shape; the first one fits into an upright picture too, instead of losing its sides. */
export function chosenShape(mask: ShapeMask, id: string, picture: Size, frame: Size): ShapeMask | null {
  const shape = MASK_SHAPE_PRESETS.find((preset) => preset.id === id)
  if (!shape) return null
  const { transform } = mask
  const isNew = !mask.enabled && transform.scale === 1 && !shape.isSoft
  return {
    ...mask,
    enabled: true,
    type: 'shape',
    presetId: id,
    params: { ...shape.defaultParams },
    feather: shape.isSoft ? Math.max(mask.feather, 0.5) : mask.feather,
    transform: isNew ? { ...transform, scale: shorterSide(picture) / shorterSide(frame) } : transform,
  }
}

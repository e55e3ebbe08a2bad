import type { Point } from '@/common/project'
import type { Bounds } from '../outline/bounds'
import { findGraphicEffect } from './specs'

/** What effects take for the whole picture, and the larger picture that they are given. */
export interface EffectBoxes {
  source: Bounds
  padded: Bounds
}

const isPoint = (value: unknown): value is Point =>
  typeof value === 'object' && value !== null && 'x' in value && 'y' in value

const CENTRES = { centerX: 'x', centerY: 'y' } as const
const LENGTHS = { x: 'w', y: 'h' } as const

/** A place in the picture, as a share of it, in the larger picture. */
function shareIn({ source, padded }: EffectBoxes, axis: 'x' | 'y', share: number): number {
  const length = LENGTHS[axis]
  return padded[length] > 0 ? (source[axis] + share * source[length] - padded[axis]) / padded[length] : share
}

/** Parameters that mean the same places of a layer although its picture has a margin. */
export function effectParamsForRaster(
  { effectId, params }: { effectId: string; params: Readonly<Record<string, unknown>> },
  boxes: EffectBoxes,
): Record<string, unknown> {
  const { source, padded } = boxes
  const placed: Record<string, unknown> = { ...params }
  for (const { name, unit, ui } of findGraphicEffect(effectId)?.params ?? []) {
    const value = params[name]
    if (ui === 'point' && isPoint(value))
      placed[name] =
        unit === 'px'
          ? { ...value, x: value.x + source.x - padded.x, y: value.y + source.y - padded.y }
          : { ...value, x: shareIn(boxes, 'x', value.x), y: shareIn(boxes, 'y', value.y) }
    else if (name in CENTRES && unit === '%' && typeof value === 'number')
      placed[name] = 100 * shareIn(boxes, CENTRES[name as keyof typeof CENTRES], value / 100)
  }
  return placed
}

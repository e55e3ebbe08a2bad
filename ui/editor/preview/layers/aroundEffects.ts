import { getEffectDefinition } from '@/common/effects'
import { fitInto } from '@/common/geometry'
import { fitOf } from '@/common/layout'
import { type EffectInstance, showsMedium } from '@/common/project'
import { type ActiveClip, isCut, isUntouched, withoutColours } from '@/common/timeline'
import { drawsElements } from '@/ui/render/effects'
import type { Scene } from './scene'

/** Whether all that effects draw on lies before crops and masks, or has the frame's own edges. */
function isWhole(clip: ActiveClip, scene: Scene): boolean {
  if (!showsMedium(clip)) return !isCut(clip)
  if (!isUntouched(withoutColours(clip))) return false
  const { width, height } = clip.mediaItem ?? {}
  if (!width || !height) return true
  const picture = fitInto({ width, height }, scene, fitOf(clip))
  return picture.width > scene.width - 1 && picture.height > scene.height - 1
}

/**
 * Parts a clip's effects into those on its own picture and those around what is seen of it: no shadow falls within the
 * picture that throws it.
 */
export function partedEffects(clip: ActiveClip, scene: Scene, effects: readonly EffectInstance[]) {
  const isAround = ({ effectId, enabled }: EffectInstance) =>
    enabled && getEffectDefinition(effectId)?.isAround === true
  if (!effects.some(isAround) || !drawsElements() || isWhole(clip, scene)) return { own: effects, around: [] }
  return { own: effects.filter((effect) => !isAround(effect)), around: effects.filter(isAround) }
}

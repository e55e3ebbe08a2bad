import { takesEffect } from '@/common/editing/effects'
import type { EffectInstance } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { drawsElements } from '@/ui/render/effects'
import { vignetteOf } from '@/ui/render/looks'
import { drawnEffects, effectsBefore, instance, upToView, withoutViews } from './clipEffects'
import type { Scene } from './scene'

const NONE: readonly EffectInstance[] = []

/** The effects of a clip that the page draws by elements: titles, shapes, compositions. */
export function elementEffects(
  clip: ActiveClip,
  { effectsPreview, exportMode }: Pick<Scene, 'effectsPreview' | 'exportMode'>,
  undrawn: Set<string>,
  /** People choose a colour in it that the second correction shall find: they see it as that does. */
  isPicked = false,
): readonly EffectInstance[] {
  const drawn = isPicked ? effectsBefore('hslSecondary', clip) : drawnEffects(clip, effectsPreview)
  const found = drawn.filter(({ effectId }) => takesEffect(clip, effectId))
  const amount = isPicked ? 0 : vignetteOf(clip)
  const vignette = instance(`${clip.id}_vignette`, 'vignette', 1000, { amount, midpoint: 50, feather: 50 })
  const effects = amount ? [...found, vignette] : found
  const shown = effects.filter(({ enabled }) => enabled)
  if (!shown.length) return NONE
  if (drawsElements()) return exportMode ? withoutViews(shown) : upToView(shown)
  for (const { effectId } of shown) undrawn.add(effectId)
  return NONE
}

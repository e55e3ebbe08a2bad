import { type EffectDefinition, getEffectDefinition } from '@/common/effects'
import { COLORABLE_CLIP_TYPES } from '@/common/panels'
import type { EffectInstance, TimelineClip } from '@/common/project'

type Taker = Pick<TimelineClip, 'type' | 'captionData'>

/** Sound is not seen, and looks and captions are drawn over the whole film. */
export const takesEffects = ({ type, captionData }: Taker): boolean =>
  type !== 'audio' && type !== 'effect' && !captionData

/** This one works on what is measured of a video. */
const STABILIZER = 'warpStabilizer'

export function takesEffect(clip: Taker, effect: string | EffectDefinition | undefined): boolean {
  const definition = typeof effect === 'string' ? getEffectDefinition(effect) : effect
  if (!takesEffects(clip)) return false
  // Only files have earlier pictures to look back at.
  return (
    clip.type === 'video' ||
    clip.type === 'image' ||
    !(definition?.earlierFrames || definition?.id === STABILIZER)
  )
}

export const takesGrade = (clip: Taker) => takesEffects(clip) && COLORABLE_CLIP_TYPES.has(clip.type)

/** What of a stack from elsewhere a clip can show; masks stay with the clip that they were drawn on. */
export function effectsFor(
  clip: Taker & Pick<TimelineClip, 'bezierMasks'>,
  effects: readonly EffectInstance[] | undefined,
): EffectInstance[] {
  const masks = new Set(clip.bezierMasks?.map(({ id }) => id))
  return (effects ?? [])
    .filter(({ effectId }) => takesEffect(clip, effectId))
    .map((effect) =>
      effect.maskIds?.some((id) => !masks.has(id))
        ? { ...effect, maskIds: effect.maskIds.filter((id) => masks.has(id)) }
        : effect,
    )
}

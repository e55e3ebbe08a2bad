import { type EffectDefinition, getEffectDefinition } from '@/common/effects'
import { clipIs, type EffectInstance, hasPlace, type TimelineClip } from '@/common/project'

type Taker = Pick<TimelineClip, 'type' | 'captionData'>

/** Sound is not seen, and looks and captions are drawn over the whole film. */
export const takesEffects = (clip: Taker): boolean => hasPlace(clip) && !clip.captionData

/** This one works on what is measured of a video. */
export const isStabilizer = (effectId?: string) => effectId === 'warpStabilizer'

export function takesEffect(clip: Taker, effect: string | EffectDefinition | undefined): boolean {
  const definition = typeof effect === 'string' ? getEffectDefinition(effect) : effect
  // All others have no earlier pictures to look back at.
  const isOfVideos = definition?.earlierFrames || isStabilizer(definition?.id)
  return isOfVideos ? clip.type === 'video' : takesEffects(clip)
}

export const takesGrade = (clip: Taker) => takesEffects(clip) && clipIs(clip, 'graded')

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

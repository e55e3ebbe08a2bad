import { isTypewriterIn } from '@/common/animations'
import type { ActiveClip } from '@/common/timeline'
import {
  type AnimatedTextUnit,
  applyTextAnimationPreset,
  applyTextAnimators,
  hasActiveWordHighlight,
  hasWordStyles,
  hasWordTimes,
  type TextAnimator,
  wordLevelStyles,
} from '@/ui/render/text'
import { lengthOf, runOf } from './moment'
import { wholePieces } from './pieces'

/** The pieces of a text that is animated or styled piece by piece; null for a plain one. */
export function textUnits(
  clip: ActiveClip,
  text: string,
  elapsed: number,
  animated: number,
): AnimatedTextUnit[] | null {
  const { props = {} } = clip
  const animators = props.textAnimators as TextAnimator[] | undefined
  const preset = props.textAnimatorPresetId ?? props.textAnimator
  if (animators?.length || preset) {
    const { headStart, length } = runOf(clip)
    const units = animators?.length
      ? applyTextAnimators(text, animators, animated, lengthOf(clip))
      : applyTextAnimationPreset(text, String(preset), animated + headStart, length)
    return units && wholePieces(text, units)
  }
  const typewriter = isTypewriterIn(clip) ? clip.animation?.in : null
  if (typewriter || hasWordTimes(clip) || hasWordStyles(clip) || hasActiveWordHighlight(clip))
    return wordLevelStyles(text, elapsed, props, typewriter)
  return null
}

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

/** Pieces that an animation moves, with the looks that their words have by themselves. */
function inWordLooks(clip: ActiveClip, text: string, pieces: AnimatedTextUnit[]): AnimatedTextUnit[] {
  if (!hasWordStyles(clip)) return pieces
  const words = wordLevelStyles(text, 0, { wordStyles: clip.props?.wordStyles }).flatMap((word) =>
    Array.from(word.text, (sign) => Array<AnimatedTextUnit>(sign.length).fill(word)).flat(),
  )
  let at = 0
  return pieces.map((piece) => {
    const word = words[at]
    at += piece.text.length
    // A line has words of several looks.
    if (!word || words[at - 1] !== word) return piece
    const { padding, margin, borderRadius, ...look } = word.style
    const whole = piece.text === word.text && { padding, margin, borderRadius }
    return { ...word, ...piece, style: { ...look, ...whole, ...piece.style } }
  })
}

/** Letters; more boxes than these would stop the window, and no picture has room for them. */
const MOST_IN_PIECES = 10_000

/** The pieces of a text that is animated or styled piece by piece; null for a plain one. */
export function textUnits(clip: ActiveClip, text: string, elapsed: number, animated: number) {
  if (text.length > MOST_IN_PIECES) return null
  const { props = {} } = clip
  const animators = props.textAnimators as TextAnimator[] | undefined
  const preset = props.textAnimatorPresetId ?? props.textAnimator
  if (animators?.length || preset) {
    const { headStart, length } = runOf(clip)
    const units = animators?.length
      ? applyTextAnimators(text, animators, animated, lengthOf(clip), clip.id)
      : applyTextAnimationPreset(text, String(preset), animated + headStart, length)
    return units && inWordLooks(clip, text, wholePieces(text, units))
  }
  const typewriter = isTypewriterIn(clip) ? clip.animation?.in : null
  if (typewriter || hasWordTimes(clip) || hasWordStyles(clip) || hasActiveWordHighlight(clip))
    return wordLevelStyles(text, elapsed, props, typewriter)
  return null
}

import { clamp, tenths } from '@/common/basics'
import type { MotionScore } from '@/common/media'

/** A clip whose score is lower barely moves. */
export const LEAST_SCORE = 30
const LONGEST_FREEZE_S = 0.5
/** Grey levels by which a picture changes at once, in one with the usual detail; a soft one changes by fewer. */
const JUMP_DIFF = 25
const USUAL_DETAIL = 18
const LEAST_DETAIL = 2
const SOFTEST_JUMP = 0.4
const JUMP_RATIO = 6
const LEAST_MEDIAN = 0.1
/** A jump so near to the end comes from the closing picture. */
const END_FRAMES = 4

/** As much for the same movement at night and in fog as by day. */
export const motionScoreOf = ({ meanDiff, firstToLast, detail = USUAL_DETAIL }: MotionScore): number =>
  tenths((meanDiff * 10 + firstToLast) * Math.max(1, USUAL_DETAIL / Math.max(LEAST_DETAIL, detail)))

/** How long a clip stands still, and from which picture on. */
export function detectFreeze({ longestFrozen = 0, frozenAt = 0 }: MotionScore, fps = 24) {
  const seconds = longestFrozen / (fps > 0 ? fps : 24)
  return seconds > LONGEST_FREEZE_S ? { seconds: tenths(seconds), at: frozenAt } : null
}

/** A sudden change into another picture; lightning, a lamp and a flash are none. */
export function detectJump(score: MotionScore) {
  const { frames, medianDiff, cutDiff: maxDiff = 0, cutAt: at = 0, detail = USUAL_DETAIL } = score
  const least = JUMP_DIFF * clamp(detail / USUAL_DETAIL, SOFTEST_JUMP, 1)
  const isJump =
    frames > 3 && at > 1 && maxDiff >= least && maxDiff >= JUMP_RATIO * Math.max(medianDiff, LEAST_MEDIAN)
  return isJump ? { maxDiff, medianDiff, at } : null
}
export type Jump = NonNullable<ReturnType<typeof detectJump>>

export const jumpRatio = ({ maxDiff, medianDiff }: Jump): number =>
  maxDiff / Math.max(medianDiff, LEAST_MEDIAN)

export const isAtEnd = ({ at }: Jump, { frames }: Pick<MotionScore, 'frames'>): boolean =>
  at >= frames - END_FRAMES

import { tenths } from '@/common/basics'
import type { MotionScore } from '@/common/media'

/** A clip whose score is lower barely moves. */
export const LEAST_SCORE = 30
const LONGEST_FREEZE_S = 0.5
/** Grey levels by which a picture changes at once. */
const JUMP_DIFF = 25
const JUMP_RATIO = 6
const LEAST_MEDIAN = 0.1
/** A jump so near to the end comes from the closing picture. */
const END_FRAMES = 4

export const motionScoreOf = ({ meanDiff, firstToLast }: MotionScore): number =>
  tenths(meanDiff * 10 + firstToLast)

export interface Freeze {
  seconds: number
  /** The picture at which it begins. */
  at: number
}

export function detectFreeze({ longestFrozen = 0, frozenAt = 0 }: MotionScore, fps = 24): Freeze | null {
  const seconds = longestFrozen / (fps > 0 ? fps : 24)
  return seconds > LONGEST_FREEZE_S ? { seconds: tenths(seconds), at: frozenAt } : null
}

export interface Jump {
  maxDiff: number
  medianDiff: number
  at: number
}

export function detectJump({ frames, maxDiff, medianDiff, maxDiffAt: at }: MotionScore): Jump | null {
  const isJump =
    frames > 3 && at > 1 && maxDiff >= JUMP_DIFF && maxDiff >= JUMP_RATIO * Math.max(medianDiff, LEAST_MEDIAN)
  return isJump ? { maxDiff, medianDiff, at } : null
}

export const jumpRatio = ({ maxDiff, medianDiff }: Jump): number =>
  maxDiff / Math.max(medianDiff, LEAST_MEDIAN)

export const isAtEnd = ({ at }: Jump, { frames }: Pick<MotionScore, 'frames'>): boolean =>
  at >= frames - END_FRAMES

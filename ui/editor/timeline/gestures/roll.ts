import { clipEnd, isCutBetween, SHORTEST_CLIP_S, type TimelineClip } from '@/common/project'
import { wholeFrames } from '@/common/time'
import { ONE_DAY, type SourceStretch } from './source'

const inOrder = (clips: readonly TimelineClip[]) => [...clips].sort((a, b) => a.start - b.start)

export function clipBefore(clips: readonly TimelineClip[], clip: TimelineClip): TimelineClip | undefined {
  const sorted = inOrder(clips)
  const previous = sorted[sorted.findIndex((other) => other.id === clip.id) - 1]
  return previous && isCutBetween(previous, clip) ? previous : undefined
}

export function clipAfter(clips: readonly TimelineClip[], clip: TimelineClip): TimelineClip | undefined {
  const sorted = inOrder(clips)
  const next = sorted[sorted.findIndex((other) => other.id === clip.id) + 1]
  return next && isCutBetween(clip, next) ? next : undefined
}

/** How far the cut between two clips may go before a source runs out or a clip vanishes. */
export function rollLimits(
  left: TimelineClip,
  leftSource: SourceStretch,
  right: TimelineClip,
  rightSource: SourceStretch,
  fps?: number,
): { min: number; max: number } {
  const rightHeadroom = rightSource.endless
    ? right.start
    : wholeFrames(-rightSource.toClip(rightSource.from), fps)
  const furthest = leftSource.endless
    ? ONE_DAY
    : clipEnd(left) + wholeFrames(leftSource.toClip(leftSource.to) - left.duration, fps)
  // A clip that is shorter already stays as it is.
  return {
    min: Math.min(right.start, Math.max(left.start + SHORTEST_CLIP_S, right.start - rightHeadroom)),
    max: Math.max(right.start, Math.min(furthest, clipEnd(right) - SHORTEST_CLIP_S)),
  }
}

/** The change as the tooltip shows it, with a real minus sign. */
export const rollDelta = (seconds: number) =>
  `${seconds >= 0 ? '+' : '\u2212'}${Math.abs(seconds).toFixed(2)}s`

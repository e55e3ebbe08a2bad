import {
  type EditorState,
  isFreeDurationClip,
  isRemapped,
  mediumOf,
  type TimelineClip,
} from '@/common/project'
import { clipWays, sourceRangeOf, withSourceRange } from '@/common/speed'
import { wholeFrames } from '@/common/time'
import { compositionLength, nestedComposition, sourceLimits } from '@/common/timeline'

export const isEndless = (clip: TimelineClip) => isFreeDurationClip(clip) || clip.isFreezeFrame === true

/** How long the medium or nested composition is that a clip plays, where that is known. */
export function sourceLengthOf(
  { media, compositions }: Pick<EditorState, 'media' | 'compositions'>,
  clip: TimelineClip,
): number | undefined {
  const composition = nestedComposition(clip, compositions)
  if (composition) return compositionLength(composition)
  return mediumOf(clip, media)?.duration
}

/** Between which source seconds the clip can play; no end for pictures, texts and the like. */
export function sourceLimitsOf(state: EditorState, clip: TimelineClip): { from: number; to: number } {
  if (isEndless(clip)) return { from: 0, to: Number.POSITIVE_INFINITY }
  const length = sourceLengthOf(state, clip) || clip.originalDuration
  return sourceLimits(clip, length || Math.max(clip.duration, sourceRangeOf(clip).out))
}

/** Source seconds per timeline second, on average over the clip. */
export function meanRate(clip: TimelineClip): number {
  const { speed } = clip
  if (!speed?.mode || speed.mode === 'standard') return speed?.rate || 1
  const range = sourceRangeOf(clip)
  return clip.duration > 0 && range.out > range.in ? (range.out - range.in) / clip.duration : 1
}

/** Both ways between the clip's time and its source, past its edges too. */
export const sourceWaysOf = (clip: TimelineClip) => clipWays(withSourceRange(clip))

/** By how many timeline seconds each edge could still be pulled outwards, in whole pictures. */
export function headroom(state: EditorState, clip: TimelineClip) {
  const { from, to } = sourceLimitsOf(state, clip)
  // Past its keyframes a time remap stands still.
  if (isEndless(clip) || isRemapped(clip))
    return { start: Number.POSITIVE_INFINITY, end: Number.POSITIVE_INFINITY }
  const { toClip } = sourceWaysOf(clip)
  const room = (seconds: number) => Math.max(0, wholeFrames(seconds, state.fps))
  return { start: room(-toClip(from)), end: room(toClip(to) - toClip(sourceRangeOf(clip).out)) }
}

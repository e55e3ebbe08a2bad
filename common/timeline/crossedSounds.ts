import {
  clipEnd,
  findClip,
  isRemapped,
  isSameTime,
  type MediaItem,
  sourceRange,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf, speedCurveOf } from '@/common/speed'
import { longestCompositionLength, nestedComposition } from './compositions'
import { sourceLimits } from './sourceTime'
import type { Timeline } from './types'

/** Seconds of a fade that keeps a cut from clicking and isn't heard as a gap. */
const SHORTEST = 0.01

type Sources = Pick<Timeline, 'compositions'> & {
  tracks: readonly TimelineTrack[]
  mediaById: ReadonlyMap<string, Pick<MediaItem, 'duration'>>
}

/** Seconds of what a clip plays a part of; 0 where nobody knows. */
export function sourceLengthOf(clip: TimelineClip, { mediaById, compositions }: Sources): number {
  const composition = nestedComposition(clip, compositions)
  if (composition) return longestCompositionLength(composition)
  return (clip.mediaId && mediaById.get(clip.mediaId)?.duration) || 0
}

const isSteady = (clip: TimelineClip) => !isRemapped(clip) && !speedCurveOf(clip.speed)
const rateOf = ({ speed }: TimelineClip) => speed?.rate || 1
const isAudible = ({ disabled, audio }: TimelineClip) => !disabled && !audio?.muted

/** Seconds of the timeline for which a clip's sound goes on before its start and behind its end. */
function soundBeyond(clip: TimelineClip, sources: Sources): { before: number; behind: number } {
  if (!isSteady(clip)) return { before: 0, behind: 0 }
  const range = sourceRangeOf(clip)
  // A cleaned recording has no more than what was cleaned.
  const limits = clip.isToneGenerator
    ? { from: 0, to: Number.POSITIVE_INFINITY }
    : (clip.props?.enhancedAudioSpan ?? sourceLimits(clip, sourceLengthOf(clip, sources)))
  return {
    before: Math.max(0, range.in - limits.from) / rateOf(clip),
    behind: Math.max(0, limits.to - range.out) / rateOf(clip),
  }
}

/** Whether a clip plays on in its source, at its pace, where the one before it ends. */
export function isOneSound(before: TimelineClip, after: TimelineClip): boolean {
  const source = before.mediaId ?? before.url
  return (
    Boolean(source) &&
    source === (after.mediaId ?? after.url) &&
    isSameTime(after.start, clipEnd(before)) &&
    isSameTime(sourceRangeOf(after).in, sourceRangeOf(before).out) &&
    before.reversedMediaPath === after.reversedMediaPath &&
    isSteady(before) &&
    isSteady(after) &&
    rateOf(before) === rateOf(after)
  )
}

/** How long two sounds fade into each other, and how far that reaches over the end of one and the start of the other. */
function crossingOf(before: TimelineClip, after: TimelineClip, sources: Sources) {
  const fade = after.crossfadeIn ?? before.crossfadeOut!
  const length = Math.min(fade.duration, before.duration, after.duration)
  const overlap = Math.max(0, clipEnd(before) - after.start)
  const isOne = isOneSound(before, after)
  // Of others, words that were cut out would come back.
  const missing = fade.beyondCut || isOne ? Math.max(0, length - overlap) / 2 : 0
  const behind = Math.min(missing, soundBeyond(before, sources).behind)
  const ahead = Math.min(missing, soundBeyond(after, sources).before)
  const duration = Math.max(SHORTEST, Math.min(length, overlap + behind + ahead))
  return { behind, ahead, fade: { duration, ...(isOne && { type: 'constantGain' as const }) } }
}

/** A clip as it is heard beside its neighbours: with a crossfade, both sounds go on over their cut. */
export function crossedWithNeighbours(clip: TimelineClip, sources: Sources): TimelineClip {
  const { crossfadeIn, crossfadeOut } = clip
  if (!crossfadeIn && !crossfadeOut) return clip
  const [before, after] = [crossfadeIn, crossfadeOut].map(
    (fade) => fade && findClip(sources.tracks, fade.linkedClipId)?.clip,
  )
  const isHeardWith = (other: TimelineClip) => isAudible(other) && isAudible(clip)
  const rising = before && isHeardWith(before) ? crossingOf(before, clip, sources) : null
  const falling = after && isHeardWith(after) ? crossingOf(clip, after, sources) : null
  const [ahead, behind] = [rising?.ahead ?? 0, falling?.behind ?? 0]
  const source = sourceRangeOf(clip)
  return {
    ...clip,
    // Its neighbour may lie outside of its composition.
    crossfadeIn: before && { ...crossfadeIn!, ...rising?.fade },
    crossfadeOut: after && { ...crossfadeOut!, ...falling?.fade },
    ...((ahead > 0 || behind > 0) && {
      ...sourceRange(source.in - ahead * rateOf(clip), source.out + behind * rateOf(clip)),
      start: clip.start - ahead,
      duration: clip.duration + ahead + behind,
    }),
  }
}

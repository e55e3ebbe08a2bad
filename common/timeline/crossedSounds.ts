import { clipEnd, isRemapped, isSameTime, sourceRange, type TimelineClip } from '@/common/project'
import { sourceRangeOf, speedCurveOf } from '@/common/speed'

const isSteady = (clip: TimelineClip) => !isRemapped(clip) && !speedCurveOf(clip.speed)
const rateOf = ({ speed }: TimelineClip) => speed?.rate || 1
const isAudible = ({ disabled, audio }: TimelineClip) => !disabled && !audio?.muted

/** The length of the crossfade at a cut behind which one sound only runs on; 0 for all others. */
function crossingOf(before: TimelineClip | undefined, after: TimelineClip | undefined): number {
  const source = before && (before.mediaId ?? before.url)
  if (!source || !after?.crossfadeIn || source !== (after.mediaId ?? after.url)) return 0
  const goesOn =
    isSameTime(after.start, clipEnd(before)) &&
    isSameTime(sourceRangeOf(after).in, sourceRangeOf(before).out) &&
    before.reversedMediaPath === after.reversedMediaPath &&
    [before, after].every((clip) => isSteady(clip) && isAudible(clip)) &&
    rateOf(before) === rateOf(after)
  return goesOn ? Math.min(after.crossfadeIn.duration, after.duration) : 0
}

/**
 * A clip as it is heard beside its neighbours. Cut in two, a sound with a crossfade would fall silent at the cut: its
 * first half goes on under the second, and both together are as loud as the whole.
 */
export function crossedWithNeighbours(clip: TimelineClip, clips: readonly TimelineClip[]): TimelineClip {
  const { crossfadeIn, crossfadeOut } = clip
  if (!crossfadeIn && !crossfadeOut) return clip
  const partner = (id: string | undefined) => (id ? clips.find((other) => other.id === id) : undefined)
  const rising = crossfadeIn ? crossingOf(partner(crossfadeIn.linkedClipId), clip) : 0
  const falling = crossfadeOut ? crossingOf(clip, partner(crossfadeOut.linkedClipId)) : 0
  const source = sourceRangeOf(clip)
  return {
    ...clip,
    ...(rising > 0 && { crossfadeIn: { ...crossfadeIn!, duration: rising, type: 'constantGain' } }),
    ...(falling > 0 && {
      crossfadeOut: { ...crossfadeOut!, duration: falling, type: 'constantGain' },
      ...sourceRange(source.in, source.out + falling * rateOf(clip)),
      duration: clip.duration + falling,
    }),
  }
}

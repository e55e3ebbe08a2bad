import { speechSpansOf } from '@/common/audio'
import { clipEnd, findClip, type TimelineClip } from '@/common/project'
import { type PlannedSound, planSounds, type Timeline } from '@/common/timeline'

/** What sounds on a stretch of the timeline. Looking at all clips of a long film would take too long. */
export function soundsBetween(timeline: Timeline, from: number, to: number): PlannedSound[] {
  // Sounds fade into each other over their cut, and the other one tells how far.
  const isNear = (clip: TimelineClip) =>
    clip.start - (clip.crossfadeIn?.duration ?? 0) < to &&
    clipEnd(clip) + (clip.crossfadeOut?.duration ?? 0) > from
  const clips = timeline.tracks.flatMap((track) => track.clips ?? [])
  const others = new Set(
    clips
      .filter((clip) => (clip.crossfadeIn || clip.crossfadeOut) && isNear(clip))
      .flatMap(({ crossfadeIn, crossfadeOut }) => [crossfadeIn?.linkedClipId, crossfadeOut?.linkedClipId]),
  )
  const tracks = timeline.tracks.map((track) => ({
    ...track,
    clips: (track.clips ?? []).filter((clip) => isNear(clip) || others.has(clip.id)),
  }))
  const { soloClipId } = timeline
  // Music may still be low from speech that ended long before.
  const speech = speechSpansOf(timeline.tracks, timeline.trackControls, timeline.compositions)
  const sounds = planSounds({ ...timeline, tracks, speech })
  if (!soloClipId) return sounds
  const alone = findClip(timeline.tracks, soloClipId)?.clip
  // A picture is heard by the sound that was taken out of it.
  const isItsOwn = ({ mediaId, linkedVideoClipId, linkedClipId }: TimelineClip) =>
    mediaId === alone?.mediaId && (linkedVideoClipId ?? linkedClipId) === soloClipId
  return sounds.filter(({ layerKey, clip }) => layerKey.split('/')[0] === soloClipId || isItsOwn(clip))
}

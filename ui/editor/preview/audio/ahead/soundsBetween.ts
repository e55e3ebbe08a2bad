import { speechSpansOf } from '@/common/audio'
import { clipEnd, isOfClip, type TimelineClip, type TimelineTrack } from '@/common/project'
import { type JoinedSound, joinedSounds, planSounds, sortedClipsOf, type Timeline } from '@/common/timeline'
import { isOneSound } from '@/common/timeline/crossedSounds'

/** Clips of a track that are near, with all that are one sound with them: it is the same wherever playing begins. */
function nearOnes(track: TimelineTrack, isNear: (clip: TimelineClip) => boolean): TimelineClip[] {
  const clips = sortedClipsOf(track)
  const near = clips.map(isNear)
  const goesOn = (at: number) => isOneSound(clips[at]!, clips[at + 1]!)
  for (let i = 0; i + 1 < clips.length; i++) near[i + 1] ||= near[i]! && goesOn(i)
  for (let i = clips.length - 2; i >= 0; i--) near[i] ||= near[i + 1]! && goesOn(i)
  return clips.filter((_, i) => near[i])
}

/** What sounds on a stretch of the timeline. Looking at all clips of a long film would take too long. */
export function soundsBetween(timeline: Timeline, from: number, to: number): JoinedSound[] {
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
    clips: nearOnes(track, (clip) => isNear(clip) || others.has(clip.id)),
  }))
  const { soloClipId } = timeline
  // Music may still be low from speech that ended long before.
  const speech = speechSpansOf(timeline.tracks, timeline.trackControls, timeline.compositions)
  const sounds = planSounds({ ...timeline, tracks, speech })
  if (!soloClipId) return joinedSounds(sounds)
  const alone = clips.find(({ id }) => isOfClip(id, soloClipId))
  // A picture is heard by the sound that was taken out of it.
  const isItsOwn = ({ mediaId, linkedVideoClipId, linkedClipId }: TimelineClip) =>
    mediaId === alone?.mediaId && isOfClip(linkedVideoClipId ?? linkedClipId ?? '', soloClipId)
  return joinedSounds(
    sounds.filter(({ layerKey, clip }) => isOfClip(layerKey.split('/')[0]!, soloClipId) || isItsOwn(clip)),
  )
}

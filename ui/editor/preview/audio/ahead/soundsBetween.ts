import { speechSpansOf } from '@/common/audio'
import { clipEnd } from '@/common/project'
import { type PlannedSound, planSounds, type Timeline } from '@/common/timeline'

/** What sounds on a stretch of the timeline. Looking at all clips of a long film would take too long. */
export function soundsBetween(timeline: Timeline, from: number, to: number): PlannedSound[] {
  const tracks = timeline.tracks.map((track) => ({
    ...track,
    clips: (track.clips ?? []).filter((clip) => clip.start < to && clipEnd(clip) > from),
  }))
  const { soloClipId } = timeline
  // Music may still be low from speech that ended long before.
  const speech = speechSpansOf(timeline.tracks, timeline.trackControls)
  return planSounds({ ...timeline, tracks, speech }).filter(
    ({ layerKey }) => !soloClipId || layerKey.split('/')[0] === soloClipId,
  )
}

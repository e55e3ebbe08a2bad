import { keptFor } from '@/common/basics'
import { clipEnd, multicamAngles, type TimelineClip, type TimelineTrack } from '@/common/project'

const byStart = keptFor((clips: readonly TimelineClip[]) => clips.toSorted((a, b) => a.start - b.start))

/** A track's clips by start; worked out once for as long as the list stays the same. */
export const sortedClipsOf = (track: Pick<TimelineTrack, 'clips'>): readonly TimelineClip[] =>
  byStart(track.clips ?? [])

export const timelineEnd = keptFor((tracks: readonly TimelineTrack[]): number => {
  // Cameras run on below what was cut of them.
  const cameras = tracks.some((track) => track.isMulticamOutput) ? multicamAngles(tracks) : []
  return tracks.reduce((latest, track) => {
    if (cameras.includes(track)) return latest
    const last = sortedClipsOf(track).at(-1)
    return last ? Math.max(latest, clipEnd(last)) : latest
  }, 0)
})

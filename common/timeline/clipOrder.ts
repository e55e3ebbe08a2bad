import { getOrMake } from '@/common/basics'
import { clipEnd, multicamAngles, type TimelineClip, type TimelineTrack } from '@/common/project'

const ordered = new WeakMap<readonly TimelineClip[], readonly TimelineClip[]>()

/** A track's clips by start; worked out once for as long as the list stays the same. */
export function sortedClipsOf(track: Pick<TimelineTrack, 'clips'>): readonly TimelineClip[] {
  const clips = track.clips ?? []
  return getOrMake(ordered, clips, () => clips.toSorted((a, b) => a.start - b.start))
}

const ends = new WeakMap<readonly TimelineTrack[], number>()

export function timelineEnd(tracks: readonly TimelineTrack[]): number {
  let end = ends.get(tracks)
  if (end === undefined) {
    // Cameras run on below what was cut of them.
    const cameras = tracks.some((track) => track.isMulticamOutput) ? multicamAngles(tracks) : []
    end = tracks.reduce((latest, track) => {
      if (cameras.includes(track)) return latest
      const last = sortedClipsOf(track).at(-1)
      return last ? Math.max(latest, clipEnd(last)) : latest
    }, 0)
    ends.set(tracks, end)
  }
  return end
}

import { getOrMake } from '@/common/basics'
import { actionWith } from '@/common/editing'
import { isMainTrack, type SpeedSettings, type TimelineTrack } from '@/common/project'

/**
 * Speeds of clips in few edits, since each looks at the whole film. That comes last: what lies over it goes along, and
 * finds its place free.
 */
export function speedEdits(tracks: readonly TimelineTrack[], speeds: ReadonlyMap<string, SpeedSettings>) {
  const alike = new Map<string, { clipIds: string[]; speed: SpeedSettings }>()
  for (const track of tracks.toSorted((a, b) => Number(isMainTrack(a)) - Number(isMainTrack(b))))
    for (const { id } of track.clips) {
      const speed = speeds.get(id)
      const key = track.id + JSON.stringify(speed)
      if (speed) getOrMake(alike, key, () => ({ clipIds: [], speed })).clipIds.push(id)
    }
  return [...alike.values()].map((payload) => actionWith('UPDATE_CLIP_SPEED', payload))
}

import { newCaptionTrack } from '@/common/captions'
import type { EditorAction } from '@/common/editing'
import { clipEnd, type TimelineClip, type TimelineTrack } from '@/common/project'

const isCaptionTrack = ({ type, name, locked }: TimelineTrack) =>
  type === 'text' && name.includes('Untertitel') && !locked

/** A caption that finds its place taken would go to the track's end, far from where it is said. */
const hasRoom = (track: TimelineTrack, clips: readonly TimelineClip[]) =>
  !track.clips.some((other) =>
    clips.some((clip) => clip.start < clipEnd(other) && other.start < clipEnd(clip)),
  )

/** Edits that lay captions on a track for them, each at its time; those of an earlier run stay as they are. */
export function placeCaptions(tracks: readonly TimelineTrack[], clips: readonly TimelineClip[]) {
  const present = tracks.find((track) => isCaptionTrack(track) && hasRoom(track, clips))
  const track = present ?? newCaptionTrack(tracks)
  const actions: EditorAction[] = clips.map((clip) => ({
    type: 'ADD_CLIP_TO_TRACK',
    payload: { trackId: track.id, clip },
  }))
  if (!present) actions.unshift({ type: 'ADD_TRACK', payload: { track, position: 0 } })
  return { trackId: track.id, actions }
}

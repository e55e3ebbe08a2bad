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

/** Captions that were made from what is said carry this in their names; those written by hand don't. */
const isMade = ({ id }: TimelineClip) => id.startsWith('cap_')

/** Edits that lay captions on a track for them, each at its time, in place of those that were made before. */
export function placeCaptions(tracks: readonly TimelineTrack[], clips: readonly TimelineClip[]) {
  const old = tracks.filter(isCaptionTrack).flatMap((track) => track.clips.filter(isMade))
  const left = tracks.map((track) => ({ ...track, clips: track.clips.filter((clip) => !old.includes(clip)) }))
  const present = left.find((track) => isCaptionTrack(track) && hasRoom(track, clips))
  const track = present ?? newCaptionTrack(tracks)
  const actions: EditorAction[] = [
    ...clips.map(
      (clip): EditorAction => ({ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip } }),
    ),
  ]
  if (old.length)
    actions.unshift({
      type: 'DELETE_SELECTED_CLIPS',
      payload: { clipIds: old.map(({ id }) => id), forceRipple: false },
    })
  if (!present) actions.unshift({ type: 'ADD_TRACK', payload: { track, position: 0 } })
  return { trackId: track.id, actions }
}

/*
 * Turns texts that an edit has put on a caption track into captions. It compares the tracks before
 * and after by id and leaves tracks that are new or whose clips are the same array as they are.
 */
import { captionLike, captionNear, isCaption, isForCaptions } from '@/common/captions'
import type { EditorState, TimelineClip } from '@/common/project'
import { mapList, mapTracks } from './find'

/** A text that somebody lays among captions is one of them, and looks like the one beside it. */
export function amongCaptions(before: EditorState, after: EditorState): EditorState {
  const known = new Map(before.tracks.map((track) => [track.id, track]))
  return mapTracks(after, (track) => {
    const was = known.get(track.id)
    if (!was || was.clips === track.clips || !isForCaptions(track)) return track
    const there = new Set(was.clips.map(({ id }) => id))
    // Ids are looked up on this track alone, so a text moved here from another track counts as
    // new.
    const isNew = (clip: TimelineClip) => clip.type === 'text' && !isCaption(clip) && !there.has(clip.id)
    const asCaption = (clip: TimelineClip): TimelineClip => {
      const near = captionNear(track.clips, clip.start)
      return near ? captionLike(clip, near) : { ...clip, isCaption: true }
    }
    return mapList(track, 'clips', (clip) => (isNew(clip) ? asCaption(clip) : clip))
  })
}

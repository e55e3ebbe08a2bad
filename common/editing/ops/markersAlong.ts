import { type EditorState, isMainTrack, type Marker } from '@/common/project'
import { whereNow } from './whereNow'

/** Whoever marks beats does so for the music, which stays where it is. */
const isOfPicture = ({ category, isChapter, label, notes, clipId }: Marker) =>
  !clipId &&
  category !== 'beat' &&
  (isChapter || category === 'chapter' || category === 'todo' || Boolean(label?.trim() || notes?.trim()))

/** Chapters, to-dos and markers that say something go with the pictures under them. */
export function markersAlong(before: EditorState, after: EditorState): EditorState {
  if (before.markers !== after.markers || !after.markers.some(isOfPicture)) return after
  const [film, now] = [before, after].map(({ tracks }) => tracks.find(isMainTrack))
  if (!film || !now || film.clips === now.clips) return after
  const where = whereNow(before, after)
  let hasMoved = false
  const markers = after.markers.map((marker) => {
    const time = isOfPicture(marker) ? Math.round(where(marker.time).time * 1e6) / 1e6 : marker.time
    if (Math.abs(time - marker.time) < 1e-6) return marker
    hasMoved = true
    return { ...marker, time }
  })
  return hasMoved ? { ...after, markers } : after
}

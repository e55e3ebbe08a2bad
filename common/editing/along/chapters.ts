import { type EditorState, leadsFilm, type Marker } from '@/common/project'
import { mapKeeping } from '../ops/find'
import { whereNow } from './whereNow'

/** Whoever marks beats does so for the music, which stays where it is. */
export const isOfPicture = ({ category, isChapter, label, notes, clipId }: Marker) =>
  !clipId &&
  category !== 'beat' &&
  (isChapter || category === 'chapter' || category === 'todo' || Boolean(label?.trim() || notes?.trim()))

/** Chapters, to-dos and markers that say something go with the pictures under them. */
export function chaptersAlong(before: EditorState, after: EditorState): EditorState {
  if (before.markers !== after.markers || !after.markers.some(isOfPicture)) return after
  const [film, now] = [before, after].map(({ tracks }) => tracks.find(leadsFilm))
  if (!film || !now || film.clips === now.clips) return after
  const where = whereNow(before, after)
  const markers = mapKeeping(after.markers, (marker) => {
    const time = isOfPicture(marker) ? Math.round(where(marker.time).time * 1e6) / 1e6 : marker.time
    return Math.abs(time - marker.time) < 1e-6 ? marker : { ...marker, time }
  })
  return markers === after.markers ? after : { ...after, markers }
}

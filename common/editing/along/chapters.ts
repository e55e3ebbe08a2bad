import { countPassing } from '@/common/basics'
import {
  type EditorState,
  inTimeOrder,
  isSameTime,
  leadsFilm,
  type Marker,
  SAME_TIME_S,
  type TimelineTrack,
} from '@/common/project'
import { mapList } from '../ops/find'
import { whereNow } from './whereNow'

/** Whoever marks beats does so for the music, which stays where it is. */
export const isOfPicture = ({ category, isChapter, label, notes, clipId }: Marker) =>
  !clipId &&
  category !== 'beat' &&
  (isChapter || category === 'chapter' || category === 'todo' || Boolean(label?.trim() || notes?.trim()))

/** Where a picture begins now that began at a time: a chapter at a cut stays there when that is moved. */
function cutNow(film: TimelineTrack, now: TimelineTrack): (time: number) => number | undefined {
  const pictures = inTimeOrder(film.clips)
  const starts = new Map(now.clips.map(({ id, start }) => [id, start]))
  return (time) => {
    const picture = pictures[countPassing(pictures, ({ start }) => start < time + SAME_TIME_S) - 1]
    return picture && isSameTime(picture.start, time) ? starts.get(picture.id) : undefined
  }
}

/**
 * Chapters, to-dos and markers that say something go with the pictures under them; where an edit leaves all that lies in
 * the film, those at a cut still go with that.
 */
export function chaptersAlong(before: EditorState, after: EditorState, leavesOthers = false): EditorState {
  if (before.markers !== after.markers || !after.markers.some(isOfPicture)) return after
  const [film, now] = [before, after].map(({ tracks }) => tracks.find(leadsFilm))
  if (!film || !now || film.clips === now.clips) return after
  const where = leavesOthers ? (time: number) => ({ time }) : whereNow(before, after)
  const cut = cutNow(film, now)
  return mapList(after, 'markers', (marker) => {
    const place = isOfPicture(marker) ? (cut(marker.time) ?? where(marker.time).time) : marker.time
    const time = Math.round(place * 1e6) / 1e6
    return Math.abs(time - marker.time) < 1e-6 ? marker : { ...marker, time }
  })
}

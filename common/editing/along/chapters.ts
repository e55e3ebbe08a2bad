import { byId, countPassing, getOrMake, millionths } from '@/common/basics'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  isSameTime,
  leadsFilm,
  type Marker,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { shallowEqual } from '@/common/store'
import { momentsOf } from '../ops/moments'
import { isMusic } from '../ops/voices'
import { stretchesOf } from './volumes'
import { whereNow } from './whereNow'

/** Whoever marks beats does so for the music. */
export const isOfPicture = ({ category, isChapter, label, notes, clipId }: Marker) =>
  !clipId &&
  category !== 'beat' &&
  (isChapter || category === 'chapter' || category === 'todo' || Boolean(label?.trim() || notes?.trim()))

/** Where a moment lies now whose picture began then or runs the other way: a chapter at a cut stays there. */
function ownPlace(film: TimelineTrack, now: TimelineTrack, fps: number) {
  const pictures = inTimeOrder(film.clips)
  const known = byId(now.clips)
  return (time: number) => {
    const picture = pictures[countPassing(pictures, ({ start }) => start < time + SAME_TIME_S) - 1]
    const is = picture && known.get(picture.id)
    if (!is || isSameTime(picture.start, time)) return is?.start
    if (time > clipEnd(picture) - SAME_TIME_S || !picture.isReversed === !is.isReversed) return undefined
    // A picture that ended then begins there.
    const place = momentsOf(is).toTimes(momentsOf(picture).toMedium(time - picture.start))[0]!
    return is.start + Math.max(0, place - 1 / fps)
  }
}

/** Where the beats of a song are heard now that was cut or moved with the film; null for those that were cut out. */
function beatsNow(before: EditorState, after: EditorState): (time: number) => number | null {
  const now = byId(after.tracks)
  const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
  const rows = before.tracks.flatMap((track) => {
    const is = now.get(track.id)
    const clips = track.clips.filter(({ id, type }) => type === 'audio' && !led.has(id))
    return is && is.clips !== track.clips && clips.length > 0 ? { track, clips, is } : []
  })
  const leftOf = new Map<TimelineTrack, ReturnType<typeof stretchesOf>>()
  return (time) => {
    const isAt = (start: number, end: number) => start < time + SAME_TIME_S && time + SAME_TIME_S < end
    const isUnder = (clip: Pick<TimelineClip, 'start' | 'duration'>) => isAt(clip.start, clipEnd(clip))
    const row = rows.find(({ clips, track }) => clips.some((clip) => isUnder(clip) && isMusic(clip, track)))
    const left = row ? getOrMake(leftOf, row.track, () => stretchesOf(row, row.is)) : []
    const own = left.find(({ from, to }) => isAt(from, to))
    return own ? own.place(time) : left.some((stretch) => isUnder(stretch.now)) ? null : time
  }
}

/**
 * Chapters, to-dos and markers that say something go with the pictures under them; where an edit leaves all that lies in
 * the film, those at a cut still go with that.
 */
export function chaptersAlong(before: EditorState, after: EditorState, leavesOthers = false): EditorState {
  if (before.markers !== after.markers || after.markers.length === 0) return after
  const [film, now] = [before, after].map(({ tracks }) => tracks.find(leadsFilm))
  if (!film || !now || film.clips === now.clips) return after
  const where = leavesOthers ? (time: number) => ({ time }) : whereNow(before, after)
  const own = ownPlace(film, now, after.fps)
  const beat = beatsNow(before, after)
  const placeOf = ({ time, clipId }: Marker) => (clipId ? time : beat(time))
  // Of several that meet at a cut the last one counts, which is that of the picture there.
  const known = after.markers.toSorted((a, b) => a.time - b.time)
  const markers = known.flatMap((marker) => {
    const place = isOfPicture(marker) ? (own(marker.time) ?? where(marker.time).time) : placeOf(marker)
    if (place === null) return []
    const time = millionths(place)
    return Math.abs(time - marker.time) < 1e-6 ? marker : { ...marker, time }
  })
  return shallowEqual(markers, known) ? after : { ...after, markers }
}

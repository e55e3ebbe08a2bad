import { isNumber, isRecord } from '@/common/basics'
import {
  allClips,
  type EditorAction,
  heldClips,
  isBoundToPicture,
  isOnlyMoved,
  placesAlong,
  quotedClip,
  whereNow,
} from '@/common/editing'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  clipsById,
  type EditorState,
  findClip,
  isFreeDurationClip,
  isOfClip,
  isPieceOf,
  isSameTime,
  leadsFilm,
  type TimelineClip,
  takeOf,
  trackEnd,
} from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import { describeChanges } from './changeLines'
import { clipsCutBy } from './places'
import { JUST_BEFORE_S, rowOf } from './replyTimes'
import type { FilmTime, ToolInput } from './types'
import { type View, viewOf } from './view'

interface Change {
  before: EditorState
  after: EditorState
  actions: readonly EditorAction[]
}

/** A call that waits for the user's word. It is made anew on the film of that moment. */
export interface PlannedCall {
  name: string
  input: ToolInput
  /** What it does, for people. */
  label: string
  /** What it makes has the same ids each time, so that later calls find it. */
  ids: string
  /** What it made of the film: a function, so that no chat stores or sends whole films. */
  film?: () => Change
  /** Where the playhead stood and what was selected: that is what many calls mean. Older chats don't know it. */
  view?: View
}

export const plannedCall = (
  { name, input }: Pick<PlannedCall, 'name' | 'input'>,
  ids: string,
  film: Change,
): PlannedCall => ({
  name,
  input,
  label: describeChanges(film.actions, film.before).join(', '),
  ids,
  film: () => film,
  view: viewOf(film.before),
})

/** What a call has laid beside the pictures; nothing where it has put its clips among them. */
function laidBeside({ before, after }: Change) {
  const old = allClips(before.tracks)
  const known = new Set(old.map(({ id }) => id))
  const isAdded = ({ id }: TimelineClip) => !known.has(id) && !old.some((clip) => isPieceOf(id, clip.id))
  const tracks = after.tracks.map((track) => ({ ...track, clips: track.clips.filter(isAdded) }))
  const laid = tracks.filter(({ clips }) => clips.length > 0)
  return laid.some(leadsFilm) ? [] : laid
}

/**
 * Where the times of a planned call lie in the film of now, by the pictures that they were meant for; null where those
 * are gone.
 */
export function timesNow({ input, film }: PlannedCall, now: EditorState) {
  if (!film) return null
  const { before, after, actions } = film()
  const where = whereNow(before, now)
  const [row, rowNow] = [rowOf(before), rowOf(now)]
  const end = trackEnd({ clips: row })
  /** How much later the film ends now. */
  const behind = trackEnd({ clips: rowNow }) - end
  const isLeft = (picture: TimelineClip) => rowNow.some((clip) => isOfClip(clip.id, picture.id))
  const over = (time: number) => {
    const picture = row.find((clip) => clip.start <= time && time < clipEnd(clip))
    const { time: found, isThere } = where(time)
    return !picture || (isThere && isLeft(picture)) ? found : null
  }
  const justBefore = (time: number) => {
    const found = over(time - JUST_BEFORE_S)
    return found === null ? null : found + JUST_BEFORE_S
  }
  /** The moment of a picture in whose place it begins now. */
  const cutOf = (picture: TimelineClip | undefined, time: number) => {
    const { time: found } = where(time)
    const there = rowNow.find((clip) => isSameTime(clip.start, found))
    return picture && there && isOfClip(there.id, picture.id) ? found : null
  }
  const laid = laidBeside(film())
  const [clip] = laid.flatMap(({ clips }) => clips)
  /** The only picture that a clip lies over. */
  const pictureOf = (one: TimelineClip) =>
    row.find((picture) => one.start >= picture.start && clipEnd(one) <= clipEnd(picture))
  /** Words and pictures go with the one that they begin over, but for those of the whole film. */
  const startOf = (one: TimelineClip) => {
    if (row.length > 0 && one.start > end - CUT_TOLERANCE_S) return one.start + behind
    const own = pictureOf(one)
    if (one.type !== 'audio')
      return own || one.start > CUT_TOLERANCE_S ? (over(one.start) ?? cutOf(own, one.start)) : one.start
    if (own && !isLeft(own)) return null
    // The editor knows which sounds belong to their pictures.
    const place = placesAlong('words', after, { ...now, tracks: [...now.tracks, ...laid] }).get(one.id)
    const hasStayed = place && isSameTime(place.start, one.start) && isSameTime(place.duration, one.duration)
    return hasStayed ? null : place === undefined ? one.start : (place?.start ?? null)
  }
  const start = clip && startOf(clip)
  if (start === null) return null
  const by = clip && start! - clip.start
  if (clip && start! > timelineEnd(now.tracks) && clip.start <= timelineEnd(before.tracks)) return null
  const [named, namedNow] = [before, now].map(({ tracks }) => findClip(tracks, input.clipId)?.clip)
  /** Moves of what lies over many pictures, such as music that gets quieter from one of them on. */
  const moved = isRecord(input.value) && named && named.start === namedNow?.start ? input.value : {}
  const hasPassed = (time: number) =>
    !isSameTime(over(named!.start + time) ?? Number.NaN, named!.start + time)
  if ([moved.start, moved.end].filter(isNumber).some(hasPassed)) return null
  const put = (time: number) => {
    if (by !== undefined) return time + by
    // The beginning and the end of the film are those of now.
    const isAdded = row !== rowOf(after)
    if (isAdded && time > end - CUT_TOLERANCE_S) return time + behind
    if (!isAdded || actions.some(({ type }) => type === 'OVERWRITE_FROM_SOURCE')) return over(time)
    if (time < CUT_TOLERANCE_S) return time
    return over(time) ?? justBefore(time) ?? where(time).time
  }
  const own = clip ?? findClip(after.tracks, input.clipId)?.clip
  const isOfFilm = own && !rowOf(after).includes(own) && (own.start < CUT_TOLERANCE_S || !pictureOf(own))
  const longer = isOfFilm && isSameTime(clipEnd(own), end) ? behind - (by ?? 0) : 0
  /** Sounds and films may have nothing more to play. */
  const more = own && isFreeDurationClip(own) ? longer : Math.min(0, longer)
  const times: Record<FilmTime, (time: number) => number | null> = {
    put,
    from: over,
    to: (time) => (clip ? put(time)! + more : justBefore(time)),
    length: (time) => (time + more > 0 ? time + more : null),
    inClip: (time) => (named && namedNow ? time + namedNow.start - named.start : over(time)),
  }
  return (kind: FilmTime, time: number) => times[kind](time)
}

/** The clips at whose beginning, or else end, transitions are set. */
const joinedBy = (actions: readonly EditorAction[]) =>
  actions.flatMap(({ type, payload }) =>
    type === 'ADD_TRANSITION' ? (payload.clipBId ?? payload.clipAId ?? []) : [],
  )

/** Pictures and their sounds that a call was to cut or take away, and that somebody has locked since. */
function lockedSince({ before, after }: Change, now: EditorState) {
  const [held, left] = [heldClips(now.tracks), clipsById(after.tracks)]
  return allClips(before.tracks)
    .filter(({ id, duration }) => held.has(id) && left.get(id)?.duration !== duration)
    .filter((clip) => rowOf(before).includes(clip) || isBoundToPicture(before, clip))
}

/** What a planned call would cut or join by now that it was not meant for, or that somebody has cut or locked since. */
export function cutSince({ film, label }: PlannedCall, actions: readonly EditorAction[], now: EditorState) {
  if (!film) return []
  const { before, actions: planned } = film()
  const joined = joinedBy(planned)
  if (joinedBy(actions).some((id) => !joined.some((one) => isOfClip(id, one)))) return [label]
  const locked = lockedSince(film(), now)
  if (locked.length > 0) return locked.map((clip) => `${quotedClip(clip)} ist inzwischen gesperrt`)
  const then = allClips(before.tracks)
  const meant = new Set(clipsCutBy(planned, before))
  const payloads = actions.map(({ payload }) => payload).filter(isRecord)
  // Music and the like only become shorter.
  const goesOn = ({ start, duration }: TimelineClip) =>
    payloads.every(({ inTime, outTime }) => start < Number(inTime) && start + duration > Number(outTime))
  return clipsCutBy(actions, now).flatMap((id) => {
    const { clip, track } = findClip(now.tracks, id)!
    const old = then.find((one) => isOfClip(id, one.id))
    if (!old || !meant.has(old.id))
      return !leadsFilm(track) && goesOn(clip)
        ? []
        : `${quotedClip(clip)} liegt inzwischen dort, wo geschnitten wird`
    const { mediaId, url, path } = takeOf(clip) === takeOf(old) ? clip : old
    const isSame = isOnlyMoved({ ...old, mediaId, url, path }, clip)
    const isCut = !isSame && payloads.some(({ clipId }) => clipId === id)
    return isCut ? `${quotedClip(clip)} wurde inzwischen geändert` : []
  })
}

import { getOrMake, pick } from '@/common/basics'
import { changeTimed, keyedTimes, type ListChange, pieceOf, sourceWaysOf } from '@/common/editing'
import {
  areOfOneClip,
  type Composition,
  clipFieldsWhere,
  isFreeDurationClip,
  isMainTrack,
  isPieceOf,
  isRemapped,
  isSameTime,
  SAME_TIME_S,
  sourceRange,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { playedSourceLength, sourceRangeOf, withSourceRange } from '@/common/speed'
import { type Change, changeBetween, changed, mapParts, withoutFields } from './changes'
import { clipChanges, clipsInWork, idsOf } from './clips'
import { orderOfPast } from './order'
import { unsaidIn } from './words'

interface Place {
  composition: string
  track: string
  clip: TimelineClip
}

function placesOf(compositions: readonly Composition[], ids: { has(id: string): boolean }) {
  const places = new Map<string, Place>()
  for (const { id: composition, tracks } of compositions)
    for (const { id: track, clips } of tracks)
      for (const clip of clips) if (ids.has(clip.id)) places.set(clip.id, { composition, track, clip })
  return places
}

const isSamePlace = (a: Place, b: Place) => a.composition === b.composition && a.track === b.track

/** The clip that a new one goes with: what it is cut from or joined of, or what it lies over or behind. */
function leaderOf({ composition, clip }: Place, compositions: readonly Composition[]) {
  const tracks = compositions.find(({ id }) => id === composition)?.tracks ?? []
  return (
    tracks.flatMap(({ clips }) => clips).find(({ id }) => areOfOneClip(clip.id, id)) ??
    tracks
      .find(isMainTrack)
      ?.clips.filter(({ id, start }) => id !== clip.id && start <= clip.start)
      .toSorted((a, b) => b.start - a.start)[0]
  )
}

const LOOKS = clipFieldsWhere('of', 'inside')

/** What somebody has cut from a clip, cut at the same pictures from that one as it was in the past. */
function pieceOfPast(piece: TimelineClip, was?: TimelineClip, then?: TimelineClip): TimelineClip {
  if (!was || !then || was === then || !isPieceOf(piece.id, was.id)) return piece
  const isSameFile = was.mediaId === then.mediaId
  const [now, past] = [was, then].map(sourceWaysOf)
  const begins = sourceRangeOf(piece).in
  const from = isFreeDurationClip(piece) || isRemapped(piece) ? piece.start - was.start : now!.toClip(begins)
  // What was put in lies elsewhere in the clip than it says, and so does all behind it.
  if (from < 0 || Math.abs(now!.toSource(from) - begins) > SAME_TIME_S) {
    const looks = changeBetween(pick(was, LOOKS), pick(then, LOOKS)) ?? {}
    return isSameFile && was.duration === then.duration ? changed(piece, looks) : piece
  }
  const timeThen = (time: number) => {
    if (time < SAME_TIME_S) return 0
    if (time > was.duration - SAME_TIME_S) return then.duration
    return isSameFile ? past!.toClip(now!.toSource(time)) : (time / was.duration) * then.duration
  }
  const [first = 0, last = 0] = [from, from + piece.duration].map(timeThen)
  if (first < 0 || last <= first || last > then.duration) return piece
  const cut = pieceOf(then, first, last, piece.id)
  const further = changeBetween(pieceOf(was, from, from + piece.duration, piece.id), piece) ?? {}
  return { ...changed(cut, further, piece), start: piece.start - from + first }
}

const TIES = (['leader', 'neighbour', 'matte', 'owner', 'partner'] as const).map((tie) =>
  clipFieldsWhere('ties', tie),
)

/** Ties of a clip that were others in the past, where somebody has only cut or deleted what it is tied to by now. */
function tiesOfPast(then: TimelineClip, was: TimelineClip, gone: readonly string[]): Partial<TimelineClip> {
  const own = TIES.filter((names) => {
    const now = JSON.stringify(pick(was, names))
    return gone.some((id) => now.includes(`"${id}"`)) && now !== JSON.stringify(pick(then, names))
  })
  return Object.fromEntries(own.flat().map((name) => [name, then[name]]))
}

/** A clip that was longer or shorter in the past lasts as long there as what it plays by now, at the pace that it has. */
function lengthInPast(clip: TimelineClip, then: TimelineClip, was: TimelineClip, is: TimelineClip): number {
  if (then.duration === was.duration || then.mediaId !== was.mediaId) return clip.duration
  const like = clip.speed === then.speed && clip.timeRemap === then.timeRemap ? then : is
  const [played = 0, known = 0] = [clip, like].map((one) => (one.outPoint ?? 0) - (one.inPoint ?? 0))
  return played > 0 && known > 0 ? (played / known) * like.duration : clip.duration
}

const paceOf = (clip: TimelineClip) => playedSourceLength(clip) / clip.duration || 1

/** Whoever trims the beginning of a clip, or gives it another pace, moves all that has its time in it. */
export function withMovedTimes(was: TimelineClip, is: TimelineClip): (clip: TimelineClip) => TimelineClip {
  const [times, now] = [keyedTimes(was), keyedTimes(is)]
  const by = paceOf(was) / paceOf(is)
  const timeOf = (time: number) => (now[0] ?? 0) + (time - (times[0] ?? 0)) * by
  const isMoved =
    (was.duration !== is.duration || isSameTime(times[0] ?? 0, now[0] ?? 0)) &&
    times.length === now.length &&
    times.every((time, at) => isSameTime(timeOf(time), now[at]!))
  if (!isMoved) return (clip) => clip
  const places = new Map(times.map((time, at) => [time, now[at]!]))
  const along: ListChange = (list) =>
    list.map((entry) => ({ ...entry, time: places.get(entry.time) ?? timeOf(entry.time) }))
  return (clip) => changeTimed(clip, along)
}

/** What is trimmed of one file is the same stretch of the clip in another. */
function stretchInPast(then: TimelineClip, was: TimelineClip, is: TimelineClip) {
  const [now, past] = [was, then].map(sourceWaysOf)
  const from = now!.toClip(sourceRangeOf(is).in)
  const to = is.duration === was.duration ? from + then.duration : now!.toClip(sourceRangeOf(is).out)
  return sourceRange(past!.toSource(from), past!.toSource(to))
}

function editedThen(then: TimelineClip, was: TimelineClip, is: TimelineClip, gone: readonly string[]) {
  const along = withMovedTimes(was, is)
  const next = changed(along(then), changeBetween(along(was), is) ?? {}, is)
  const ties = gone.length > 0 && tiesOfPast(then, was, gone)
  const ofOtherFile = next.mediaId !== is.mediaId && stretchInPast(then, was, is)
  const edited = { ...next, ...ties, ...ofOtherFile, duration: lengthInPast(next, then, was, is) }
  // Where both have cut off the same beginning, only the end is told as changed.
  return edited.inPoint! > edited.outPoint! ? withSourceRange(edited) : edited
}

type Lists = Record<
  string,
  Record<string, { inside: Record<string, Change>; removed: string[]; order?: string[] }>
>

/** Changes of compositions that change only the clips on some of their tracks. */
const changeOfClips = (lists: Lists): Change => ({
  inside: Object.fromEntries(
    Object.entries(lists).map(([id, tracks]) => {
      const inside = Object.entries(tracks).map(([track, clips]) => [track, { inside: { clips } }])
      return [id, { inside: { tracks: { inside: Object.fromEntries(inside) } } }]
    }),
  ),
})

/** With the tracks that get a clip and aren't there yet, empty. */
function withTracks(there: readonly Composition[], lists: Lists, now: readonly Composition[]) {
  const all = [...there]
  for (const composition of now) {
    const { id, tracks } = composition
    const at = all.findIndex((other) => other.id === id)
    const known = all[at]?.tracks ?? []
    const lacking = tracks.filter(
      (track) => lists[id]?.[track.id] && !known.some((one) => one.id === track.id),
    )
    const next = [...known, ...lacking.map((track) => ({ ...track, clips: [] }))]
    if (lacking.length > 0)
      all.splice(at < 0 ? all.length : at, 1, { ...(all[at] ?? composition), tracks: next })
  }
  return all
}

/**
 * What somebody else's change of the compositions makes of them as they were in the past. Clips count by themselves,
 * wherever they lay then, and the tracks that they came to later come along: undo would take that work away.
 */
export function changeOfPast(present: readonly Composition[], change: Change) {
  const touched = clipChanges({ inside: { compositions: change } })
  const now = changed(present, change)
  // In the past they may stand at another sentence.
  for (const id of unsaidIn(now)) if (touched.get(id)?.to === null) touched.delete(id)
  const [before, after] = [placesOf(present, touched), placesOf(now, touched)]
  const leaders = new Map(
    [...after].flatMap(([id, is]): [string, TimelineClip][] => {
      const was = before.get(id)
      const leader = was && isSamePlace(was, is) ? undefined : leaderOf(is, present)
      return leader ? [[id, leader]] : []
    }),
  )
  const inOrder = orderOfPast(present, now, ({ tracks }) => tracks)
  const gone = [...before.keys()].filter((id) => !after.has(id))
  /** What new clips were cut from, or joined of. */
  const origins = new Map(
    [...after.keys()]
      .filter((id) => !before.has(id))
      .map((id) => [id, gone.filter((other) => areOfOneClip(id, other))]),
  )
  const known = new Set([...touched.keys(), ...idsOf(present)])
  /** What only the past has of the clips that are new now: as they were before they were cut, or joined again. */
  const otherForms = {
    has: (id: string) => !known.has(id) && [...origins.keys()].some((other) => areOfOneClip(id, other)),
  }
  const wanted = new Set([...touched.keys(), ...[...leaders.values()].map(({ id }) => id)])
  const films = new Set(now.flatMap(({ tracks }) => tracks.filter(isMainTrack).map(({ id }) => id)))
  // What is only laid elsewhere lies where its user wants it; in a film it lies among others.
  const isOnlyLaid =
    clipsInWork({ inside: { compositions: change } }).length === 0 &&
    ![...after.values()].some(({ track }) => films.has(track))
  const edited = new Map<TimelineClip, TimelineClip>()
  /** Steps of the history share most of their clips, and go on doing so. */
  const withEdit = (clip: TimelineClip, was: TimelineClip, is: TimelineClip) =>
    getOrMake(edited, clip, () => {
      const next = clip === was ? is : editedThen(clip, was, is, gone)
      const start = clip.start + is.start - was.start
      return isOnlyLaid || next.start === start ? next : { ...next, start }
    })
  const orderOn = ({ composition, track }: Place) =>
    now
      .find(({ id }) => id === composition)
      ?.tracks.find(({ id }) => id === track)
      ?.clips.map(({ id }) => id)
  // A new track with clips on it comes with those that the past has.
  const rest =
    mapParts(change, ['*', 'tracks', '*'], (part) =>
      'to' in part && (part.to as TimelineTrack).clips.length > 0
        ? null
        : withoutFields(part, (field) => field === 'clips'),
    ) ?? {}

  return (past: readonly Composition[]): Composition[] => {
    const places = placesOf(past, wanted)
    const forms = [...placesOf(past, otherForms)]
    const lists: Lists = {}
    const listOf = ({ composition, track }: Place) => {
      lists[composition] ??= {}
      return (lists[composition][track] ??= { inside: {}, removed: [] })
    }
    const add = (place: Place, clip: TimelineClip) => {
      const list = listOf(place)
      const leader = leaders.get(clip.id)
      const by = leader ? (places.get(leader.id)?.clip.start ?? leader.start) - leader.start : 0
      const start = place.clip.start + by
      list.inside[clip.id] = { to: clip.start === start ? clip : { ...clip, start } }
      list.order ??= orderOn(place)
    }
    for (const id of touched.keys()) {
      const [was, is, then] = [before.get(id), after.get(id), places.get(id)]
      const stays = was && is && isSamePlace(was, is)
      if (then && !stays) listOf(then).removed.push(id)
      const from = origins.get(id)
      if (is && from) {
        const same = forms.filter(([other]) => areOfOneClip(id, other))
        // It was still in one with the rest.
        if (same.some(([whole]) => isPieceOf(id, whole))) continue
        for (const [piece, place] of same) listOf(place).removed.push(piece)
        // A piece of what wasn't there yet wasn't there either.
        const wasThere = from.length === 0 || from.some((origin) => places.has(origin))
        const [whole = ''] = from
        const clip = pieceOfPast(is.clip, before.get(whole)?.clip, places.get(whole)?.clip)
        if (then || same.length > 0 || wasThere) add({ ...is, clip }, clip)
      } else if (is && was && then) {
        const clip = withEdit(then.clip, was.clip, is.clip)
        if (stays) listOf(then).inside[id] = { to: clip }
        else add(is, clip)
      }
    }
    const ordered = inOrder(past)
    const all = withTracks(changed(past, rest, now), lists, now).map((one) =>
      change.inside?.[one.id] ? { ...one, tracks: ordered(one.tracks, one.id) } : one,
    )
    return changed(all, changeOfClips(lists))
  }
}

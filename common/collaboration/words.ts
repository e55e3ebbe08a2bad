import {
  chaptersAlong,
  goesWithPicture,
  isSyncLocked,
  mapKeeping,
  mapList,
  placesAlong,
} from '@/common/editing'
import {
  type Composition,
  clipsById,
  createEditorState,
  type EditorState,
  isMainTrack,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import type { SharedContent } from './changes'
import { idsOf } from './clips'
import { leadingTrack, withEachClip, withTimes } from './room'

/** Tells titles, captions and voices that go with their pictures by themselves. */
export function wordsOf(state: EditorState) {
  const led = new Set(state.linkedPairs.map(({ audioClipId }) => audioClipId))
  return (track: TimelineTrack): readonly TimelineClip[] =>
    isMainTrack(track) || !isSyncLocked(state, track)
      ? []
      : track.clips.filter((clip) => goesWithPicture(clip) && !led.has(clip.id))
}

/** Captions of sentences that were cut away; a teaser may say them, too. */
export const unsaidIn = (compositions: readonly Composition[]) =>
  compositions.flatMap(({ tracks }) => tracks.flatMap(({ unsaid = [] }) => unsaid.map(({ id }) => id)))

/** Where the words and chapters of one version begin in another one, each beside its picture, and which have lost that. */
function placesIn(state: EditorState, from: Composition, to: Composition) {
  const [then, markers] = [clipsById(from.tracks), from.markers ?? []]
  const places = new Map<string, number>()
  const words = new Set(to.tracks.flatMap(wordsOf(state)))
  const asOld = (clip: TimelineClip) => {
    const old = then.get(clip.id)
    if (!old || !words.has(clip) || !isSameTime(old.duration, clip.duration)) return clip
    places.set(clip.id, old.start)
    return old
  }
  const tracks = mapKeeping(to.tracks, (track) => mapList(track, 'clips', asOld))
  const [was, is] = [
    { ...state, tracks: from.tracks, markers },
    { ...state, tracks, markers },
  ]
  const moved = placesAlong('hand', was, is)
  for (const [id, place] of moved) if (place && places.has(id)) places.set(id, place.start)
  for (const { id, time } of chaptersAlong(was, is).markers) places.set(id, time)
  return { places, isLost: (id: string) => moved.get(id) === null }
}

/**
 * What somebody else has done to the film moves what lies beside its pictures in the past, too. What the other has laid
 * somewhere (`here` and `now` are what that has seen) lies over the same pictures there.
 */
export function wordsOfPast(state: EditorState, here: readonly Composition[], now: readonly Composition[]) {
  const find = (all: readonly Composition[], { id }: Composition) => all.find((one) => one.id === id)
  const laid = new Map(
    now.map((is) => {
      const was = find(here, is)
      const along = was && placesIn(state, was, is)
      const words = is.tracks.flatMap(wordsOf(state)).map(({ id, start }) => ({ id, time: start }))
      const isLaid = ({ id, time }: { id: string; time: number }) =>
        !isSameTime(along?.places.get(id) ?? Number.NaN, time)
      const ids = new Set([...words, ...(is.markers ?? [])].filter(isLaid).map(({ id }) => id))
      return [is.id, { is, ids }]
    }),
  )
  const common = idsOf(here)
  for (const id of unsaidIn(now)) common.delete(id)
  return (past: readonly Composition[], next: readonly Composition[], rest: EditorState): Composition[] =>
    next.map((edited) => {
      const [old, present] = [find(past, edited), laid.get(edited.id)]
      if (!old || !present) return edited
      const own = placesIn(rest, old, edited)
      const theirs = present.ids.size > 0 ? placesIn(rest, present.is, edited) : own
      // What went with a picture doesn't come back without it.
      const there = withEachClip(edited, (clip) => (own.isLost(clip.id) && !common.has(clip.id) ? [] : clip))
      return withTimes(there, (id, time) => (present.ids.has(id) ? theirs : own).places.get(id) ?? time)
    })
}

/** A film that two have cut at once, with the words of the common one beside their pictures where these lie now. */
export function wordsBesideFilm(
  content: SharedContent,
  { compositions: common = [] }: SharedContent,
  film: readonly Composition[],
  isOnlyMoved: (clipId: string) => boolean,
): Composition[] {
  const state = { ...createEditorState(), ...content }
  const led = new Set(state.linkedPairs.map(({ audioClipId }) => audioClipId))
  return film.map((composition) => {
    const was = common.find(({ id }) => id === composition.id)
    if (!was) return composition
    const then = clipsById(was.tracks)
    const asTheirs = (clip: TimelineClip) =>
      (!led.has(clip.id) && isOnlyMoved(clip.id) && then.get(clip.id)) || clip
    const film = leadingTrack(composition)
    const tracks = mapKeeping(composition.tracks, (track) =>
      track === film ? track : mapList(track, 'clips', asTheirs),
    )
    const laid = { ...composition, tracks }
    const isStill = ({ id, start, duration }: TimelineClip) =>
      isSameTime(then.get(id)?.start ?? Number.NaN, start) && isSameTime(then.get(id)!.duration, duration)
    // Pictures that only leave gaps take nothing along.
    if (film?.clips.every(isStill)) return laid
    const clips = placesAlong('hand', { ...state, tracks: was.tracks }, { ...state, tracks })
    return withEachClip(laid, (clip) => clips.get(clip.id) ?? clip)
  })
}

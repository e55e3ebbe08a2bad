import { alongByHand, goesWithPicture, markersAlong } from '@/common/editing'
import {
  type Composition,
  clipsById,
  createEditorState,
  type EditorState,
  isMainTrack,
  isSameTime,
} from '@/common/project'
import type { SharedContent } from './changes'

/** Titles, captions, voices and chapters that pictures have left behind between two versions, as they lie beside them. */
function leftBehind(state: EditorState, from: Composition, to: Composition) {
  const markers = from.markers ?? []
  const [was, is] = [from, to].map(({ tracks }) => ({ ...state, tracks, markers }))
  const now = new Map(to.markers?.map(({ id, time }) => [id, time]))
  const moved = markersAlong(was!, is!).markers.filter(
    (marker, i) => marker !== markers[i] && now.get(marker.id) === markers[i]!.time,
  )
  return { clips: alongByHand(was!, is!), markers: new Map(moved.map((marker) => [marker.id, marker])) }
}

/** A version with some of its titles, captions and voices where they lay in another one. */
function withWordsOf(from: Composition, to: Composition, isMeant: (id: string) => boolean): Composition {
  const then = new Map(from.tracks.flatMap(({ clips }) => clips.map((clip) => [clip.id, clip])))
  const tracks = to.tracks.map((track) => ({
    ...track,
    clips: track.clips.map((clip) => {
      const old = !isMainTrack(track) && isMeant(clip.id) && then.get(clip.id)
      return old && old.duration === clip.duration && goesWithPicture(clip, track)
        ? { ...clip, start: old.start }
        : clip
    }),
  }))
  return { ...to, tracks }
}

/**
 * What somebody else has done to the film moves what lay beside its pictures in the past, too. What the other has left
 * where it was (`here` and `now` are what that has seen) stays there.
 */
export function wordsOfPast(state: EditorState, here: readonly Composition[], now: readonly Composition[]) {
  const find = (all: readonly Composition[], { id }: Composition) => all.find((one) => one.id === id)
  const stays = new Map(
    now.flatMap((is) => {
      const was = find(here, is)
      if (!was) return []
      const starts = new Map(is.tracks.flatMap(({ clips }) => clips.map(({ id, start }) => [id, start])))
      const along = leftBehind(
        state,
        was,
        withWordsOf(was, is, () => true),
      ).clips
      const went = new Set(
        [...along].flatMap(([id, place]) =>
          place && isSameTime(place.start, starts.get(id) ?? Number.NaN) ? id : [],
        ),
      )
      return [[is.id, { ...leftBehind(state, was, is), went }]]
    }),
  )
  return (past: readonly Composition[], next: readonly Composition[], rest: EditorState): Composition[] =>
    next.map((edited) => {
      const [old, left] = [find(past, edited), stays.get(edited.id)]
      if (!old || !left) return edited
      const composition = withWordsOf(old, edited, (id) => left.went.has(id))
      const { clips, markers } = leftBehind(rest, old, composition)
      if (clips.size === 0 && markers.size === 0) return composition
      return {
        ...composition,
        tracks: composition.tracks.map((track) =>
          track.clips.some(({ id }) => clips.has(id))
            ? {
                ...track,
                clips: track.clips.map((clip) => (!left.clips.has(clip.id) && clips.get(clip.id)) || clip),
              }
            : track,
        ),
        ...(composition.markers && {
          markers: composition.markers.map(
            (marker) => (!left.markers.has(marker.id) && markers.get(marker.id)) || marker,
          ),
        }),
      }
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
    const tracks = composition.tracks.map((track) => ({
      ...track,
      clips: track.clips.map((clip) => {
        const isWords = !isMainTrack(track) && !led.has(clip.id) && goesWithPicture(clip, track)
        return (isWords && isOnlyMoved(clip.id) && then.get(clip.id)) || clip
      }),
    }))
    const { clips } = leftBehind(state, was, { ...composition, tracks })
    return {
      ...composition,
      tracks: tracks.map((track) => ({
        ...track,
        clips: track.clips.flatMap((clip) => {
          const place = clips.get(clip.id)
          return place === null ? [] : (place ?? clip)
        }),
      })),
    }
  })
}

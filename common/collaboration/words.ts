import { alongByHand, goesWithPicture, markersAlong } from '@/common/editing'
import {
  type Composition,
  clipsById,
  createEditorState,
  type EditorState,
  isMainTrack,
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

/**
 * What somebody else has done to the film moves what lay beside its pictures in the past, too. What the other has left
 * where it was (`here` and `now` are what that has seen) stays there.
 */
export function wordsOfPast(state: EditorState, here: readonly Composition[], now: readonly Composition[]) {
  const find = (all: readonly Composition[], { id }: Composition) => all.find((one) => one.id === id)
  const stays = new Map(
    now.flatMap((is) => {
      const was = find(here, is)
      return was ? [[is.id, leftBehind(state, was, is)]] : []
    }),
  )
  return (past: readonly Composition[], next: readonly Composition[], rest: EditorState): Composition[] =>
    next.map((composition) => {
      const [old, left] = [find(past, composition), stays.get(composition.id)]
      if (!old || !left) return composition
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

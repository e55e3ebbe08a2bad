import { alongByHand, markersAlong } from '@/common/editing'
import type { Composition, EditorState } from '@/common/project'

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

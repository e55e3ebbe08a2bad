import { clipEnd, type EditorState, isDrawn, leadsFilm } from '@/common/project'
import { onFrame } from '@/common/time'

type Film = Pick<EditorState, 'tracks' | 'fps'>

export function edgeBeside({ tracks, fps }: Film, time: number): number | undefined {
  const film = tracks.find(leadsFilm) ?? tracks.findLast(isDrawn)
  const edges = (film?.clips ?? []).flatMap((clip) => [clip.start, clipEnd(clip)])
  return edges.find((edge) => Math.abs(edge - time) <= 0.5 / (fps || 30))
}

/**
 * Where an edit goes: on a frame, or on the cut of the film next to it. Recordings seldom last whole frames, and beside
 * a cut an edit would leave a flash of the clip there, or take all of it but that.
 */
export const editTime = (state: Film, time: number): number =>
  edgeBeside(state, time) ?? onFrame(time, state.fps)

import { clipEnd, type EditorState, isDrawn, isMainTrack } from '@/common/project'
import { onFrame } from '@/common/time'

/**
 * Where an edit goes: on a frame, or on the cut of the film next to it. Recordings seldom last whole frames, and beside
 * a cut an edit would leave a flash of the clip there, or take all of it but that.
 */
export function editTime({ tracks, fps }: Pick<EditorState, 'tracks' | 'fps'>, time: number): number {
  const film = tracks.find(isMainTrack) ?? tracks.findLast(isDrawn)
  const distance = (edge: number) => Math.abs(edge - time)
  const edges = (film?.clips ?? []).flatMap((clip) => [clip.start, clipEnd(clip)])
  const nearest = edges.reduce(
    (best, edge) => (distance(edge) < distance(best) ? edge : best),
    Number.POSITIVE_INFINITY,
  )
  return distance(nearest) <= 0.5 / (fps || 30) ? nearest : onFrame(time, fps)
}

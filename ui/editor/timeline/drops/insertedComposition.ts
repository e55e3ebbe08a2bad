import type { EditorAction } from '@/common/editing'
import { type EditorState, isMainTrack, nextTrack } from '@/common/project'
import { freeInFront, shownEnd } from '@/common/timeline'

/** Lays a composition at a time, on a track that is free there and in front of what is seen, else on a new one above all pictures. */
export function insertedComposition(
  state: EditorState,
  compositionId: string,
  start: number,
): EditorAction[] {
  const composition = state.compositions.find(({ id }) => id === compositionId)
  const duration = (composition && (shownEnd(composition.tracks) || composition.duration)) || 5
  const tracks = state.tracks.slice(0, state.tracks.findIndex(isMainTrack) + 1 || undefined)
  const free = freeInFront({ ...state, tracks }, { start, duration }, ({ type }) => type === 'video')
  const track = free ?? nextTrack(state.tracks, 'video')
  return [
    ...(free ? [] : [{ type: 'ADD_TRACK', payload: { track } } as const]),
    { type: 'ADD_PRECOMP_CLIP', payload: { trackId: track.id, compositionId, start } },
  ]
}

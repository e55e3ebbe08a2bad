import type { EditorAction } from '@/common/editing'
import { type EditorState, inSight, isMainTrack, isOpenTrack, nextTrack } from '@/common/project'
import { hasRoom, shownEnd } from '@/common/timeline'

/** Lays a composition at a time, on a track that is free there and not behind the film, else on a new one above all pictures. */
export function insertedComposition(
  state: EditorState,
  compositionId: string,
  start: number,
): EditorAction[] {
  const composition = state.compositions.find(({ id }) => id === compositionId)
  const duration = (composition && (shownEnd(composition.tracks) || composition.duration)) || 5
  const before = state.tracks.slice(0, state.tracks.findIndex(isMainTrack) + 1 || undefined)
  const free = inSight(before, state.shyMode).findLast(
    (track) => track.type === 'video' && isOpenTrack(track) && hasRoom(track.clips, { start, duration }),
  )
  const track = free ?? nextTrack(state.tracks, 'video')
  return [
    ...(free ? [] : [{ type: 'ADD_TRACK', payload: { track } } as const]),
    { type: 'ADD_PRECOMP_CLIP', payload: { trackId: track.id, compositionId, start } },
  ]
}

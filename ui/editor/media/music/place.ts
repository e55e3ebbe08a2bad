import type { EditorAction } from '@/common/editing'
import type { EditorState, MediaItem } from '@/common/project'
import { clipOfMedium, placeMedium } from '@/common/timeline'

/** Lays music behind what its track holds, on a new track when there is none for it. */
export function musicActions(state: EditorState, item: MediaItem, time: number): EditorAction[] {
  const { track, isNew, start } = placeMedium(state, 'audio', time)
  const makeRoom: EditorAction[] = isNew
    ? [{ type: 'ADD_TRACK', payload: { track, position: state.tracks.length } }]
    : []
  return [
    ...makeRoom,
    { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip: clipOfMedium(item, start) } },
  ]
}

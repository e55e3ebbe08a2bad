import { type EditorAction, layClip } from '@/common/editing'
import type { EditorState, MediaItem } from '@/common/project'
import { clipOfMedium, placeMedium } from '@/common/timeline'

/** Lays music on a track that has room for it, on a new one when there is none. */
export function musicActions(state: EditorState, item: MediaItem, time: number): EditorAction[] {
  const place = placeMedium(state, 'audio', time, clipOfMedium(item, time).duration)
  return layClip({ ...place, position: state.tracks.length }, clipOfMedium(item, place.start))
}

import { type EditorAction, layClip } from '@/common/editing'
import type { EditorState, MediaItem } from '@/common/project'
import { clipOfMedium, placeMedium } from '@/common/timeline'

/** Lays music behind what its track holds, on a new track when there is none for it. */
export function musicActions(state: EditorState, item: MediaItem, time: number): EditorAction[] {
  const place = placeMedium(state, 'audio', time)
  return layClip({ ...place, position: state.tracks.length }, clipOfMedium(item, place.start))
}

import { type EditorAction, layClip } from '@/common/editing'
import type { EditorState, MediaItem } from '@/common/project'
import { clipOfMedium, placeMedium } from '@/common/timeline'

/** Lays music behind what its track holds, on a new track when there is none for it. */
export function musicActions(state: EditorState, item: MediaItem, time: number): EditorAction[] {
  const place = placeMedium(state, 'audio', time)
  const clip = clipOfMedium(item, place.start)
  const laid = layClip({ ...place, position: state.tracks.length }, clip)
  return [...laid, { type: 'SELECT_CLIP', payload: clip.id }]
}

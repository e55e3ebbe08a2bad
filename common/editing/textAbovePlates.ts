import { type EditorState, holdsWords } from '@/common/project'
import { syncedReducer } from './reducer/reducer'

/** Brings texts and captions that lie behind a filled plate in front of it. */
export function textAbovePlates(state: EditorState): EditorState {
  const plate = state.tracks.findIndex(({ clips }) => clips.some(({ type }) => type === 'solid'))
  if (plate < 0) return state
  let to = plate
  return state.tracks.reduce(
    (moved, track, fromIndex) =>
      fromIndex > plate && holdsWords(track)
        ? syncedReducer(moved, { type: 'REORDER_TRACKS', payload: { fromIndex, toIndex: to++ } })
        : moved,
    state,
  )
}

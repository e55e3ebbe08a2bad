import { createEditorState, type EditorState } from '@/common/project'
import { definitionOf, type EditorAction } from './table'

/** The state every project starts from. */
export const editorInitialState: EditorState = createEditorState()

/** Pure; an unknown action or one with nothing to do gives the same state back. */
export function editorReducer(state: EditorState, action: EditorAction): EditorState {
  return definitionOf(action.type)?.reduce(state, action.payload) ?? state
}

/** Like `editorReducer`, and keeps the active composition and the open tracks the same thing. */
export function syncedReducer(state: EditorState, action: EditorAction): EditorState {
  const next = editorReducer(state, action)
  const active = next.compositions?.find((composition) => composition.id === next.activeCompositionId)
  if (!active || active.tracks === next.tracks) return next
  if (next.tracks !== state.tracks) {
    const compositions = next.compositions.map((composition) =>
      composition === active ? { ...active, tracks: next.tracks } : composition,
    )
    return { ...next, compositions }
  }
  return next.activeCompositionId === state.activeCompositionId ? next : { ...next, tracks: active.tracks }
}

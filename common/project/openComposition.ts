import type { Composition } from './composition'
import { type EditorState, savedFields } from './editorState'

/** What each composition has for itself: of the open one in the project's own fields, of all others in their records. */
export const COMPOSITION_FIELDS = [
  'markers',
  'timelineInPoint',
  'timelineOutPoint',
  'workAreaIn',
  'workAreaOut',
  'workAreaEnabled',
] as const satisfies readonly (keyof Composition & keyof EditorState)[]

/** Every composition with all that is its own, the open one too. */
export const wholeCompositions = (state: EditorState): Composition[] =>
  state.compositions.map((composition) => {
    const isOpen = composition.id === state.activeCompositionId
    return {
      ...composition,
      ...(isOpen && { tracks: state.tracks }),
      ...savedFields(COMPOSITION_FIELDS, isOpen ? state : composition),
    }
  })

export function withOpen(state: EditorState, id: string): EditorState {
  const next = state.compositions?.find((composition) => composition.id === id)
  if (!next || state.activeCompositionId === id) return state
  const { tracks } = next
  const compositions = wholeCompositions(state)
  return { ...state, compositions, tracks, ...savedFields(COMPOSITION_FIELDS, next), activeCompositionId: id }
}

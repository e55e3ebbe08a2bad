import { COMPOSITION_FIELDS, type EditorState, LOOK_FIELDS, savedFields, withOpen } from '@/common/project'

export const hasComposition = ({ compositions, activeCompositionId }: EditorState, id: string) =>
  activeCompositionId === id || compositions.some((composition) => composition.id === id)

/** The project with one of its compositions open. One that is gone has no tracks, so that nothing is found in it. */
export function asOpen(state: EditorState, id: string): EditorState {
  if (hasComposition(state, id)) return withOpen(state, id)
  return { ...state, ...savedFields(COMPOSITION_FIELDS, {}), tracks: [], activeCompositionId: id }
}

/** Changes one composition, whichever is open; what the user looks at and has chosen stays. */
export function inComposition(
  state: EditorState,
  id: string,
  change: (open: EditorState) => EditorState,
): EditorState {
  const open = state.activeCompositionId
  if (open === id) return change(state)
  const inner = asOpen(state, id)
  const after = change(inner)
  if (after === inner) return state
  // What the user looked at is gone with this change.
  if (hasComposition(state, open) && !after.compositions.some((composition) => composition.id === open))
    return after
  const back = hasComposition(state, id)
    ? withOpen(after, open)
    : { ...after, tracks: state.tracks, compositions: state.compositions, activeCompositionId: open }
  const own = [...LOOK_FIELDS, ...(hasComposition(state, id) ? [] : COMPOSITION_FIELDS)]
  return { ...back, ...Object.fromEntries(own.map((field) => [field, state[field]])) }
}

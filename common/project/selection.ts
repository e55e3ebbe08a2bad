import type { EditorState } from './editorState'

/** The clips that are selected, whether one was clicked or several were caught. */
export const selectedClipIdsOf = ({
  selectedClipIds: many,
  selectedClipId: one,
}: Pick<EditorState, 'selectedClipIds' | 'selectedClipId'>): string[] =>
  many?.length ? many : one ? [one] : []

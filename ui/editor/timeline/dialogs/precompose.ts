import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'

/** Puts clips into a composition of their own, or says why that can't be. */
export function precomposeClips(editor: EditorContextValue, clipIds: readonly string[], name: string): void {
  const before = editor.getState().compositions
  editor.dispatch({ type: 'PRECOMPOSE_CLIPS', payload: { clipIds: [...clipIds], name } })
  if (editor.getState().compositions === before)
    globalToast.warning(
      'Diese Clips lassen sich nicht zusammenfassen: Es sind nur Töne, Untertitel, Looks oder gesperrte Clips, oder ein anderer Clip liegt zwischen ihnen.',
    )
}

import type { EditorAction } from '@/common/editing'
import { maskEditing } from '@/ui/editor/preview'

/** Takes the pen, with which a new mask is drawn on the picture. */
export function drawMask(dispatch: (action: EditorAction) => void) {
  maskEditing.set({ clipId: null, maskId: null, vertexIndex: -1, isFreehand: true })
  dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'pen' } })
}

import type { TimelineClip } from '@/common/project'
import { isKeptFromTools, type ToolHand, takeUp } from '@/ui/editor/commands'
import { maskEditing } from '@/ui/editor/preview'

/** Takes the pen, with which a new mask is drawn on the clip's picture. */
export function drawMask(editor: ToolHand, clip: TimelineClip) {
  if (isKeptFromTools(editor, clip)) return
  takeUp(editor, clip, 'pen')
  maskEditing.set({ clipId: null, maskId: null, vertexIndex: -1, isFreehand: true })
}

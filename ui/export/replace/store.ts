import type { TimelineClip } from '@/common/project'
import { createStore } from '@/common/store'
import type { EditorContextValue } from '@/ui/editor/state'

export const chosenClip = createStore<TimelineClip | null>(null)

/** Lets the clip menu offer the dialog. */
export function offerRenderReplace(editor: EditorContextValue): () => void {
  editor.openRenderReplace = (clip) => {
    chosenClip.set(clip)
    editor.setShowRenderReplace(true)
  }
  return () => {
    editor.openRenderReplace = undefined
  }
}

import { registerFeatures } from '@/ui/editor/features'
import type { EditorContextValue } from '@/ui/editor/state'
import EditorWindowPage from './editor-window.dev'

declare global {
  /** The open project, for edits of graphics that have no screen. */
  var graphicWorkbench: EditorContextValue | undefined
}

registerFeatures([
  {
    id: 'graphic-workbench',
    follow(editor) {
      globalThis.graphicWorkbench = editor
      return () => {
        globalThis.graphicWorkbench = undefined
      }
    },
  },
])

export default EditorWindowPage

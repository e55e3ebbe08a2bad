/*
 * Describes the curve graph as a dock panel whose code is imported only once `load` is called.
 */
import { type EditorFeature, panel } from '@/ui/editor/features'

export const curvesFeature: EditorFeature = {
  id: 'curves',
  panels: [
    panel({
      key: 'graph-editor',
      slot: 'dock',
      isShown: ({ showGraphEditor }) => showGraphEditor === true,
      load: async () => (await import('./GraphEditorDock')).GraphEditorDock,
    }),
  ],
}

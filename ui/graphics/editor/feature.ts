/*
 * Offers the graphic editor for projects of type 'graphic', loads its shell on demand, and after a
 * save passes the document to the cover module without waiting for it.
 */
import type { EditorFeature } from '@/ui/editor/features'

/** Graphic projects open in an editor of their own. */
export const graphicEditorFeature: EditorFeature = {
  id: 'graphic-editor',
  workspace: {
    suits: ({ project_type }) => project_type === 'graphic',
    load: async () => (await import('.')).GraphicEditorShell,
  },
  saved({ projectPath, state: { graphicDocument } }) {
    if (graphicDocument) void import('./cover').then((cover) => cover.keepCover(projectPath, graphicDocument))
  },
}

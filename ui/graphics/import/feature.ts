import type { EditorFeature } from '@/ui/editor/features'

/** Takes in layered pictures, animations and templates made with other programs. */
export const graphicImportFeature: EditorFeature = {
  id: 'graphic-import',
  importFile: {
    extensions: ['psd'],
    run: async ({ content }, editor) => (await import('./psd/placePsd')).placePsd(content, editor),
  },
}

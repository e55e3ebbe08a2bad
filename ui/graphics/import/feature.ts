import type { EditorFeature, FileImport } from '@/ui/editor/features'

const placers: Record<string, FileImport['run']> = {
  psd: async ({ content }, editor) => (await import('./psd/placePsd')).placePsd(content, editor),
  mogrt: async ({ content }, editor) => (await import('./animation/place')).placeTemplate(content, editor),
  json: async ({ name, content }, editor) =>
    (await import('./animation/place')).placeLottie(name, content, editor),
}

/** Takes in layered pictures, animations and templates made with other programs. */
export const graphicImportFeature: EditorFeature = {
  id: 'graphic-import',
  importFile: {
    extensions: Object.keys(placers),
    run: (file, editor) => placers[file.name.toLowerCase().split('.').pop()!]!(file, editor),
  },
}

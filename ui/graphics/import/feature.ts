/*
 * Chooses the importer for a graphic file by its extension. Each importer is loaded on first use.
 */
import { CLIP_FILES } from '@/common/media'
import type { EditorFeature, FileImport } from '@/ui/editor/features'

const placers: Record<(typeof CLIP_FILES.graphics)[number], FileImport['run']> = {
  psd: async (file, editor) => (await import('./psd/placePsd')).placePsd(file, editor),
  mogrt: async (file, editor) => (await import('./animation/place')).placeTemplate(file, editor),
  json: async (file, editor) => (await import('./animation/place')).placeLottie(file, editor),
}

/** Takes in layered pictures, animations and templates made with other programs. */
export const graphicImportFeature: EditorFeature = {
  id: 'graphic-import',
  importFile: {
    extensions: CLIP_FILES.graphics,
    // "Titel.PSD" gives "psd". The cast checks nothing: a name with another ending would find no
    // placer and throw.
    run: (file, editor) =>
      placers[file.name.toLowerCase().split('.').pop() as keyof typeof placers](file, editor),
  },
}

import { CLIP_FILES } from '@/common/media'
import type { EditorFeature, FileImport } from '@/ui/editor/features'

const placers: Record<(typeof CLIP_FILES.graphics)[number], FileImport['run']> = {
  psd: async ({ content }, editor) => (await import('./psd/placePsd')).placePsd(content, editor),
  mogrt: async ({ content }, editor) => (await import('./animation/place')).placeTemplate(content, editor),
  json: async ({ name, content }, editor) =>
    (await import('./animation/place')).placeLottie(name, content, editor),
}

/** Takes in layered pictures, animations and templates made with other programs. */
export const graphicImportFeature: EditorFeature = {
  id: 'graphic-import',
  importFile: {
    extensions: CLIP_FILES.graphics,
    run: (file, editor) =>
      placers[file.name.toLowerCase().split('.').pop() as keyof typeof placers](file, editor),
  },
}

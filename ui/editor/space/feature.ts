/*
 * Registers the 3D section for clips that can be in space, and the import of model files.
 */
import { CLIP_FILES } from '@/common/media'
import { clipTypesThatAre } from '@/common/project'
import type { EditorFeature } from '@/ui/editor/features'
import { SpacePlace } from './parts'

/** Clips in space, and models made with other programs. */
export const spaceFeature: EditorFeature = {
  id: 'space',
  sections: [
    {
      id: 'space',
      category: 'video',
      tab: 'simple',
      words: '3d raum',
      clipTypes: clipTypesThatAre('inSpace'),
      Section: SpacePlace,
    },
  ],
  importFile: {
    extensions: CLIP_FILES.models,
    // Loads the import code on demand, when a model file comes in.
    run: async (file, editor) => (await import('./models/place')).importModelFile(file, editor),
  },
}

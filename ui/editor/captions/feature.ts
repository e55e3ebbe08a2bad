import { captionFileContent, readCaptions } from '@/common/captions'
import { CLIP_FILES } from '@/common/media'
import type { EditorFeature } from '@/ui/editor/features'
import { globalToast } from '@/ui/shell/toast'
import { captionClipActions } from './place'

/** Takes captions in from files. */
export const captionsFeature: EditorFeature = {
  id: 'captions',
  importFile: {
    extensions: CLIP_FILES.captions,
    async run({ content }, { apply, getState }) {
      const captions = readCaptions(captionFileContent(await content.arrayBuffer()))
      if (captions.length === 0) throw new Error('Die Datei enthält keine Untertitel.')
      apply(captionClipActions(getState(), captions), { label: 'Untertitel importiert' })
      globalToast.success(`${captions.length} Untertitel eingefügt`)
    },
  },
}

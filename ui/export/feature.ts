import { endingAll } from '@/common/store'
import type { EditorFeature } from '@/ui/editor/features'
import { followRenderedFilms } from './queue/afterwards'
import { QueueButton } from './queue/QueueButton'
import { offerRenderReplace } from './replace/store'

export const exportFeature: EditorFeature = {
  id: 'export',
  dialogs: {
    ExportDialog: async () => (await import('./dialog/ExportDialog')).ExportDialog,
    RenderQueue: async () => (await import('./queue/RenderQueue')).RenderQueue,
    RenderReplace: async () => (await import('./replace/RenderReplaceDialog')).RenderReplaceDialog,
  },
  Progress: QueueButton,
  follow: (editor) => endingAll(followRenderedFilms(editor), offerRenderReplace(editor)),
}

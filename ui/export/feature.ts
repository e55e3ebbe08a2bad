import type { EditorFeature } from '@/ui/editor/features'
import { followRenderedFilms } from './queue/afterwards'
import { QueueButton } from './queue/QueueButton'

export const exportFeature: EditorFeature = {
  id: 'export',
  dialogs: {
    ExportDialog: async () => (await import('./dialog/ExportDialog')).ExportDialog,
    RenderQueue: async () => (await import('./queue/RenderQueue')).RenderQueue,
  },
  TopBarItem: QueueButton,
  follow: followRenderedFilms,
}

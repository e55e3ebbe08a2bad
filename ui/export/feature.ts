import type { EditorFeature } from '@/ui/editor/features'

export const exportFeature: EditorFeature = {
  id: 'export',
  dialogs: { ExportDialog: async () => (await import('./dialog/ExportDialog')).ExportDialog },
}

import type { EditorFeature } from '@/ui/editor/features'

export const publishingFeature: EditorFeature = {
  id: 'publishing',
  dialogs: {
    Publish: async () => (await import('./PublishProjectDialog')).PublishProjectDialog,
    BatchPublish: async () => (await import('./BatchPublishDialog')).BatchPublishDialog,
  },
}

import type { EditorFeature } from '@/ui/editor/features'

/** Several people work on one project at the same time. */
export const collaborationFeature: EditorFeature = {
  id: 'collaboration',
  dialogs: {
    Collaboration: async () => (await import('./CollaborationDialog')).CollaborationDialog,
    EditConflict: async () => (await import('./EditConflictDialog')).EditConflictHost,
  },
  follow: () => () => void import('./current').then(({ endSession }) => endSession()),
}

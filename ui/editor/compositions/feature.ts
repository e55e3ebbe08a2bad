import type { EditorFeature } from '@/ui/editor/features'

/** The film's frame, and the compositions that a project consists of. */
export const compositionsFeature: EditorFeature = {
  id: 'compositions',
  dialogs: {
    CanvasSettings: async () => (await import('./CanvasSettings')).CanvasSettings,
    CompositionManager: async () => (await import('./CompositionsPanel')).CompositionsDialog,
    ShapeGallery: async () => (await import('@/ui/editor/timeline')).ShapeGallery,
    PreCompose: async () => (await import('@/ui/editor/timeline')).PreComposeSelection,
  },
}

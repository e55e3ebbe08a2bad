import { type EditorFeature, panel } from '@/ui/editor/features'
import { usePreviewProps } from './previewProps'

export const editorPanels: EditorFeature = {
  id: 'editor',
  panels: [
    panel({
      key: 'media',
      slot: 'media',
      load: async () => (await import('@/ui/editor/media')).MediaInputPanel,
    }),
    panel({
      key: 'preview',
      slot: 'program',
      load: async () => (await import('@/ui/editor/preview')).PreviewPanel,
      useProps: usePreviewProps,
    }),
    panel({
      key: 'timeline',
      slot: 'timeline',
      load: async () => (await import('@/ui/editor/timeline')).Timeline,
    }),
    panel({
      key: 'inspector',
      slot: 'side',
      label: 'Eigenschaften',
      icon: 'sliders',
      minWidth: 280,
      place: 1,
      load: async () => (await import('@/ui/editor/inspector')).InspectorPanel,
    }),
  ],
  dialogs: {
    SmartBinDialog: async () => (await import('@/ui/editor/media')).SmartBinHost,
    Settings: async () => (await import('@/ui/home')).EditorSettingsDialog,
  },
}

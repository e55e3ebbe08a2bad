import { loadExportDialog } from '@/ui/export'
import { usePreviewProps } from './previewProps'
import { type DialogTable, type EditorPanel, panel } from './registry'

/** Every panel of the window. A new one is one more entry. */
export const PANELS: readonly EditorPanel[] = [
  panel({
    key: 'media',
    slot: 'media',
    load: async () => (await import('@/ui/editor/media')).MediaInputPanel,
  }),
  panel({
    key: 'source',
    slot: 'source',
    load: async () => (await import('../monitor/source/SourceMonitor')).SourceMonitor,
    isShown: (state) => Boolean(state.sourceMediaId),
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
    load: async () => (await import('@/ui/editor/inspector')).InspectorPanel,
  }),
  panel({
    key: 'history',
    slot: 'side',
    load: async () => (await import('./HistoryPanel')).HistoryPanel,
  }),
]

export const DIALOGS: DialogTable = {
  ExportDialog: loadExportDialog,
  SmartBinDialog: async () => (await import('./SmartBinHost')).SmartBinHost,
}

export const panelsIn = (slot: EditorPanel['slot']) => PANELS.filter((entry) => entry.slot === slot)

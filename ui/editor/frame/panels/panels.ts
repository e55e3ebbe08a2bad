/*
 * Joins the frame's own panels with those that features contribute, and picks them by slot.
 */
import { contributed, type EditorPanel, panel } from '@/ui/editor/features'

/** Panels of the frame itself; all others come with features. */
const OWN_PANELS: readonly EditorPanel[] = [
  panel({
    key: 'source',
    slot: 'source',
    load: async () => (await import('../monitor/source/SourceMonitor')).SourceMonitor,
    isShown: (state) => Boolean(state.sourceMediaId),
  }),
  panel({
    key: 'history',
    slot: 'side',
    load: async () => (await import('./HistoryPanel')).HistoryPanel,
  }),
]

/**
 * Put together anew at each call, so contributions are asked for at that moment and not when the
 * module loads. Own panels come first, and `panelsIn` keeps that order.
 */
export const editorPanels = () => [...OWN_PANELS, ...contributed('panels')]

export const panelsIn = (slot: EditorPanel['slot']) => editorPanels().filter((entry) => entry.slot === slot)

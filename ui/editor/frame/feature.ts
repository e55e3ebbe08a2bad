/*
 * Registers the source monitor and the history panel, both imported only through their `load`; the
 * source monitor is shown only while the state names a source medium.
 */
import { type EditorFeature, panel } from '@/ui/editor/features'

/** Panels of the window's frame itself. */
export const frameFeature: EditorFeature = {
  id: 'frame',
  panels: [
    panel({
      key: 'source',
      slot: 'source',
      load: async () => (await import('./monitor/source/SourceMonitor')).SourceMonitor,
      isShown: (state) => Boolean(state.sourceMediaId),
    }),
    panel({
      key: 'history',
      slot: 'side',
      label: 'Verlauf',
      icon: 'rotate-ccw',
      minWidth: 280,
      place: 5,
      load: async () => (await import('./panels/HistoryPanel')).HistoryPanel,
    }),
  ],
}

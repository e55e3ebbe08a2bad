/*
 * Adds video analysis to the editor: a menu item for media and a dialog that is loaded only when
 * needed. The menu hands the medium over through a shared variable.
 */
import { filePathOf } from '@/common/media'
import type { EditorFeature } from '@/ui/editor/features'
import { chosenMedium } from './chosen'

/** Tells what is in a video, in a report beside its record. */
export const analysisFeature: EditorFeature = {
  id: 'analysis',
  dialogs: { MediaAnalysis: async () => (await import('./panel/AnalysisDialog')).AnalysisDialog },
  // Offered only in the desktop app, for videos that resolve to a file path; otherwise the menu
  // gets no items.
  mediaMenu: (editor, item) =>
    item.type === 'video' && globalThis.desktopApi && filePathOf(item.path || item.url)
      ? [
          {
            label: 'Video analysieren…',
            icon: 'query_stats',
            onSelect: () => {
              chosenMedium.item = item
              editor.setShowMediaAnalysis(true)
            },
          },
        ]
      : [],
}

/*
 * Adds a setup dialog, a clip menu entry that opens it, and a panel that appears when hasCameras
 * holds. Dialog and panel are imported on demand, while the menu check runs on code loaded with
 * the feature.
 */
import { type EditorFeature, panel } from '@/ui/editor/features'
import { syncEntries } from './sync/entries'
import { hasCameras } from './viewer/angles'

/** Scenes that several cameras recorded at once. */
export const multicamFeature: EditorFeature = {
  id: 'multicam',
  dialogs: { MulticamSetup: async () => (await import('./sync/MulticamSync')).MulticamSync },
  clipMenu: ({ getState, setShowMulticamSetup }, { id }) => {
    // The dialog works on the selection, so a clip outside it gets no entry. A single recording
    // has nothing to be aligned with.
    const isChosen = getState().selectedClipIds.includes(id)
    return isChosen && syncEntries(getState()).length > 1
      ? [{ label: 'Multicam-Sequenz…', icon: 'video', onSelect: () => setShowMulticamSetup(true) }]
      : []
  },
  panels: [
    panel({
      key: 'multicam',
      slot: 'upper',
      load: async () => (await import('./viewer/MulticamPanel')).MulticamPanel,
      isShown: hasCameras,
    }),
  ],
}

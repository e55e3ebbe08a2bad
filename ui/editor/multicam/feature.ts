import { type EditorFeature, panel } from '@/ui/editor/features'
import { activeMulticamComposition } from './viewer/angles'

/** Scenes that several cameras recorded at once. */
export const multicamFeature: EditorFeature = {
  id: 'multicam',
  dialogs: { MulticamSetup: async () => (await import('./sync/MulticamSync')).MulticamSync },
  panels: [
    panel({
      key: 'multicam',
      slot: 'upper',
      load: async () => (await import('./viewer/MulticamPanel')).MulticamPanel,
      isShown: (state) => activeMulticamComposition(state) !== undefined,
    }),
  ],
}

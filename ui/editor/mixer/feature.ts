import { type EditorFeature, panel } from '@/ui/editor/features'

export const mixerFeature: EditorFeature = {
  id: 'mixer',
  panels: [
    panel({ key: 'mixer', slot: 'side', load: async () => (await import('./TrackMixer')).TrackMixer }),
  ],
}

/*
 * Registers the mixer as a side panel for video projects, its component being imported when `load`
 * is first called.
 */
import { type EditorFeature, panel } from '@/ui/editor/features'

export const mixerFeature: EditorFeature = {
  id: 'mixer',
  panels: [
    panel({
      key: 'mixer',
      slot: 'side',
      label: 'Mixer',
      icon: 'tune',
      minWidth: 360,
      place: 3,
      videoOnly: true,
      load: async () => (await import('./TrackMixer')).TrackMixer,
    }),
  ],
}

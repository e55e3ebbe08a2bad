import type { EditorFeature } from '@/ui/editor/features'

/** Test tones as clips of the timeline. */
export const toneFeature: EditorFeature = {
  id: 'tone',
  dialogs: { ToneGenerator: async () => (await import('./ToneGeneratorDialog')).ToneGeneratorDialog },
}

import type { EditorFeature } from '@/ui/editor/features'
import { StabilizerSection } from './stabilize/StabilizerSection'

/** Tools that measure how pictures move. */
export const motionToolsFeature: EditorFeature = {
  id: 'motion-tools',
  dialogs: {
    Stabilization: async () => (await import('./stabilize/StabilizationPanel')).StabilizationPanel,
  },
  sections: [
    {
      id: 'stabilizer',
      category: 'video',
      tab: 'quality',
      clipTypes: ['video'],
      Section: StabilizerSection,
    },
  ],
  clipMenu: ({ dispatch, setShowStabilization }, clip) => [
    clip.type === 'video' && {
      label: 'Stabilisieren…',
      icon: 'video_stable',
      onSelect() {
        dispatch({ type: 'SELECT_CLIP', payload: clip.id })
        setShowStabilization(true)
      },
    },
  ],
}

import { SHAPE_INSPECTOR, TEXT_SUBCATEGORIES } from '@/common/panels'
import type { ClipType } from '@/common/project'
import type { EditorFeature } from '@/ui/editor/features'
import { ReframeSection } from './reframe/ReframeSection'
import { StabilizerSection } from './stabilize/StabilizerSection'
import { takeUp, trackWith } from './takeUp'
import { TrackingSection } from './tracking/TrackingSection'

/** What can be pinned to something that moves. */
const FOLLOWERS: ReadonlySet<ClipType> = new Set([
  ...(['text', 'sticker', 'shape', 'image', 'graphic', 'video', 'precomp'] as const),
])

/** What can be painted on and bent. */
const HAS_PICTURE: ReadonlySet<ClipType> = new Set(['video', 'image'])

/** Tools that measure how pictures move, and those that work on a picture by hand. */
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
    {
      id: 'reframe',
      category: 'video',
      tab: 'quality',
      clipTypes: ['video', 'image'],
      Section: ReframeSection,
    },
    {
      id: 'tracking',
      category: 'video',
      tab: 'simple',
      clipTypes: [...FOLLOWERS],
      Section: TrackingSection,
    },
    { id: 'textTracking', category: TEXT_SUBCATEGORIES, tab: 'animation', Section: TrackingSection },
    { id: 'shapeTracking', category: SHAPE_INSPECTOR, tab: 'bewegung', Section: TrackingSection },
  ],
  clipMenu: (editor, clip) => [
    clip.type === 'video' && {
      label: 'Stabilisieren…',
      icon: 'video_stable',
      onSelect() {
        editor.dispatch({ type: 'SELECT_CLIP', payload: clip.id })
        editor.setShowStabilization(true)
      },
    },
    FOLLOWERS.has(clip.type) && {
      label: 'Bewegung im Film folgen…',
      icon: 'my_location',
      onSelect: () => trackWith(editor, clip),
    },
    HAS_PICTURE.has(clip.type) && {
      label: 'Mit Nadeln verformen',
      icon: 'push_pin',
      onSelect: () => takeUp(editor, clip, 'puppet'),
    },
    HAS_PICTURE.has(clip.type) && {
      label: 'Auf das Bild malen',
      icon: 'brush',
      onSelect: () => takeUp(editor, clip, 'paint'),
    },
  ],
}

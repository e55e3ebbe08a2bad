import { clipById } from '@/common/editing/effects'
import { SHAPE_INSPECTOR, TEXT_SUBCATEGORIES } from '@/common/panels'
import { type EditorState, MEDIUM_PICTURES, type QualitySettings } from '@/common/project'
import type { CommandContext } from '@/ui/editor/commands'
import { openStabilizer } from '@/ui/editor/effects'
import type { EditorFeature } from '@/ui/editor/features'
import { menuItem } from '@/ui/shell/kit'
import { findFocus } from './reframe/findFocus'
import { ReframeSection } from './reframe/ReframeSection'
import { steadyAnew } from './stabilize/measure'
import { StabilizerSection } from './stabilize/StabilizerSection'
import { TrackingSection } from './tracking/TrackingSection'
import { FOLLOWERS, VIEWER_TOOLS } from './viewerTools'

const TRACKING = {
  ofOne: true,
  words: 'bewegung verfolgen tracking folgen',
  Section: TrackingSection,
} as const

/** Tools that measure how pictures move, and those that work on a picture by hand. */
export const motionToolsFeature: EditorFeature = {
  id: 'motion-tools',
  dialogs: {
    Stabilization: async () => (await import('./stabilize/StabilizationPanel')).StabilizationPanel,
  },
  sections: [
    {
      id: 'stabilizer',
      ofOne: true,
      category: 'video',
      tab: 'quality',
      words: 'stabilisierung stabilisieren wackeln',
      clipTypes: ['video'],
      Section: StabilizerSection,
    },
    {
      id: 'reframe',
      category: 'video',
      tab: 'quality',
      words: 'auto-reframe',
      clipTypes: MEDIUM_PICTURES,
      Section: ReframeSection,
    },
    { id: 'tracking', category: 'video', tab: 'simple', clipTypes: FOLLOWERS, ...TRACKING },
    { id: 'textTracking', category: TEXT_SUBCATEGORIES, tab: 'animation', ...TRACKING },
    { id: 'shapeTracking', category: SHAPE_INSPECTOR, tab: 'bewegung', ...TRACKING },
  ],
  commands: [
    {
      id: 'viewer.pickObject',
      category: 'Werkzeuge',
      label: 'Clip im Bild wählen, der einer Bewegung folgt',
      plan: () => [
        { type: 'CLEAR_TRACKING' },
        { type: 'SET_TOOL_MODE', payload: { mode: 'track' } },
        { type: 'SET_TRACK_PHASE', payload: { phase: 'pickObject' } },
      ],
      // Clips can be pressed in a picture that stands.
      run: ({ playhead }) => playhead?.pause(),
    },
    {
      id: 'viewer.space',
      category: 'Werkzeuge',
      label: '3D-Szene von allen Seiten zeigen',
      plan: () => [{ type: 'TOGGLE_MULTI_VIEW' }],
    },
    ...VIEWER_TOOLS.map(({ id, label, takes, start }) => {
      const chosen = (state: EditorState) => {
        const clip = clipById(state, state.selectedClipId)
        return clip && takes(clip) ? clip : null
      }
      return {
        id: `viewer.${id}` as const,
        category: 'Werkzeuge',
        label,
        enabled: (state: EditorState) => chosen(state) !== null,
        takes: () => 'Wähle zuerst einen Clip aus, mit dem das geht.',
        run(editor: CommandContext) {
          const clip = chosen(editor.getState())
          if (clip) start(editor, clip)
        },
      }
    }),
  ],
  measureAnew(old, clip, project) {
    const { enabled, focusPoint, focusPath } = (old.props?.quality as QualitySettings)?.autoReframe ?? {}
    const works = [
      old.stabilization?.status === 'applied' && clip.type === 'video' && steadyAnew(old, clip, project),
      enabled && focusPath && focusPoint && focusPoint !== 'center' && findFocus(clip, focusPoint, project),
    ].filter(Boolean)
    return works.length > 0 ? Promise.all(works) : undefined
  },
  clipMenu: (editor, clip) => [
    clip.type === 'video' &&
      menuItem('Stabilisieren…', 'video_stable', () => openStabilizer(editor, clip.id)),
    ...VIEWER_TOOLS.filter(({ takes }) => takes(clip)).map(({ label, icon, start }) =>
      menuItem(label, icon, () => start(editor, clip)),
    ),
  ],
}

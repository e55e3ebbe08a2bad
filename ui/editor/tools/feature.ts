import type { ClipType, TimelineClip, ToolMode } from '@/common/project'
import type { EditorFeature } from '@/ui/editor/features'
import type { EditorContextValue } from '@/ui/editor/state'
import { ReframeSection } from './reframe/ReframeSection'
import { StabilizerSection } from './stabilize/StabilizerSection'

/** What can be pinned to something that moves. */
const FOLLOWERS: ReadonlySet<ClipType> = new Set([
  ...(['text', 'sticker', 'shape', 'image', 'graphic', 'video', 'precomp'] as const),
])

/** What can be painted on and bent. */
const HAS_PICTURE: ReadonlySet<ClipType> = new Set(['video', 'image'])

/** Puts a tool for the viewer into the hand, with the clip in sight. */
function takeUp({ dispatch, playhead }: EditorContextValue, clip: TimelineClip, mode: ToolMode) {
  const time = playhead.getTime()
  playhead.pause()
  if (time < clip.start || time >= clip.start + clip.duration) playhead.seek(clip.start)
  dispatch({ type: 'SELECT_CLIP', payload: clip.id })
  dispatch({ type: 'SET_TOOL_MODE', payload: { mode } })
}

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
      onSelect() {
        const { dispatch, getState } = editor
        if (getState().toolMode === 'track') dispatch({ type: 'CLEAR_TRACKING' })
        dispatch({ type: 'SET_TRACK_TARGET_CLIP', payload: { clipId: clip.id } })
        takeUp(editor, clip, 'track')
      },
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

import type { ClipType } from '@/common/project'
import type { EditorFeature } from '@/ui/editor/features'
import { StabilizerSection } from './stabilize/StabilizerSection'

/** What can be pinned to something that moves. */
const FOLLOWERS: ReadonlySet<ClipType> = new Set([
  ...(['text', 'sticker', 'shape', 'image', 'graphic', 'video', 'precomp'] as const),
])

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
  clipMenu: ({ dispatch, getState, playhead, setShowStabilization }, clip) => [
    clip.type === 'video' && {
      label: 'Stabilisieren…',
      icon: 'video_stable',
      onSelect() {
        dispatch({ type: 'SELECT_CLIP', payload: clip.id })
        setShowStabilization(true)
      },
    },
    FOLLOWERS.has(clip.type) && {
      label: 'Bewegung im Film folgen…',
      icon: 'my_location',
      onSelect() {
        const time = playhead.getTime()
        const isSeen = time >= clip.start && time < clip.start + clip.duration
        playhead.pause()
        if (!isSeen) playhead.seek(clip.start)
        dispatch({ type: 'SELECT_CLIP', payload: clip.id })
        if (getState().toolMode === 'track') dispatch({ type: 'CLEAR_TRACKING' })
        dispatch({ type: 'SET_TRACK_TARGET_CLIP', payload: { clipId: clip.id } })
        dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'track' } })
      },
    },
  ],
}

import type { TimelineClip, ToolMode } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'

/** Puts a tool for the viewer into the hand, with the clip in sight. */
export function takeUp({ dispatch, playhead }: EditorContextValue, clip: TimelineClip, mode: ToolMode) {
  const time = playhead.getTime()
  playhead.pause()
  if (time < clip.start || time >= clip.start + clip.duration) playhead.seek(clip.start)
  dispatch({ type: 'SELECT_CLIP', payload: clip.id })
  dispatch({ type: 'SET_TOOL_MODE', payload: { mode } })
}

/** The next press on the picture chooses what the clip follows. */
export function trackWith(editor: EditorContextValue, clip: TimelineClip) {
  const { dispatch, getState } = editor
  if (getState().toolMode === 'track') dispatch({ type: 'CLEAR_TRACKING' })
  dispatch({ type: 'SET_TRACK_TARGET_CLIP', payload: { clipId: clip.id } })
  takeUp(editor, clip, 'track')
}

import { type EditorAction, heldClips } from '@/common/editing'
import type { TimelineClip, ToolMode } from '@/common/project'
import { onFrame } from '@/common/time'
import { DEFAULT_TRANSITION_DURATION } from '@/common/timeline'
import { globalToast } from '@/ui/shell/toast'
import type { CommandContext } from './context'

/** What it takes to pick up a tool, from a menu or by a key. */
export type ToolHand = Pick<CommandContext, 'dispatch' | 'getState' | 'playhead'>

/** Tells of a clip that no tool can change, before somebody works on it or waits for it in vain. */
export function isKeptFromTools({ getState }: Pick<ToolHand, 'getState'>, clip: Pick<TimelineClip, 'id'>) {
  const isHeld = heldClips(getState().tracks).has(clip.id)
  if (isHeld) globalToast.info('Der Clip oder seine Spur ist gesperrt und bleibt, wie er ist.')
  return isHeld
}

/** Where a clip first stands alone: a transition shows its picture elsewhere, or half of it. */
function firstAlone({ start, duration, transitionIn }: TimelineClip, fps: number): number {
  const coming = transitionIn ? transitionIn.duration || DEFAULT_TRANSITION_DURATION : 0
  return coming > 0 && coming < duration ? onFrame(start + coming, fps) : start
}

/** Switches something on that works on a clip in the picture, with the clip in sight. */
export function withClipInSight(editor: ToolHand, clip: TimelineClip, switchOn: EditorAction) {
  if (isKeptFromTools(editor, clip)) return
  const { dispatch, getState, playhead } = editor
  const time = playhead?.getTime() ?? clip.start
  playhead?.pause()
  const isInSight = clip.start <= time && time < clip.start + clip.duration
  if (!isInSight) playhead?.seek(firstAlone(clip, getState().fps))
  dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'select' } })
  // What is chosen with it stays so: some of this holds for all of them.
  if (getState().selectedClipId !== clip.id) dispatch({ type: 'SELECT_CLIP', payload: clip.id })
  dispatch(switchOn)
}

/** Puts a tool for the viewer into the hand. */
export const takeUp = (editor: ToolHand, clip: TimelineClip, mode: ToolMode) =>
  withClipInSight(editor, clip, { type: 'SET_TOOL_MODE', payload: { mode } })

/** The next press on the picture chooses what the clip follows, or one of its masks. */
export function trackWith(editor: ToolHand, clip: TimelineClip, maskId?: string) {
  if (isKeptFromTools(editor, clip)) return
  const { dispatch, getState } = editor
  if (getState().toolMode === 'track') dispatch({ type: 'CLEAR_TRACKING' })
  takeUp(editor, clip, 'track')
  dispatch({ type: 'SET_TRACK_TARGET_CLIP', payload: { clipId: clip.id, maskId } })
}

export function endTracking({ dispatch }: Pick<ToolHand, 'dispatch'>) {
  dispatch({ type: 'CLEAR_TRACKING' })
  dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'select' } })
}

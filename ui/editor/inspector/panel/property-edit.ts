import type { EditorAction, EditorState, KeyframeMap, TimelineClip } from '@/common/project'
import { isKeyedAt, KEYED_HERE_SECONDS } from '@/ui/editor/kit'

/** Times count from the clip's start. */
export const keyframeAction = (
  { fps }: Pick<EditorState, 'fps'>,
  clipId: string,
  property: string,
  time: number,
  value: unknown,
): EditorAction => ({
  type: 'ADD_KEYFRAME',
  payload: { clipId, property, keyframe: { time, value, easing: 'ease-in-out' }, fps: fps || 30 },
})

/** A new value for a property, keyed at the playhead while auto-keyframe is on. */
export function planPropertyEdit(
  state: Pick<EditorState, 'autoKeyframe' | 'fps'>,
  clipId: string,
  property: string,
  value: unknown,
  time: number,
): EditorAction[] {
  const change = { type: 'UPDATE_CLIP_PROPS', payload: { clipId, property, value } }
  return state.autoKeyframe ? [keyframeAction(state, clipId, property, time, value), change] : [change]
}

export function planKeyframeToggle(
  state: Pick<EditorState, 'fps'>,
  { id: clipId, keyframes }: TimelineClip,
  property: string,
  value: unknown,
  time: number,
): EditorAction {
  if (!isKeyedAt(keyframes as KeyframeMap, property, time))
    return keyframeAction(state, clipId, property, time, value)
  const keyed = keyframes![property]!.find(
    (keyframe) => Math.abs(keyframe.time - time) <= KEYED_HERE_SECONDS,
  )!
  return { type: 'REMOVE_KEYFRAME', payload: { clipId, property, time: keyed.time } }
}

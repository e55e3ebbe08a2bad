import type { EditorAction } from '@/common/editing'
import { keyframeNear } from '@/common/editing/effects'
import type { EditorState, Keyframe, TimelineClip } from '@/common/project'

type KeyedClip = Pick<TimelineClip, 'id' | 'keyframes'>

/** Keys a value at a time, which counts from the clip's start; a keyframe that stands there keeps its easing. */
export function keyframeAction(
  { fps }: Pick<EditorState, 'fps'>,
  { id: clipId, keyframes }: KeyedClip,
  property: string,
  time: number,
  value: unknown,
): EditorAction {
  const near = keyframeNear(keyframes?.[property], time, fps || 30)
  if (near)
    return { type: 'ADD_KEYFRAME', payload: { clipId, property, keyframe: { ...near, value } as Keyframe } }
  const keyframe = { time, value, easing: 'ease-in-out' } as Keyframe
  return { type: 'ADD_KEYFRAME', payload: { clipId, property, keyframe, fps: fps || 30 } }
}

/**
 * A new value for a property. It is keyed at the playhead while auto-keyframe is on, and where the property has
 * keyframes already: they decide what is seen, so that nothing else would show.
 */
export function planPropertyEdit(
  state: Pick<EditorState, 'autoKeyframe' | 'fps'>,
  clip: KeyedClip,
  property: string,
  value: unknown,
  time: number,
): EditorAction[] {
  const change: EditorAction = { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, property, value } }
  const isKeyed = state.autoKeyframe || Boolean(clip.keyframes?.[property]?.length)
  return isKeyed ? [keyframeAction(state, clip, property, time, value), change] : [change]
}

export function planKeyframeToggle(
  state: Pick<EditorState, 'fps'>,
  clip: TimelineClip,
  property: string,
  value: unknown,
  time: number,
): EditorAction {
  const keyed = keyframeNear(clip.keyframes?.[property], time, state.fps || 30)
  return keyed
    ? { type: 'REMOVE_KEYFRAME', payload: { clipId: clip.id, property, time: keyed.time } }
    : keyframeAction(state, clip, property, time, value)
}

import type { EditorAction } from '@/common/editing'
import { keyframeNear } from '@/common/editing/effects'
import type { EditorState, Keyframe, KeyframeMap, TimelineClip } from '@/common/project'
import { isKeyedAt, KEYED_HERE_SECONDS } from '@/ui/editor/kit'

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
  const { id: clipId, keyframes } = clip
  if (!isKeyedAt(keyframes as KeyframeMap, property, time))
    return keyframeAction(state, clip, property, time, value)
  const keyed = keyframes![property]!.find(
    (keyframe) => Math.abs(keyframe.time - time) <= KEYED_HERE_SECONDS,
  )!
  return { type: 'REMOVE_KEYFRAME', payload: { clipId, property, time: keyed.time } }
}

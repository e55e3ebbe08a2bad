import { type EditorAction, keyframeAction } from '@/common/editing'
import { keyframeNear } from '@/common/editing/effects'
import type { EditorState, TimelineClip } from '@/common/project'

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

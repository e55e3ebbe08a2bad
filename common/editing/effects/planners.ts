/*
 * Plans changes to one parameter of one effect instance: setting its value, or adding, toggling
 * and clearing its keyframes. Keyframes are read from the instance as passed, so it has to be the
 * current one, and the actions are meant to run in the order of the list.
 */
import { actionWith, type EditorAction } from '@/common/editing'
import type { EffectInstance, Keyframe, TimelineClip } from '@/common/project'
import { keyframeNear, snapToFrame, sortKeyframes } from './times'

/** The planners turn one wish into the actions that fulfil it; times count from the clip's start. */

interface Target {
  clip: TimelineClip
  instance: EffectInstance
  paramName: string
}

const payloadOf = ({ clip, instance, paramName }: Target) => ({
  clipId: clip.id,
  instanceId: instance.instanceId,
  paramName,
})

const keyframesOf = ({ instance, paramName }: Target): Keyframe<unknown>[] =>
  instance.keyframes?.[paramName] ?? []

/**
 * With an existing keyframe only the value changes; its time and easing stay. A new one is linear
 * and falls on a frame: 1.01 at 30 fps becomes 1.
 */
const addKeyframe = (
  target: Target,
  time: number,
  value: unknown,
  fps?: number,
  existing: Keyframe<unknown> | null = null,
): EditorAction =>
  actionWith('ADD_EFFECT_KEYFRAME', {
    ...payloadOf(target),
    keyframe: existing ? { ...existing, value } : { time: snapToFrame(time, fps), value, easing: 'linear' },
  })

/**
 * Names the keyframe's own time, not the playhead's, which may be up to half a frame away.
 */
const removeKeyframe = (target: Target, { time }: Keyframe<unknown>): EditorAction =>
  actionWith('REMOVE_EFFECT_KEYFRAME', { ...payloadOf(target), time })

const setValue = ({ clip, instance: { instanceId }, paramName }: Target, value: unknown) =>
  actionWith('UPDATE_EFFECT_INSTANCE', {
    clipId: clip.id,
    instanceId,
    updates: { params: { [paramName]: value } },
  })

export const planAddEffectKeyframe = (target: Target, time: number, value: unknown, fps?: number) => [
  addKeyframe(target, time, value, fps),
]

/** The given value stays when the animation goes. */
export function planClearEffectKeyframes(target: Target, value: unknown) {
  const removals = sortKeyframes(keyframesOf(target)).map((keyframe) => removeKeyframe(target, keyframe))
  return [...removals, setValue(target, value)]
}

export function planToggleEffectKeyframe(target: Target, time: number, value: unknown, fps?: number) {
  const keyframes = keyframesOf(target)
  const near = keyframeNear(keyframes, time, fps)
  // Once the last keyframe goes, the fixed value shows again, so it takes over what that keyframe
  // held; the value passed in is not used here.
  if (near && keyframes.length === 1) return planClearEffectKeyframes(target, near.value)
  return [near ? removeKeyframe(target, near) : addKeyframe(target, time, value, fps)]
}

export function planSetEffectParam(
  target: Target,
  value: unknown,
  time: number,
  { fps, autoKeyframe = false }: { fps?: number; autoKeyframe?: boolean } = {},
) {
  const keyframes = keyframesOf(target)
  // A parameter that already moves gets a keyframe even without autoKeyframe, since a new fixed
  // value would not show beneath the animation.
  if (keyframes.length > 0) return [addKeyframe(target, time, value, fps, keyframeNear(keyframes, time, fps))]
  // With autoKeyframe the first keyframe comes along with the fixed value, so both start out the
  // same.
  return [...(autoKeyframe ? [addKeyframe(target, time, value, fps)] : []), setValue(target, value)]
}

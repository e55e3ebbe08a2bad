/*
 * Sets one keyframe on a parameter of an effect that is already on a clip. The instance, the
 * parameter and its value are resolved and checked first; planSetEffectParam then turns them into
 * actions, which are applied together. The answer reports the time the keyframe really got, which
 * can differ from the one asked for.
 */
import { clamp } from '@/common/basics'
import { planSetEffectParam, snapToFrame } from '@/common/editing/effects'
import { definitionOfUse } from '@/common/effects'
import type { AgentTool } from '../../types'
import { refuse, withWarnings } from '../input'
import { instanceNamed } from './instance'
import { coerceEffectParam, parameterNamed } from './params'

/**
 * Slack in seconds for rounding in times: on a clip of 5s, 5.0000005 still passes and is then
 * clamped to 5.
 */
const CLOSE = 0.000001

export const keyframeEffect: AgentTool = {
  name: 'keyframe_effect',
  description:
    "Set a keyframe on a parameter of an effect instance (see effectInstances in list_state; parameter names from list_effects). time is CLIP-relative seconds (0 = clip start) and snaps to the frame grid. The first keyframe also sets the parameter's base value; a keyframe already on that frame is replaced.",
  input: {
    clip_id: { type: 'string' },
    instance_id: { type: 'string' },
    param: { type: 'string' },
    time: { type: 'number' },
    value: {
      description: 'New value — a number for numeric parameters (clamped to the parameter range).',
    },
  },
  required: ['clip_id', 'instance_id', 'param', 'time', 'value'],
  changes: true,
  run(project, input) {
    const { clip_id: clipId, instance_id: wanted, param: given, time } = input
    const { clip, instance } = instanceNamed(project, clipId, wanted)
    const { instanceId } = instance
    if (time < -CLOSE || time > clip.duration + CLOSE)
      refuse(`time ${time}s is outside the clip (0..${clip.duration}s, clip-relative)`)
    const notes: string[] = []
    const definition = definitionOfUse(instance)
    const parameter = definition && parameterNamed(definition, given)
    // Without a known definition or parameter there is nothing to check against, so the name and
    // the value go on as given.
    const param = parameter?.name ?? given
    if (parameter && !parameter.keyframeable) refuse(`${param} can't change over time: use update_effect`)
    const value = parameter ? coerceEffectParam(parameter, input.value, notes) : input.value
    // A frame rate of 0 or none falls back to 30, as snapping needs a usable grid.
    const fps = project.state().fps || 30
    const at = clamp(time, 0, clip.duration)
    const actions = planSetEffectParam({ clip, instance, paramName: param }, value, at, {
      fps,
      autoKeyframe: true,
    })
    project.apply(actions)
    const [first] = actions
    // The time comes from the planned action where the first one adds a keyframe. For other plans
    // it is worked out on the same frame grid, so the answer doesn't repeat an unsnapped time.
    const made = first?.type === 'ADD_EFFECT_KEYFRAME' ? first.payload.keyframe.time : snapToFrame(at, fps)
    return { clipId, instance_id: instanceId, param, time: made, value, ...withWarnings(notes) }
  },
}

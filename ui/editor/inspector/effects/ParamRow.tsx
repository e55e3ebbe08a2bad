/*
 * Connects one effect parameter to the editor: it reads the value, draws the control and turns a
 * change into planned actions that are applied. Slider parameters follow the clip's time and get
 * the keyframe row, the others show their stored value. Both write through useSetEffectParam,
 * which the curve graphs share.
 */
import {
  clipLocalTime,
  effectParamValueAt,
  isSliderParam,
  planAddEffectKeyframe,
  planClearEffectKeyframes,
  planSetEffectParam,
  planToggleEffectKeyframe,
} from '@/common/editing/effects'
import type { EffectParameter } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { useClip, useClipTime } from '../panel/ClipContext'
import { AnimatedParamRow } from './AnimatedParamRow'
import { EffectParamControl, labelOf } from './ParamControl'

interface ParamRowProps {
  effect: EffectInstance
  parameter: EffectParameter
}

function SliderParamRow({ effect, parameter }: ParamRowProps) {
  const { apply } = useEditor()
  const setParam = useSetEffectParam(effect, true)
  const { clip, goToClipTime } = useClip()
  const fps = useEditorSelector((state) => state.fps || 30)
  const time = useClipTime()
  const { name } = parameter
  const target = { clip, instance: effect, paramName: name }
  const keyframes = effect.keyframes?.[name] ?? []
  // The value at the current time. It is what the control shows, what a new keyframe is given, and
  // what is handed over when the animation is cleared, so that the picture there can stay the
  // same.
  const value = effectParamValueAt(effect, parameter, time)

  return (
    <AnimatedParamRow
      label={labelOf(parameter)}
      keyframes={keyframes}
      time={time}
      duration={clip.duration}
      fps={fps}
      onSeek={goToClipTime}
      onAnimate={() => apply(planAddEffectKeyframe(target, time, value, fps))}
      onClearAnimation={() => apply(planClearEffectKeyframes(target, value))}
      onToggleKey={() => apply(planToggleEffectKeyframe(target, time, value, fps))}
    >
      <EffectParamControl parameter={parameter} value={value} onChange={(next) => setParam(name, next)} />
    </AnimatedParamRow>
  )
}

export function useSetEffectParam(instance: EffectInstance, isSlider = false) {
  const { apply, getState, playhead } = useEditor()
  const { clip } = useClip()
  return (paramName: string, value: unknown) => {
    // Read when a value is set, not when the row is drawn, so the time and the automatic keyframe
    // setting are those of that moment.
    const { fps, autoKeyframe } = getState()
    const options = { fps: fps || 30, autoKeyframe: isSlider && autoKeyframe }
    const time = clipLocalTime(clip, playhead.getTime())
    // The merge key joins instance and parameter, so changes to one slider share a key while
    // another parameter or effect has a different one.
    apply(planSetEffectParam({ clip, instance, paramName }, value, time, options), {
      merge: `${instance.instanceId}|${paramName}`,
    })
  }
}

function PlainParamRow({ effect, parameter }: ParamRowProps) {
  const setParam = useSetEffectParam(effect)
  return (
    <div className="ml-6">
      <EffectParamControl
        parameter={parameter}
        value={effect.params?.[parameter.name]}
        onChange={(next) => setParam(parameter.name, next)}
      />
    </div>
  )
}

/**
 * Two components instead of a condition inside one, as they call different hooks: a plain row
 * doesn't follow the clip's time.
 */
export const EffectParamRow = (props: ParamRowProps) =>
  isSliderParam(props.parameter) ? <SliderParamRow {...props} /> : <PlainParamRow {...props} />

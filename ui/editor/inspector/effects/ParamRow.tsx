import {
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
  const { apply, getState } = useEditor()
  const { clip, goToClipTime } = useClip()
  const fps = useEditorSelector((state) => state.fps || 30)
  const time = useClipTime()
  const { name } = parameter
  const target = { clip, instance: effect, paramName: name }
  const keyframes = effect.keyframes?.[name] ?? []
  const value = effectParamValueAt(effect, parameter, time)

  const change = (next: unknown) => {
    const { autoKeyframe } = getState()
    apply(planSetEffectParam(target, next, time, { fps, autoKeyframe }), {
      merge: `${effect.instanceId}|${name}`,
    })
  }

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
      <EffectParamControl parameter={parameter} value={value} onChange={change} />
    </AnimatedParamRow>
  )
}

export function useSetEffectParam(effect: EffectInstance) {
  const { apply, getState, playhead } = useEditor()
  const { clip } = useClip()
  return (name: string, value: unknown) => {
    const time = Math.max(0, playhead.getTime() - clip.start)
    const fps = getState().fps || 30
    apply(planSetEffectParam({ clip, instance: effect, paramName: name }, value, time, { fps }), {
      merge: `${effect.instanceId}|${name}`,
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

export const EffectParamRow = (props: ParamRowProps) =>
  isSliderParam(props.parameter) ? <SliderParamRow {...props} /> : <PlainParamRow {...props} />

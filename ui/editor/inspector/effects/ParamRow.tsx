import type { EffectParameter } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import {
  dispatchAll,
  effectParamValueAt,
  isSliderParam,
  planAddEffectKeyframe,
  planClearEffectKeyframes,
  planSetEffectParam,
  planToggleEffectKeyframe,
} from '@/ui/editor/effects'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { useClip, useClipTime } from '../panel/ClipContext'
import { dispatchAsOneStep } from '../panel/gesture'
import { AnimatedParamRow } from './AnimatedParamRow'
import { EffectParamControl, labelOf } from './ParamControl'

interface ParamRowProps {
  effect: EffectInstance
  parameter: EffectParameter
}

function SliderParamRow({ effect, parameter }: ParamRowProps) {
  const { dispatch, getState } = useEditor()
  const { clip, goToClipTime } = useClip()
  const fps = useEditorSelector((state) => state.fps || 30)
  const time = useClipTime()
  const { name } = parameter
  const keyframes = effect.keyframes?.[name] ?? []
  const value = effectParamValueAt(effect, parameter, time)

  const change = (next: unknown) => {
    const { autoKeyframe } = getState()
    const actions = planSetEffectParam(clip, effect, name, next, time, { fps, autoKeyframe })
    const changes = actions.filter(({ type }) => !type.endsWith('_TRANSACTION'))
    // A drag that sets keyframes is one step of undo.
    if (changes.some(({ type }) => type === 'ADD_EFFECT_KEYFRAME'))
      dispatchAsOneStep(dispatch, changes, 'UPDATE_EFFECT_INSTANCE')
    else dispatchAll(dispatch, actions)
  }

  return (
    <AnimatedParamRow
      label={labelOf(parameter)}
      keyframes={keyframes}
      time={time}
      duration={clip.duration}
      fps={fps}
      onSeek={goToClipTime}
      onAnimate={() => dispatchAll(dispatch, planAddEffectKeyframe(clip, effect, name, time, value, fps))}
      onClearAnimation={() => dispatchAll(dispatch, planClearEffectKeyframes(clip, effect, name, value))}
      onToggleKey={() =>
        dispatchAll(dispatch, planToggleEffectKeyframe(clip, effect, name, time, value, fps))
      }
    >
      <EffectParamControl parameter={parameter} value={value} onChange={change} />
    </AnimatedParamRow>
  )
}

/** Sets parameters that can't be keyed. */
export function useSetEffectParam(effect: EffectInstance) {
  const { dispatch, getState, playhead } = useEditor()
  const { clip } = useClip()
  return (name: string, value: unknown) => {
    const time = Math.max(0, playhead.getTime() - clip.start)
    const fps = getState().fps || 30
    dispatchAll(dispatch, planSetEffectParam(clip, effect, name, value, time, { fps }))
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

import { createContext, useContext } from 'react'
import { clamp } from '@/common/basics'
import { propertyActions } from '@/common/editing'
import { clipLocalTime } from '@/common/editing/effects'
import { keyframeValueAt } from '@/common/keyframes'
import type { ClipExpression, ClipProps, PropsPatch, TimelineClip } from '@/common/project'
import { type EditorContextValue, usePlayheadTime } from '@/ui/editor/state'
import { planKeyframeToggle } from './propertyEdit'

interface ClipServices {
  clip: TimelineClip
  editClipProperty(property: string, value: unknown): void
  toggleKeyframeAtPlayhead(property: string, time: number, value: unknown): void
  setClipPropDirect(property: string, value: unknown): void
  /** Several edits that are one step of undo. */
  editClipProperties(values: ClipProps): void
  /** Sets properties that can't be keyed. */
  changeProps(values: PropsPatch): void
  openExpressionEditor(property: string, expression: ClipExpression | null): void
  /** Seeks to a time inside of the clip. */
  goToClipTime(time: number): void
}

export function createClipServices(
  { apply, dispatch, getState, playhead }: EditorContextValue,
  clip: TimelineClip,
  openExpressionEditor: ClipServices['openExpressionEditor'],
): ClipServices {
  const clipTime = () => clipLocalTime(clip, playhead.getTime())
  const editClipProperties = (values: ClipProps) => {
    const actions = Object.entries(values).flatMap(([property, value]) =>
      propertyActions(getState(), clip, property, value, clipTime()),
    )
    if (actions.length === 1) dispatch(actions[0]!)
    else apply(actions, { merge: `props|${clip.id}|${Object.keys(values)}` })
  }
  return {
    clip,
    openExpressionEditor,
    editClipProperties,
    editClipProperty: (property, value) => editClipProperties({ [property]: value }),
    changeProps(values) {
      const [[property, value] = [], ...more] = Object.entries(values)
      // Edits of one property in a row make one step.
      const change = more.length ? { props: values } : { property, value }
      const said = 'text' in values && { time: clipTime() }
      dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, ...change, ...said } })
    },
    toggleKeyframeAtPlayhead: (property, _time, value) =>
      dispatch(planKeyframeToggle(getState(), clip, property, value, clipTime())),
    setClipPropDirect: (property, value) =>
      dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, property, value } }),
    goToClipTime(wanted) {
      // The next keyframe of a cut clip can lie outside of it.
      const time = clip.start + clamp(wanted, 0, clip.duration)
      playhead.seek(time)
      dispatch({ type: 'REQUEST_SEEK', payload: { time } })
    },
  }
}

export const ClipContext = createContext<ClipServices | null>(null)

export function useClip(): ClipServices {
  const services = useContext(ClipContext)
  if (!services) throw new Error('useClip must be used within the inspector of a clip')
  return services
}

/** Seconds from the clip's start, a few times a second while playing. */
export const useClipTime = () => clipLocalTime(useClip().clip, usePlayheadTime({ maxHz: 8 }))

/** A property as it stands at the playhead. */
export function valueAtPlayhead<Value>(
  clip: TimelineClip,
  property: string,
  time: number,
  fallback: Value,
): Value {
  const fixed = (clip.props?.[property] as Value | undefined) ?? fallback
  return keyframeValueAt(clip.keyframes, property, time, fixed)
}

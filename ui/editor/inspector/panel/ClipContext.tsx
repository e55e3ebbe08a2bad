import { createContext } from 'react'
import { clamp } from '@/common/basics'
import { actionWith, type EditorAction, keyframeAction, propertyActions } from '@/common/editing'
import { clipLocalTime, keyframeNear } from '@/common/editing/effects'
import { keyframeValueAt } from '@/common/keyframes'
import {
  type ClipExpression,
  type ClipProps,
  isInClip,
  type PropsPatch,
  propertyOfClip,
  settingOfClip,
  type TimelineClip,
} from '@/common/project'
import { type EditorContextValue, usePlayheadTime } from '@/ui/editor/state'
import { useNeeded } from '@/ui/shell/kit'
import { kept } from '@/ui/shell/store'
import { isShared, together } from './forAll'

interface ClipServices {
  clip: TimelineClip
  /** The clip, and all others that get what it gets. */
  meant(): readonly TimelineClip[]
  editClipProperty(property: string, value: unknown): void
  toggleKeyframeAtPlayhead(property: string, time: number, value: unknown): void
  setClipPropDirect(property: string, value: unknown): void
  /** Several edits that are one step of undo; each clip may need its own, such as those that its picture's size asks for. */
  editClipProperties(values: ClipProps | ((clip: TimelineClip) => ClipProps)): void
  /** Sets properties that can't be keyed. */
  changeProps(values: PropsPatch): void
  openExpressionEditor(property: string, expression: ClipExpression | null): void
  goToClipTime(time: number): void
  /** Changes that a section has worked out for each clip that is meant. */
  applyEach: EditorContextValue['apply']
}

interface ForAll extends Pick<ClipServices, 'meant'> {
  /** Does to the others what it does to the clip. */
  editor: Pick<EditorContextValue, 'dispatch'>
}

export function createClipServices(
  editor: EditorContextValue,
  clip: TimelineClip,
  openExpressionEditor: ClipServices['openExpressionEditor'],
  { editor: { dispatch }, meant }: ForAll = { editor, meant: () => [clip] },
): ClipServices {
  const { apply, getState, playhead } = editor
  const clipTime = (one = clip) => clipLocalTime(one, playhead.getTime())
  const isThere = (one: TimelineClip) => isInClip(one, { time: playhead.getTime() - one.start })
  /** Somewhere else in the film nobody sees which of its keyframes would change. */
  const isMoved = ({ keyframes }: TimelineClip, property: string) => Boolean(keyframes?.[property]?.length)
  /** As a title that doesn't glow has nothing for the colour of another's glow. */
  const hasNothingFor = (one: TimelineClip, property: string) => {
    const { needs = {}, moves } = propertyOfClip(one, property) ?? {}
    return !moves && Object.keys(needs).some((name) => settingOfClip(clip, name) && !settingOfClip(one, name))
  }
  const editClipProperties: ClipServices['editClipProperties'] = (values) => {
    const valuesOf = typeof values === 'function' ? values : () => values
    const all = meant().flatMap((one) =>
      Object.entries(valuesOf(one)).flatMap(([property, value]) =>
        one.id === clip.id ||
        (isShared(clip, one, property) &&
          !hasNothingFor(one, property) &&
          (isThere(one) || !isMoved(one, property)))
          ? propertyActions(getState(), one, property, value, clipTime(one))
          : [],
      ),
    )
    apply(together(all), { merge: `props|${clip.id}|${Object.keys(valuesOf(clip))}` })
  }
  return {
    clip,
    meant,
    applyEach: apply,
    openExpressionEditor,
    editClipProperties,
    editClipProperty: (property, value) => editClipProperties({ [property]: value }),
    changeProps(values) {
      const [[property, value] = [], ...more] = Object.entries(values)
      // Edits of one property in a row make one step.
      const change = more.length ? { props: values } : { property, value }
      dispatch(actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, ...change }))
    },
    toggleKeyframeAtPlayhead(property, _time, value) {
      const state = getState()
      const nearIn = (one: TimelineClip) =>
        keyframeNear(one.keyframes?.[property], clipTime(one), state.fps || 30)
      const isLike = (one: TimelineClip) =>
        isThere(one) && isShared(clip, one, property) && !nearIn(one) === !nearIn(clip)
      const toggled = (one: TimelineClip): EditorAction => {
        const near = nearIn(one)
        if (near) return { type: 'REMOVE_KEYFRAME', payload: { clipId: one.id, property, time: near.time } }
        const fixed = settingOfClip(one, property) ?? value
        const own = keyframeValueAt(one.keyframes, property, clipTime(one), fixed)
        return keyframeAction(state, one, property, clipTime(one), one.id === clip.id ? value : own)
      }
      apply(meant().flatMap((one) => (one.id === clip.id || isLike(one) ? toggled(one) : [])))
    },
    setClipPropDirect: (property, value) =>
      dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, property, value } }),
    goToClipTime(wanted) {
      playhead.pause()
      // The next keyframe of a cut clip can lie outside of it.
      playhead.seek(clip.start + clamp(wanted, 0, clip.duration))
    },
  }
}

export const ClipContext = createContext<ClipServices | null>(null)

export const useClip = () => useNeeded(ClipContext, 'useClip must be used within the inspector of a clip')

function lastOf<Value>({ id }: TimelineClip, part: string, now: Value) {
  const place = `${id} last ${part}`
  if (now) kept.set(place, now)
  return kept.get(place) as NonNullable<Value> | undefined
}

/** What a clip had last: a switch that takes it away brings it back, whatever was shown since. */
export const useLast = <Value,>(part: string, value: Value) => lastOf(useClip().clip, part, value)

/** The same of each clip that is meant. */
export function useLastOfEach<Value>(part: string, read: (clip: TimelineClip) => Value) {
  const { meant } = useClip()
  for (const one of meant()) lastOf(one, part, read(one))
  return (one: TimelineClip) => lastOf(one, part, read(one))
}

/** Seconds from the clip's start, a few times a second while playing. */
export const useClipTime = () => clipLocalTime(useClip().clip, usePlayheadTime({ maxHz: 8 }))

export function valueAtPlayhead<Value>(clip: TimelineClip, property: string, time: number, fallback: Value) {
  const fixed = (clip.props?.[property] as Value | undefined) ?? fallback
  return keyframeValueAt(clip.keyframes, property, time, fixed)
}

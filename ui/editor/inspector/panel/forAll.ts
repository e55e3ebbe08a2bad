import { isRecord, recordIn } from '@/common/basics'
import { type ActionPayload, type ActionType, type EditorAction, historyCoalesceKey } from '@/common/editing'
import { clipById, matchingLookId, planEffectParams, planLook, simpleColorOf } from '@/common/editing/effects'
import type { SimpleColor } from '@/common/effects'
import { valuesEqual } from '@/common/graphics'
import {
  clipKind,
  type EffectInstance,
  isInClip,
  type PropsPatch,
  propertyOfClip,
  type SpeedSettings,
  type TimelineClip,
  valueAtPath,
} from '@/common/project'
import { DEFAULT_SPEED } from '@/common/speed'
import { clipsReadBy } from '@/common/timeline'
import { type Chosen, chosenLeaders, type HasThese, isGroup, meantWith, speedEdits } from '@/ui/editor/kit'
import type { EditorContextValue } from '@/ui/editor/state'

/** What people are told about that; null while one clip is chosen. */
export function meantNote(
  state: Chosen,
  shown: TimelineClip,
  hasThese: HasThese = () => true,
  /** Of the playhead. */
  time?: number,
): string | null {
  const chosen = state.selectedClipIds.length < 2 ? [] : chosenLeaders(state)
  if (chosen.length < 2) return null
  if (isGroup(chosen, shown)) return 'Eine Gruppe ist ausgewählt. Geändert wird nur dieser Clip.'
  const meant = meantWith(state, shown, hasThese)
  const count = meant.length
  const isAway = (clip: TimelineClip) => time !== undefined && !isInClip(clip, { time: time - clip.start })
  const others = chosen.filter(({ clip }) => clip.id !== shown.id)
  return [
    count > 1 ? `Gilt für alle ${count} ausgewählten Clips.` : 'Gilt für diesen Clip.',
    others.some(({ clip, isFree }) => !isFree && hasThese(clip)) && 'Gesperrte bleiben, wie sie sind.',
    others.some(({ clip: { keyframes = {} } }) => Object.values(keyframes).some((list) => list.length > 0)) &&
      'Bewegungen bleiben in Clips, in denen die Abspielposition nicht steht.',
    meant.some(isAway) && 'Keyframes bekommen nur Clips, in denen die Abspielposition steht.',
    // Films and photos are set in the same places, titles and shapes in their own.
    others.some(({ clip }) => !hasThese(clip) || clipKind(clip)?.tabs[0] !== clipKind(shown)?.tabs[0]) &&
      'Clips anderer Art bekommen nur, was auch sie haben.',
  ]
    .filter(Boolean)
    .join(' ')
}

const isAlike = (one: TimelineClip, other: TimelineClip) =>
  one.type === other.type && !one.captionData === !other.captionData

/** A clip without such a record goes without, and doesn't get it by what is set of another's. */
const PARTS = 'stroke taper gradient particleEmitter rollCrawl clipRect mask textPath autoExposure'.split(' ')

const lacks = ({ props }: TimelineClip, path: readonly string[]) =>
  path.some((key, i) => PARTS.includes(key) && !valueAtPath(props, path.slice(0, i + 1).join('.')))

/** Whether two clips keep a property in the same place: titles and films stand somewhere, and only titles have a font. */
export function isShared(one: TimelineClip, other: TimelineClip, name: string): boolean {
  if (lacks(other, name.split('.').slice(0, -1))) return false
  const [row, same] = [one, other].map((clip) => propertyOfClip(clip, name))
  return isAlike(one, other) || Boolean(row && same && row.at === same.at)
}

/** Another value with what changed between two: whatever else it says stays. */
function changedLike(other: unknown, before: unknown, after: unknown, name: string): unknown {
  if (!isRecord(after)) return after
  if (PARTS.includes(name) && isRecord(before) !== isRecord(other)) return other
  const was = recordIn(before)
  const next = isRecord(other) ? { ...other } : {}
  for (const key of new Set([...Object.keys(was), ...Object.keys(after)])) {
    if (valuesEqual(was[key], after[key])) continue
    if (key in after) next[key] = changedLike(next[key], was[key], after[key], key)
    else delete next[key]
  }
  return next
}

const settingIn = (clip: TimelineClip, name: string): unknown =>
  clip.props?.[name] ?? (clip as unknown as Record<string, unknown>)[name]

export const speedOf = ({ speed }: TimelineClip): SpeedSettings & { rate: number } => ({
  ...DEFAULT_SPEED,
  ...speed,
  rate: speed?.rate || 1,
  audio: { ...DEFAULT_SPEED.audio, ...speed?.audio },
})

type Copies = {
  [Type in ActionType]?: (
    payload: NonNullable<ActionPayload<Type>>,
    from: TimelineClip,
    to: TimelineClip,
  ) => EditorAction[]
}

/** An effect of one clip, and what another one has for it: the second blur means the second there. */
function sameEffect({ effectInstances = [] }: TimelineClip, instanceId: string, to: TimelineClip) {
  const own = effectInstances.find((instance) => instance.instanceId === instanceId)
  const isSame = ({ effectId }: EffectInstance) => effectId === own?.effectId
  const same = own && to.effectInstances?.filter(isSame)[effectInstances.filter(isSame).indexOf(own)]
  return [own, same] as const
}

/** What is done to an effect as a whole is done to that of another clip, too; what is off already stays so. */
const ofSameEffect =
  (type: 'TOGGLE_EFFECT' | 'REMOVE_EFFECT_INSTANCE') =>
  ({ instanceId }: { instanceId: string }, from: TimelineClip, to: TimelineClip): EditorAction[] => {
    const [own, same] = sameEffect(from, instanceId, to)
    if (!same || (type === 'TOGGLE_EFFECT' && same.enabled !== own?.enabled)) return []
    return [{ type, payload: { clipId: to.id, instanceId: same.instanceId } }]
  }

/** How what was changed of one clip is changed of another. What isn't named here means the one clip alone. */
const COPIES: Copies = {
  UPDATE_CLIP_PROPS({ property, value, props = { [property!]: value } }, from, to) {
    const colour = props.simpleColor as SimpleColor | undefined
    // With a look, each clip keeps what it had by hand until that is taken away.
    if (colour && !valuesEqual(colour.beforeLook, simpleColorOf(from).beforeLook))
      return planLook(to, matchingLookId(colour.adjust ?? {})).slice(0, 1)
    const shared = Object.entries(props).filter(([name]) => isShared(from, to, name))
    const changed = shared.filter(([name, next]) => !valuesEqual(settingIn(from, name), next))
    // Who chooses once more what the shown clip has means the others.
    const values = (changed.length > 0 ? changed : shared).map(([name, next]) => [
      name,
      changedLike(settingIn(to, name), settingIn(from, name), next, name),
    ])
    if (values.length === 0) return []
    return [{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: to.id, props: Object.fromEntries(values) } }]
  },
  UPDATE_CLIP_SPEED({ speed }, from, to) {
    const { audio, transition } = speedOf(to)
    // Whoever changes the pace means all of it: a rate does nothing along another clip's curve.
    const next = valuesEqual(speed.audio, speedOf(from).audio)
      ? { ...speed, audio, transition }
      : { ...speedOf(to), audio: speed.audio }
    return [{ type: 'UPDATE_CLIP_SPEED', payload: { clipId: to.id, speed: next } }]
  },
  UPDATE_SPEED_TRANSITION({ transition }, { speed: { transition: was } = {} }, { id: clipId, speed }) {
    const own = speed?.transition
    // Who makes an effect stronger gives none to clips without one; with another, each keeps its strength.
    const changed = own && (changedLike(own, was, transition, 'transition') as typeof transition)
    const isOther = transition && transition.effectId !== was?.effectId
    const next = isOther ? { ...transition, ...own, effectId: transition.effectId } : changed
    return [{ type: 'UPDATE_SPEED_TRANSITION', payload: { clipId, transition: next ?? null } }]
  },
  SET_FRAME_BLENDING: (payload, _, { id: clipId }) => [
    { type: 'SET_FRAME_BLENDING', payload: { ...payload, clipId } },
  ],
  APPLY_LUT: (payload, _, { id: clipId }) => [{ type: 'APPLY_LUT', payload: { ...payload, clipId } }],
  // Whom the others follow goes its own way.
  SET_EXPRESSION: (payload, _, { id: clipId }) =>
    clipsReadBy(payload.expression).flat().includes(clipId)
      ? []
      : [{ type: 'SET_EXPRESSION', payload: { ...payload, clipId } }],
  UPDATE_LOOK_PARAMS: (payload, { effectId }, to) =>
    to.effectId === effectId ? [{ type: 'UPDATE_LOOK_PARAMS', payload: { ...payload, clipId: to.id } }] : [],
  ADD_EFFECT_INSTANCE: ({ effectInstance: { effectId, params } }, _, to) =>
    planEffectParams(to, effectId, params ?? {}),
  UPDATE_EFFECT_INSTANCE({ instanceId, updates: { params, enabled } }, from, to) {
    const [own, same] = sameEffect(from, instanceId, to)
    // A clip that an effect looks at can't look at itself.
    if (!own || !params || Object.values(params).flat().includes(to.id)) return []
    // Grades switch theirs on, and bring it to clips without one.
    if (enabled || !same) return enabled ? planEffectParams(to, own.effectId, params) : []
    const payload = { clipId: to.id, instanceId: same.instanceId, updates: { params } }
    return [{ type: 'UPDATE_EFFECT_INSTANCE', payload }]
  },
  TOGGLE_EFFECT: ofSameEffect('TOGGLE_EFFECT'),
  REMOVE_EFFECT_INSTANCE: ofSameEffect('REMOVE_EFFECT_INSTANCE'),
}

type PropsChange = Extract<EditorAction, { type: 'UPDATE_CLIP_PROPS' }>

const propsOf = ({ payload: { props, property, value } }: PropsChange): PropsPatch =>
  props ?? { [property!]: value }

/** Words have a time. */
const isPlain = (action: EditorAction): action is PropsChange =>
  action.type === 'UPDATE_CLIP_PROPS' && !action.payload.compositionId && action.payload.time === undefined

/** Changes of many clips' properties as one: each alone would look at the whole film anew. */
export function together(actions: readonly EditorAction[]): EditorAction[] {
  const byClip = new Map<string, PropsPatch>()
  for (const action of actions.filter(isPlain)) {
    const { clipId } = action.payload
    byClip.set(clipId, { ...byClip.get(clipId), ...propsOf(action) })
  }
  const [first, ...others] = [...byClip].map(([clipId, props]) => ({ clipId, props }))
  if (!first || others.length === 0) return [...actions]
  return [
    { type: 'UPDATE_CLIP_PROPS', payload: { ...first, others } },
    ...actions.filter((action) => !isPlain(action)),
  ]
}

/** The editor for sections of the inspector: what they change of the shown clip is changed of all that are meant. */
export function editorOfAll(
  editor: EditorContextValue,
  shownId: string,
  hasThese?: HasThese,
): EditorContextValue {
  function withOthers(actions: readonly EditorAction[]): readonly EditorAction[] {
    const state = editor.getState()
    const shown = clipById(state, shownId)
    const meant = shown ? meantWith(state, shown, hasThese) : []
    if (meant.length < 2 || actions[0]?.type === 'REMOVE_EFFECT_KEYFRAME') return actions
    const idOf = ({ payload }: EditorAction) => (isRecord(payload) ? payload.clipId : undefined)
    const all = actions.flatMap((action) => {
      const copy = COPIES[action.type] as Copies['UPDATE_CLIP_PROPS']
      if (!copy || idOf(action) !== shownId) return action
      return meant.flatMap((to) => (to === shown ? action : copy(action.payload as never, shown!, to)))
    })
    const speeds = all.filter((action) => action.type === 'UPDATE_CLIP_SPEED')
    return [
      ...speedEdits(state.tracks, new Map(speeds.map(({ payload }) => [payload.clipId!, payload.speed]))),
      ...together(all.filter((action) => action.type !== 'UPDATE_CLIP_SPEED')),
    ]
  }
  return {
    ...editor,
    apply: (actions, options) => editor.apply(withOthers(actions), options),
    dispatch(action) {
      const actions = COPIES[action.type] ? withOthers([action]) : [action]
      if (actions[0] === action && actions.length === 1) editor.dispatch(action)
      else editor.apply(actions, { merge: historyCoalesceKey(action) })
    },
  }
}

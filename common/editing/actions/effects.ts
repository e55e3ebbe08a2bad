/*
 * Edits the effects and transitions of clips and keeps the editor's lists of effect presets,
 * favourites and recently used effects. The helpers nest: onEffect narrows a clip edit to the
 * instance with the payload's instanceId, and onKeyframes narrows that to the keyframe list of one
 * parameter. Applying a stack and loading a preset share stackOnto, which refits masks and effects
 * to the present canvas by way of a throwaway state with one clip. Saving a preset notes the
 * canvas that this refit reads later.
 */
import { generateId } from '@/common/basics'
import {
  type ClipEffect,
  canvasOf,
  type EditorState,
  type EffectInstance,
  type EffectPreset,
  isSameTime,
  type Keyframe,
  type TimelineClip,
  type TimelineTrack,
  type Transition,
} from '@/common/project'
import { clipTitle, labelled } from '../history/names'
import { withMasksOf } from '../ops/effectMasks'
import { effectsWithPicture } from '../ops/effectsWithPicture'
import { mapList, updateClipById, withEntry, withoutEntry, withPart } from '../ops/find'
import { withEffects } from '../ops/grade'
import { setKeyframeAt } from '../ops/keyframes'
import { masksWithPicture } from '../ops/masksWithPicture'
import { withControlNamed } from '../ops/namesInCode'
import { merging, silent, step } from '../reducer/definition'
import { clipStep, onClip, putting } from './clipField'

/**
 * The list is cut after the new id has been put in front, so an eleventh effect pushes out the
 * oldest, while using one of the ten again just moves it forward.
 */
const RECENT_EFFECTS = 10

/** Newest first, each once. */
export const withRecentEffect = (state: EditorState, effectId: string): EditorState => ({
  ...state,
  effectRecent: [effectId, ...state.effectRecent.filter((id) => id !== effectId)].slice(0, RECENT_EFFECTS),
})

/** Effects, with the masks that they are limited to. */
type Stack = Omit<EffectPreset, 'id' | 'name'>

/** As if the clip had had them already when its film still was as large as the one that they were kept in. */
const stackOnto = (state: EditorState, clipId: string, stack: Stack) =>
  updateClipById(state, clipId, (clip) => {
    // The clip's own masks come off before the stack is spread over it, so the fitting below sees
    // the masks of the stack or none at all.
    const tracks = [{ clips: [{ ...clip, bezierMasks: undefined, ...stack }] }] as TimelineTrack[]
    const after = { ...state, compositions: [], tracks }
    // Spreading a missing frame adds nothing, so a stack without one counts as made on the present
    // canvas.
    const before = { ...after, canvasSettings: { ...state.canvasSettings, ...stack.frame } }
    // Masks are fitted first, and the effects then in the state that already holds those masks.
    // The assertions need both helpers to hand back the one track with its one clip.
    const fitted = effectsWithPicture(before, masksWithPicture(before, after)).tracks[0]!.clips[0]!
    // Colour effects of a kind that the stack brings none of stay on the clip: liftGammaGain,
    // hueCurves and sharpen, given a stack of gaussianBlur and hueCurves, end as liftGammaGain,
    // gaussianBlur, hueCurves.
    return withEffects(withMasksOf(clip, fitted, true), fitted.effectInstances!)
  })

/**
 * Instances with another id pass through as the same objects, so an unknown instanceId changes no
 * effect.
 */
const onEffect = <More = object>(
  change: (effect: EffectInstance, payload: { instanceId: string } & More) => EffectInstance,
) =>
  onClip((clip, payload: { instanceId: string } & More) =>
    mapList(clip, 'effectInstances', (effect) =>
      effect.instanceId === payload.instanceId ? change(effect, payload) : effect,
    ),
  )

/**
 * Parameters are merged one by one, while other fields are replaced whole. Without the last line,
 * updating { b: 3 } on { a: 1, b: 2 } would lose a.
 */
const updateEffect = onEffect((effect, { updates }: { updates: Partial<EffectInstance> }) => ({
  ...effect,
  ...updates,
  params: { ...effect.params, ...updates.params },
}))

/**
 * Effects that the payload doesn't name go behind the named ones and keep their order among
 * themselves, as the sort is stable: a, b, c with the ids [c, a] become c, a, b.
 */
function reorder(clip: TimelineClip, { instanceIds }: { instanceIds: string[] }): TimelineClip {
  const place = (effect: EffectInstance) => {
    const index = instanceIds.indexOf(effect.instanceId)
    return index < 0 ? instanceIds.length : index
  }
  // The sort works on a copy, since the old array still belongs to the previous state. Just the
  // effects that already carry an order number get a new one.
  const effectInstances = (clip.effectInstances ?? [])
    .toSorted((a, b) => place(a) - place(b))
    .map((effect, order) => (effect.order === undefined ? effect : { ...effect, order }))
  return { ...clip, effectInstances }
}

/**
 * A parameter without keyframes starts from an empty list, and removing its last keyframe leaves
 * an empty list behind, not a missing one.
 */
const onKeyframes = <More>(change: (list: Keyframe<unknown>[], payload: More) => Keyframe<unknown>[]) =>
  onEffect((effect, payload: { paramName: string } & More) => {
    const list = change(effect.keyframes?.[payload.paramName] ?? [], payload)
    return { ...effect, keyframes: { ...effect.keyframes, [payload.paramName]: list } }
  })

const TRANSITION_PHRASES: Record<string, string> = {
  cut: 'a straight cut',
  hard_cut: 'a straight cut',
  crossfade: 'a crossfade',
  dissolve: 'a crossfade',
  fade: 'a crossfade',
  dip_to_black: 'a dip to black',
  dipToBlack: 'a dip to black',
  j_cut: 'a cut where the next audio starts early',
  l_cut: 'a cut where this audio carries over',
  jump_cut: 'a jump cut',
  whip_pan: 'a whip-pan transition',
  whipPan: 'a whip-pan transition',
}

/**
 * Null as the transition clears the sides that it is put on.
 */
interface AddTransition {
  clipAId?: string | null
  clipBId?: string | null
  transition: Transition | null
}

export const effectActions = {
  ADD_EFFECT_INSTANCE: step(
    (state, { clipId, effectInstance }: { clipId: string; effectInstance: EffectInstance }) => {
      // An unchanged state comes back as the same object, which is how an effect that reached no
      // clip is kept out of the recent ones.
      const added = updateClipById(state, clipId, (clip) =>
        withEntry(clip, 'effectInstances', effectInstance),
      )
      return added === state ? state : withRecentEffect(added, effectInstance.effectId)
    },
    ({ effectInstance }) =>
      labelled('Effekt', null, effectInstance.name || effectInstance.effectId || effectInstance.instanceId),
  ),
  UPDATE_EFFECT_INSTANCE: merging((state, payload: Parameters<typeof updateEffect>[1]) => {
    const { clipId, instanceId, updates } = payload
    const { name } = updates
    // The control is renamed in the state that still holds the effect's old name; after the update
    // that name would be gone.
    return updateEffect(name ? withControlNamed(state, clipId, instanceId, name) : state, payload)
  }, 'Effekt-Parameter'),
  REMOVE_EFFECT_INSTANCE: clipStep((clip, { instanceId }: { instanceId: string }) => {
    const effectInstances = clip.effectInstances?.filter((effect) => effect.instanceId !== instanceId)
    // Equal lengths mean that nothing was removed, also when the clip has no effect list and both
    // are undefined; the clip itself is then returned.
    return effectInstances?.length === clip.effectInstances?.length ? clip : { ...clip, effectInstances }
  }, 'Effekt entfernen'),
  /** Of a clip that lays a look over the film. */
  UPDATE_LOOK_PARAMS: merging(
    onClip((clip, { params }: { params: Record<string, unknown> }) => withPart(clip, 'effectParams', params)),
    'Overlay',
  ),
  TOGGLE_EFFECT: step(
    onEffect((effect) => ({ ...effect, enabled: !effect.enabled })),
    'Effekt umschalten',
  ),
  REORDER_EFFECTS: clipStep(reorder, 'Effekte umsortieren'),
  APPLY_EFFECT_STACK: step((state, { clipId, ...stack }: { clipId: string } & Stack) =>
    stackOnto(state, clipId, stack),
  ),
  ADD_EFFECT_TO_CLIP: clipStep(
    (clip, { effect }: { effect: ClipEffect }) => withEntry(clip, 'effects', effect),
    'Effekt',
  ),
  ADD_EFFECT_KEYFRAME: step(
    onKeyframes((list, { keyframe }: { keyframe: Keyframe<unknown> }) => setKeyframeAt(list, keyframe)),
    'Effekt-Keyframe',
  ),
  REMOVE_EFFECT_KEYFRAME: step(
    onKeyframes((list, { time }: { time: number }) =>
      list.filter((keyframe) => !isSameTime(keyframe.time, time)),
    ),
    'Effekt-Keyframe entfernen',
  ),

  SAVE_EFFECT_PRESET: step((state, preset: { name: string } & Stack) => {
    // The clone shares no objects with the payload. It is spread last, so a frame that the payload
    // brings wins over the present canvas.
    const entry = { id: generateId('preset'), frame: canvasOf(state), ...structuredClone(preset) }
    return withEntry(state, 'effectPresets', entry)
  }, 'Effekt-Voreinstellung speichern'),
  LOAD_EFFECT_PRESET: step((state, { clipId, presetId }: { clipId: string; presetId: string }) => {
    const preset = state.effectPresets.find(({ id }) => id === presetId)
    return preset ? stackOnto(state, clipId, preset) : state
  }, 'Effekt-Voreinstellung laden'),
  DELETE_EFFECT_PRESET: step(
    (state, { presetId }: { presetId: string }) => withoutEntry(state, 'effectPresets', presetId),
    'Effekt-Voreinstellung löschen',
  ),
  TOGGLE_EFFECT_FAVORITE: silent((state, { effectId }: { effectId: string }) => ({
    ...state,
    effectFavorites: state.effectFavorites.includes(effectId)
      ? state.effectFavorites.filter((id) => id !== effectId)
      : [...state.effectFavorites, effectId],
  })),

  ADD_TRANSITION: {
    ...step(
      (state, { clipAId, clipBId, transition }: AddTransition) => {
        // The second update builds on the result of the first; starting from the old state again
        // would lose the outgoing half.
        const left = updateClipById(state, clipAId, { transitionOut: transition })
        // The one of the whole cut would go on below this half.
        return updateClipById(left, clipBId, { transitionIn: transition, transition: null })
      },
      ({ clipAId, transition }, after, before) => {
        const kind = transition?.type || transition?.id || transition?.presetId
        // Asking for own keys keeps a kind such as "toString" from finding something inherited. A
        // kind without a phrase falls back to the transition's name, then to the kind itself.
        const phrase = kind && Object.hasOwn(TRANSITION_PHRASES, kind) ? TRANSITION_PHRASES[kind] : undefined
        return labelled('Transition', clipTitle(clipAId, after, before), phrase ?? transition?.name ?? kind)
      },
    ),
    // Setting one up is a step; choosing another is the next.
    mergeKey: ({ clipAId, clipBId, transition }: AddTransition) =>
      transition ? `ADD_TRANSITION|${clipAId}|${clipBId}|${transition.type}` : undefined,
  },
  ADD_TRANSITION_TO_CLIP: step(putting('transition'), 'Übergang'),
}

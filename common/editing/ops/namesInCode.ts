import { jsonOrNull } from '@/common/basics'
import {
  type ClipProps,
  type EditorState,
  type EffectInstance,
  type TimelineClip,
  uncutId,
  withCode,
} from '@/common/project'
import { shallowEqual } from '@/common/store'
import { LAYER_IN_CODE, namesOf } from '@/common/timeline'
import { allClips, mapClipsEverywhere, mapList } from './find'

/** Calls by a name, with the clip before them that they are made for. */
const callsOf = (call: string) =>
  new RegExp(`((?:${LAYER_IN_CODE.source}\\.)?)\\b(?:${call})\\((["'])(.*?)\\3\\)`, 'g')

/** Has code call a composition, or a control of these clips, by the name that it has now. */
export const calledAnew =
  (call: 'comp' | 'effect', old: string | undefined, next: string, owners?: readonly string[]) =>
  (clip: TimelineClip) =>
    withCode(clip, (code) =>
      code.replace(callsOf(call), (whole, layer, ids, _, name) => {
        const read = ids ? namesOf(jsonOrNull(ids)) : [clip.id]
        const isNamed = [name, jsonOrNull(`"${name}"`)].includes(old)
        const isMeant = isNamed && (!owners || owners.some((id) => read.includes(id)))
        return isMeant ? `${layer}${call}(${JSON.stringify(next)})` : whole
      }),
    )

/** Expressions find a control by its name, which all pieces of its clip share, and follow it when that changes. */
export function withControlNamed(state: EditorState, clipId: string, instanceId: string, next: string) {
  const isIt = (effect?: EffectInstance) => effect?.instanceId === instanceId
  const pieces = allClips(state.tracks).filter(
    ({ id, effectInstances }) => uncutId(id) === uncutId(clipId) && effectInstances?.some(isIt),
  )
  const controls = pieces.find(({ id }) => id === clipId)?.effectInstances
  const old = controls?.find(isIt)?.name
  // Of several with one name, code reads the first.
  if (!isIt(controls?.find(({ name }) => name === old))) return state
  const owners = pieces.map(({ id }) => id)
  const inCode = calledAnew('effect', old, next, owners)
  const named = (clip: TimelineClip) =>
    mapList(clip, 'effectInstances', (effect) => (isIt(effect) ? { ...effect, name: next } : effect))
  return mapClipsEverywhere(state, (clip) => inCode(owners.includes(clip.id) ? named(clip) : clip))
}

/** Lets a property that follows another clip follow what took the place of that one; null where nothing did. */
export const renameInCode = (clip: TimelineClip, rename: (names: unknown) => string[] | null) =>
  withCode(clip, (code) =>
    code.replace(LAYER_IN_CODE, (whole, text) => {
      const names = rename(jsonOrNull(text))
      return names?.length ? `layer(${JSON.stringify(names.length > 1 ? names : names[0])})` : whole
    }),
  )

/** Whether properties differ in nothing but the clips, compositions and controls that their expressions name. */
export function isSameButNamesInCode(before: ClipProps = {}, after: ClipProps = {}): boolean {
  const bare = (props: ClipProps) =>
    JSON.stringify(props.expressions ?? {}, (_, text) =>
      typeof text === 'string' ? text.replace(LAYER_IN_CODE, '').replace(callsOf('comp|effect'), '') : text,
    )
  return (
    shallowEqual({ ...before, expressions: null }, { ...after, expressions: null }) &&
    bare(before) === bare(after)
  )
}

import { clipParametersOf } from '@/common/effects'
import type { EffectInstance, TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { namesOf as listOf } from '@/common/timeline'
import { mapList } from './find'
import { renameInCode } from './namesInCode'

type NamesOf = (clipId: string) => readonly string[] | undefined

/** What stands for clips that others took the place of; null when nothing did. */
function renamed(names: unknown, namesOf: NamesOf): string[] | null {
  const old = listOf(names)
  return old.some(namesOf) ? [...new Set(old.flatMap((id) => namesOf(id) ?? [id]))] : null
}

function renameInEffect(effect: EffectInstance, namesOf: NamesOf): EffectInstance {
  let next = effect
  for (const name of clipParametersOf(effect.effectId)) {
    const now = renamed(effect.params?.[name], namesOf)
    // One whose clip is gone does nothing; without any name it would look at its own.
    if (now?.length) next = { ...next, params: { ...next.params, [name]: now.length > 1 ? now : now[0] } }
  }
  return next
}

/** Lets a clip be cut out, or changed by effects and expressions, by what took the place of who did so before. */
export function renameMattes(old: TimelineClip, namesOf: NamesOf): TimelineClip {
  const clip = renameInCode(old, (names) => renamed(names, namesOf))
  const next = mapList(clip, 'effectInstances', (effect) => renameInEffect(effect, namesOf))
  const now = renamed(clip.trackMatteSource, namesOf)
  return now ? { ...next, trackMatteSource: now.length > 1 ? now : now[0] } : next
}

/** Whether effects differ in nothing but their names and the clips that they name. */
export function areSameButNames(
  before: readonly EffectInstance[] = [],
  after: readonly EffectInstance[] = [],
) {
  const isSame = (one: EffectInstance, other: EffectInstance) => {
    const unnamed = Object.fromEntries(clipParametersOf(one.effectId).map((name) => [name, null]))
    return (
      shallowEqual({ ...one, name: '', params: null }, { ...other, name: '', params: null }) &&
      shallowEqual({ ...one.params, ...unnamed }, { ...other.params, ...unnamed })
    )
  }
  return before.length === after.length && before.every((effect, i) => isSame(effect, after[i]!))
}

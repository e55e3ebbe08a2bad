/*
 * Adds, removes, switches, resets, copies and orders the effects of layers. Each effect is a group
 * below the layer's effects group, and its matchName is the instance id that commands use to find
 * it. The commands differ in the list they make of the old one, and changeEffects puts that list
 * back into the layer. Their needs have to hold first, because the changes look things up without
 * testing for absence.
 */
import { clamp, isRecord } from '@/common/basics'
import { EFFECT_ENABLED, effectIdOf, findEffectsGroup, makeEffectGroup } from '../effects/instances'
import { effectLabel, effectParamToStored, findGraphicEffect } from '../effects/specs'
import { isFilledText, isIdList, valuesEqual } from '../model/checks'
import { makeGraphicId } from '../model/ids'
import {
  makePropertyGroup,
  mapLeaves,
  movedTo,
  updateGroup,
  updatePropertyAt,
  withChildren,
  withFreshIds,
} from '../model/tree'
import type { GraphicGroup, GraphicLayer, GraphicValue } from '../model/types'
import { layerCommand, layersCommand } from './define'
import type { Needs } from './registry'
import { isCompatibleValue, setStaticValue } from './values'

interface Instances {
  instanceIds: readonly string[]
}

/**
 * A layer without an effects group has no instances, which gives false here and not undefined.
 */
const hasInstance = (layer: GraphicLayer | null, id: unknown) =>
  layer !== null && findEffectsGroup(layer)?.children.some(({ matchName }) => matchName === id) === true

export const changeEffects = (
  layer: GraphicLayer,
  change: (instances: readonly GraphicGroup[]) => readonly GraphicGroup[],
): GraphicLayer =>
  updateGroup(layer, 'effects', (old) => {
    const group = old ?? makePropertyGroup('effects', 'Effekte')
    const next = withChildren(group, change(group.children as readonly GraphicGroup[]))
    // Returns what was there before if nothing changed, so a layer without effects does not gain
    // an empty group.
    return next === group ? old : next
  })

export const takesEffects = ({ kind }: GraphicLayer): boolean => kind !== 'null'

const NO_EFFECTS = 'Null-Objekte haben keine Effekte'

const addEffect = layersCommand<{
  effectId: string
  index?: number
  params?: Readonly<Record<string, unknown>>
  instanceId?: string
}>({
  id: 'effect.add',
  label: 'Effekt hinzufügen',
  // An instance id may be given for a single layer only, as several layers would otherwise share
  // it. Without one, the last check finds nothing and passes.
  needs: ({ effectId, index, params, instanceId }, { layers }) => [
    () => findGraphicEffect(effectId) !== null || (effectLabel(String(effectId)) ?? 'Unbekannter Effekt'),
    () => (index === undefined || Number.isInteger(index)) && (params === undefined || isRecord(params)),
    () => instanceId === undefined || (isFilledText(instanceId) && layers.length === 1),
    () => layers.every(takesEffects) || NO_EFFECTS,
    () => !layers.some((layer) => hasInstance(layer, instanceId)) || 'ID bereits vergeben',
  ],
  change(layer, { effectId, index, params = {}, instanceId }) {
    const spec = findGraphicEffect(effectId)!
    // Starts from the effect's own defaults and puts in the given parameters. One that is absent,
    // or whose value does not suit the property, leaves the default in place.
    const made = mapLeaves(makeEffectGroup(spec, instanceId), (leaf) => {
      const param = spec.params.find(({ name }) => name === leaf.matchName)
      if (!param || params[param.name] === undefined) return leaf
      // A point given as [10, 20] becomes { x: 10, y: 20 } before it is converted for storing.
      const value = effectParamToStored(param, storedPoint(params[param.name]))
      return isCompatibleValue(leaf.value, value) ? { ...leaf, value } : leaf
    })
    // With three effects, index 9 puts the new one last, -2 puts it first, and no index means
    // last.
    return changeEffects(layer, (instances) =>
      instances.toSpliced(clamp(index ?? instances.length, 0, instances.length), 0, made),
    )
  },
})

/** Presets and assistants may give a point as a list. */
const storedPoint = (value: unknown) => (Array.isArray(value) ? { x: value[0], y: value[1] } : value)

/**
 * The list is tested first, since every can only be called on one. Only the first layer counts, as
 * these commands address just one.
 */
const hasInstances = (ids: unknown, [layer]: readonly GraphicLayer[]): Needs =>
  isIdList(ids) && (ids.every((id) => hasInstance(layer!, id)) || 'Effekt nicht gefunden')

/** Puts something else, or nothing, in the place of each chosen effect. */
const replaceInstances = (
  layer: GraphicLayer,
  { instanceIds }: Instances,
  change: (instance: GraphicGroup) => GraphicGroup | GraphicGroup[],
) =>
  changeEffects(layer, (instances) =>
    instances.flatMap((instance) => (instanceIds.includes(instance.matchName) ? change(instance) : instance)),
  )

/** A command on chosen effects of one layer. */
const instanceCommand = (
  id: string,
  label: string,
  change: (instance: GraphicGroup) => GraphicGroup | GraphicGroup[],
) =>
  layerCommand<Instances>({
    id,
    label,
    // Every id has to be found; a single unknown one refuses the whole command.
    needs: ({ instanceIds }, { layers }) => hasInstances(instanceIds, layers),
    change: (layer, params) => replaceInstances(layer, params, change),
  })

const toggleEffects = layerCommand<Instances & { enabled: boolean }>({
  id: 'effect.toggle',
  label: 'Effekt ein- oder ausschalten',
  needs: ({ instanceIds, enabled }, { layers }) => [
    () => hasInstances(instanceIds, layers),
    () => typeof enabled === 'boolean',
  ],
  change: (layer, params) =>
    replaceInstances(layer, params, (root) => {
      const value = params.enabled ? 1 : 0
      // The helper expects an object with a root, so the effect is wrapped for the call and taken
      // out again.
      return updatePropertyAt({ root }, EFFECT_ENABLED, (leaf) => setStaticValue(leaf, value)).root
    }),
})

/** All values as they come with an effect or a style; on or off stays. */
export const withDefaults = (
  group: GraphicGroup,
  params: readonly { name: string; default: GraphicValue }[] = [],
): GraphicGroup =>
  mapLeaves(group, (leaf) => {
    const param = params.find(({ name }) => name === leaf.matchName)
    // A property without a matching parameter, such as the on or off switch, is left alone. An
    // animated one loses its keys even if its value equals the default.
    if (!param || (leaf.keys.length === 0 && valuesEqual(leaf.value, param.default))) return leaf
    return { ...leaf, value: param.default, keys: [] }
  })

const removeAll = layersCommand({
  id: 'effect.removeAll',
  label: 'Alle Effekte entfernen',
  // A layer that has no effects group comes back as the same object.
  change: (layer) => (findEffectsGroup(layer) ? changeEffects(layer, () => []) : layer),
})

const reorderEffect = layerCommand<{ instanceId: string; toIndex: number }>({
  id: 'effect.reorder',
  label: 'Effekt anordnen',
  needs: ({ instanceId, toIndex }, { layers }) => [
    () => hasInstances([instanceId], layers),
    () => Number.isInteger(toIndex),
  ],
  change: (layer, { instanceId, toIndex }) =>
    changeEffects(layer, (instances) => movedTo(instances, instanceId, toIndex)),
})

/**
 * The list that a change returns decides the outcome: an empty one removes the effect, and two
 * entries turn [a, b] into [a, copy, b]. The copy needs a new matchName besides fresh inner ids,
 * or two effects would answer to one id.
 */
export const effectCommands = [
  addEffect,
  instanceCommand('effect.remove', 'Effekt entfernen', () => []),
  removeAll,
  toggleEffects,
  instanceCommand('effect.reset', 'Effekt zurücksetzen', (instance) =>
    withDefaults(instance, findGraphicEffect(effectIdOf(instance))?.params),
  ),
  instanceCommand('effect.duplicate', 'Effekt duplizieren', (instance) => [
    instance,
    { ...withFreshIds(instance), matchName: makeGraphicId('fx') },
  ]),
  reorderEffect,
]

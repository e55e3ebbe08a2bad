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

const hasInstance = (layer: GraphicLayer | null, id: unknown) =>
  layer !== null && findEffectsGroup(layer)?.children.some(({ matchName }) => matchName === id) === true

export const changeEffects = (
  layer: GraphicLayer,
  change: (instances: readonly GraphicGroup[]) => readonly GraphicGroup[],
): GraphicLayer =>
  updateGroup(layer, 'effects', (old) => {
    const group = old ?? makePropertyGroup('effects', 'Effekte')
    const next = withChildren(group, change(group.children as readonly GraphicGroup[]))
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
  needs: ({ effectId, index, params, instanceId }, { layers }) => [
    () => findGraphicEffect(effectId) !== null || (effectLabel(String(effectId)) ?? 'Unbekannter Effekt'),
    () => (index === undefined || Number.isInteger(index)) && (params === undefined || isRecord(params)),
    () => instanceId === undefined || (isFilledText(instanceId) && layers.length === 1),
    () => layers.every(takesEffects) || NO_EFFECTS,
    () => !layers.some((layer) => hasInstance(layer, instanceId)) || 'ID bereits vergeben',
  ],
  change(layer, { effectId, index, params = {}, instanceId }) {
    const spec = findGraphicEffect(effectId)!
    const made = mapLeaves(makeEffectGroup(spec, instanceId), (leaf) => {
      const param = spec.params.find(({ name }) => name === leaf.matchName)
      if (!param || params[param.name] === undefined) return leaf
      const value = effectParamToStored(param, storedPoint(params[param.name]))
      return isCompatibleValue(leaf.value, value) ? { ...leaf, value } : leaf
    })
    return changeEffects(layer, (instances) =>
      instances.toSpliced(clamp(index ?? instances.length, 0, instances.length), 0, made),
    )
  },
})

/** Presets and assistants may give a point as a list. */
const storedPoint = (value: unknown) => (Array.isArray(value) ? { x: value[0], y: value[1] } : value)

const hasInstances = (ids: unknown, [layer]: readonly GraphicLayer[]): Needs =>
  isIdList(ids) && (ids.every((id) => hasInstance(layer!, id)) || 'Effekt nicht gefunden')

/** A command on chosen effects of one layer. */
const instanceCommand = (
  id: string,
  label: string,
  change: (instances: readonly GraphicGroup[], chosen: ReadonlySet<string>) => readonly GraphicGroup[],
) =>
  layerCommand<Instances>({
    id,
    label,
    needs: ({ instanceIds }, { layers }) => hasInstances(instanceIds, layers),
    change: (layer, { instanceIds }) =>
      changeEffects(layer, (instances) => change(instances, new Set(instanceIds))),
  })

const setEnabled = (instance: GraphicGroup, enabled: boolean): GraphicGroup =>
  updatePropertyAt({ root: instance }, EFFECT_ENABLED, (leaf) => setStaticValue(leaf, enabled ? 1 : 0)).root

const toggleEffects = layerCommand<Instances & { enabled: boolean }>({
  id: 'effect.toggle',
  label: 'Effekt ein- oder ausschalten',
  needs: ({ instanceIds, enabled }, { layers }) => [
    () => hasInstances(instanceIds, layers),
    () => typeof enabled === 'boolean',
  ],
  change: (layer, { instanceIds, enabled }) =>
    changeEffects(layer, (instances) =>
      instances.map((instance) =>
        instanceIds.includes(instance.matchName) ? setEnabled(instance, enabled) : instance,
      ),
    ),
})

/** All values as they come with an effect or a style; on or off stays. */
export const withDefaults = (
  group: GraphicGroup,
  params: readonly { name: string; default: GraphicValue }[] = [],
): GraphicGroup =>
  mapLeaves(group, (leaf) => {
    const param = params.find(({ name }) => name === leaf.matchName)
    if (!param || (leaf.keys.length === 0 && valuesEqual(leaf.value, param.default))) return leaf
    return { ...leaf, value: param.default, keys: [] }
  })

const removeAll = layersCommand({
  id: 'effect.removeAll',
  label: 'Alle Effekte entfernen',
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

export const effectCommands = [
  addEffect,
  instanceCommand('effect.remove', 'Effekt entfernen', (instances, chosen) =>
    instances.filter(({ matchName }) => !chosen.has(matchName)),
  ),
  removeAll,
  toggleEffects,
  instanceCommand('effect.reset', 'Effekt zurücksetzen', (instances, chosen) =>
    instances.map((instance) =>
      chosen.has(instance.matchName)
        ? withDefaults(instance, findGraphicEffect(effectIdOf(instance))?.params)
        : instance,
    ),
  ),
  instanceCommand('effect.duplicate', 'Effekt duplizieren', (instances, chosen) =>
    instances.flatMap((instance) =>
      chosen.has(instance.matchName)
        ? [instance, { ...withFreshIds(instance), matchName: makeGraphicId('fx') }]
        : instance,
    ),
  ),
  reorderEffect,
]

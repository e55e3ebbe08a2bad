import { clamp, isRecord } from '@/common/basics'
import { EFFECT_ENABLED, effectIdOf, findEffectsGroup, makeEffectGroup } from '../effects/instances'
import { effectLabel, effectParamToStored, findGraphicEffect } from '../effects/specs'
import { isFilledText, isIdList, valuesEqual } from '../model/checks'
import { findComp, findLayer } from '../model/document'
import { makeGraphicId } from '../model/ids'
import {
  isPropertyGroup,
  makePropertyGroup,
  updateGroup,
  updatePropertyAt,
  withFreshIds,
} from '../model/tree'
import type { GraphicDocument, GraphicGroup, GraphicLayer } from '../model/types'
import { checkLayer, checkLayers, firstRefusal } from './guards'
import { command, type Verdict } from './registry'
import { updateLayer, updateLayers } from './updates'
import { isCompatibleValue, setStaticValue } from './values'

const MENU = ['Effekt']

interface OneLayer {
  compId: string
  layerId: string
}
type Instances = OneLayer & { instanceIds: readonly string[] }

const hasInstance = (layer: GraphicLayer | null, id: unknown) =>
  layer !== null && findEffectsGroup(layer)?.children.some(({ matchName }) => matchName === id) === true

export const changeEffects = (
  layer: GraphicLayer,
  change: (instances: readonly GraphicGroup[]) => readonly GraphicGroup[],
): GraphicLayer =>
  updateGroup(layer, 'effects', (old) => {
    const instances = (old?.children ?? []) as readonly GraphicGroup[]
    const next = change(instances)
    const isSame = next.length === instances.length && next.every((instance, i) => instance === instances[i])
    return isSame ? old : { ...(old ?? makePropertyGroup('effects', 'Effekte')), children: next }
  })

export const takesEffects = ({ kind }: GraphicLayer): boolean => kind !== 'null'

const NO_EFFECTS = 'Null-Objekte haben keine Effekte'

const addEffect = command<{
  compId: string
  layerIds: readonly string[]
  effectId: string
  index?: number
  params?: Readonly<Record<string, unknown>>
  instanceId?: string
}>({
  id: 'effect.add',
  label: 'Effekt hinzufügen',
  menu: MENU,
  enabled(doc, _view, { compId, layerIds, effectId, index, params, instanceId }) {
    const layers = () => (layerIds as string[]).map((id) => findLayer(findComp(doc, compId)!, id)!)
    return firstRefusal(
      () => Array.isArray(layerIds),
      () => checkLayers(doc, compId, layerIds as string[]),
      () => findGraphicEffect(effectId) !== null || (effectLabel(String(effectId)) ?? 'Unbekannter Effekt'),
      () => (index === undefined || Number.isInteger(index)) && (params === undefined || isRecord(params)),
      () => instanceId === undefined || (isFilledText(instanceId) && layers().length === 1),
      () => layers().every(takesEffects) || NO_EFFECTS,
      () => !layers().some((layer) => hasInstance(layer, instanceId)) || 'ID bereits vergeben',
    )
  },
  run: (doc, { compId, layerIds, effectId, index, params = {}, instanceId }) =>
    updateLayers(doc, compId, layerIds, (layer) => {
      const spec = findGraphicEffect(effectId)!
      const made = makeEffectGroup(spec, instanceId)
      const children = made.children.map((leaf) => {
        const param = spec.params.find(({ name }) => name === leaf.matchName)
        if (isPropertyGroup(leaf) || !param || params[param.name] === undefined) return leaf
        const value = effectParamToStored(param, storedPoint(params[param.name]))
        return isCompatibleValue(leaf.value, value) ? { ...leaf, value } : leaf
      })
      return changeEffects(layer, (instances) =>
        instances.toSpliced(clamp(index ?? instances.length, 0, instances.length), 0, { ...made, children }),
      )
    }),
})

/** Presets and assistants may give a point as a list. */
const storedPoint = (value: unknown) => (Array.isArray(value) ? { x: value[0], y: value[1] } : value)

function checkInstances(
  doc: GraphicDocument,
  { compId, layerId, instanceIds }: { [Key in keyof Instances]?: unknown },
): Verdict {
  return firstRefusal(
    () => checkLayer(doc, compId, layerId),
    () => isIdList(instanceIds),
    () =>
      (instanceIds as string[]).every((id) => hasInstance(findLayer(findComp(doc, compId)!, layerId), id)) ||
      'Effekt nicht gefunden',
  )
}

const instanceCommand = (
  id: string,
  label: string,
  change: (instances: readonly GraphicGroup[], chosen: ReadonlySet<string>) => readonly GraphicGroup[],
) =>
  command<Instances>({
    id,
    label,
    menu: MENU,
    enabled: (doc, _view, params) => checkInstances(doc, params),
    run: (doc, { compId, layerId, instanceIds }) =>
      updateLayer(doc, compId, layerId, (layer) =>
        changeEffects(layer, (instances) => change(instances, new Set(instanceIds))),
      ),
  })

const setEnabled = (instance: GraphicGroup, enabled: boolean): GraphicGroup =>
  updatePropertyAt({ root: instance }, EFFECT_ENABLED, (leaf) => setStaticValue(leaf, enabled ? 1 : 0)).root

const toggleEffects = command<Instances & { enabled: boolean }>({
  id: 'effect.toggle',
  label: 'Effekt ein- oder ausschalten',
  menu: MENU,
  enabled: (doc, _view, params) =>
    firstRefusal(
      () => checkInstances(doc, params),
      () => typeof params.enabled === 'boolean',
    ),
  run: (doc, { compId, layerId, instanceIds, enabled }) =>
    updateLayer(doc, compId, layerId, (layer) =>
      changeEffects(layer, (instances) =>
        instances.map((instance) =>
          instanceIds.includes(instance.matchName) ? setEnabled(instance, enabled) : instance,
        ),
      ),
    ),
})

/** All values as they come with the effect; on or off stays. */
function withDefaults(instance: GraphicGroup): GraphicGroup {
  const spec = findGraphicEffect(effectIdOf(instance))
  if (!spec) return instance
  const children = instance.children.map((leaf) => {
    const param = spec.params.find(({ name }) => name === leaf.matchName)
    if (!param || isPropertyGroup(leaf)) return leaf
    const isFresh = leaf.keys.length === 0 && valuesEqual(leaf.value, param.default)
    return isFresh ? leaf : { ...leaf, value: param.default, keys: [] }
  })
  return children.every((leaf, i) => leaf === instance.children[i]) ? instance : { ...instance, children }
}

const removeAll = command<{ compId: string; layerIds: readonly string[] }>({
  id: 'effect.removeAll',
  label: 'Alle Effekte entfernen',
  menu: MENU,
  enabled: (doc, _view, { compId, layerIds }) =>
    firstRefusal(
      () => Array.isArray(layerIds),
      () => checkLayers(doc, compId, layerIds as string[]),
    ),
  run: (doc, { compId, layerIds }) =>
    updateLayers(doc, compId, layerIds, (layer) =>
      findEffectsGroup(layer) ? changeEffects(layer, () => []) : layer,
    ),
})

const reorderEffect = command<OneLayer & { instanceId: string; toIndex: number }>({
  id: 'effect.reorder',
  label: 'Effekt anordnen',
  menu: MENU,
  enabled: (doc, _view, { compId, layerId, instanceId, toIndex }) =>
    firstRefusal(
      () => checkInstances(doc, { compId, layerId, instanceIds: [instanceId] }),
      () => Number.isInteger(toIndex),
    ),
  run: (doc, { compId, layerId, instanceId, toIndex }) =>
    updateLayer(doc, compId, layerId, (layer) =>
      changeEffects(layer, (instances) => {
        const moved = instances.find(({ matchName }) => matchName === instanceId)!
        const others = instances.filter((instance) => instance !== moved)
        return others.toSpliced(clamp(toIndex, 0, others.length), 0, moved)
      }),
    ),
})

export const effectCommands = [
  addEffect,
  instanceCommand('effect.remove', 'Effekt entfernen', (instances, chosen) =>
    instances.filter(({ matchName }) => !chosen.has(matchName)),
  ),
  removeAll,
  toggleEffects,
  instanceCommand('effect.reset', 'Effekt zurücksetzen', (instances, chosen) =>
    instances.map((instance) => (chosen.has(instance.matchName) ? withDefaults(instance) : instance)),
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

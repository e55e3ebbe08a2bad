/*
 * Keeps a layer's effects as groups in its property tree and reads them back at a time `t` as
 * plain records. A new group gets its id, its switch and one leaf for each parameter of its spec;
 * reading takes the same leaves, samples them and converts them to the form in which effects are
 * drawn. `layerEffectInstances` returns a record for each group, whether it works or not, and
 * `activeLayerEffects` narrows these to the ones that draw.
 */
import type { EffectInstance } from '@/common/project'
import { propertyValueAt, samplePropertyAt } from '../keys/value'
import { makeGraphicId } from '../model/ids'
import {
  childGroups,
  findGroup,
  findLeafProperty,
  isPropertyGroup,
  makeProperty,
  makePropertyGroup,
} from '../model/tree'
import type { GraphicGroup, GraphicLayer } from '../model/types'
import { effectParamFromStored, findGraphicEffect, type GraphicEffectSpec } from './specs'

export const EFFECTS_GROUP = 'effects'
export const EFFECT_ID = '_effectId'
export const EFFECT_ENABLED = '_enabled'

export const makeEffectGroup = (spec: GraphicEffectSpec, id = makeGraphicId('fx')): GraphicGroup =>
  makePropertyGroup(id, spec.label, [
    makeProperty(EFFECT_ID, 'Effekt', spec.id),
    makeProperty(EFFECT_ENABLED, 'Aktiv', 1),
    ...spec.params.map((param) => makeProperty(param.name, param.label, param.default)),
  ])

export const findEffectsGroup = ({ root }: Pick<GraphicLayer, 'root'>) => findGroup(root, EFFECTS_GROUP)

export function effectIdOf(instance: GraphicGroup): string {
  const id = findLeafProperty(instance, EFFECT_ID)?.value
  return typeof id === 'string' ? id : ''
}

/**
 * Only a stored 0 switches an effect off; a group without this leaf counts as enabled.
 */
export const isEffectEnabled = (instance: GraphicGroup): boolean =>
  findLeafProperty(instance, EFFECT_ENABLED)?.value !== 0

export type LayerEffect = Pick<EffectInstance, 'instanceId' | 'effectId' | 'enabled' | 'params'>

function paramsAt(instance: GraphicGroup, spec: GraphicEffectSpec | null, t: number): LayerEffect['params'] {
  const params: LayerEffect['params'] = {}
  if (spec) {
    for (const param of spec.params) {
      const leaf = findLeafProperty(instance, param.name)
      // Both the sampled value and the spec's default are in stored form, so either can go through
      // the conversion below.
      const value = leaf ? samplePropertyAt(leaf, t, param.ui === 'toggle') : param.default
      params[param.name] = effectParamFromStored(param, value)
    }
    return params
  }
  // Without a spec there are no types to convert by: plain numbers and strings pass as they are,
  // and leaves with a leading underscore, such as the id and the switch, stay out.
  for (const leaf of instance.children) {
    if (isPropertyGroup(leaf) || leaf.matchName.startsWith('_')) continue
    const value = propertyValueAt(leaf, t)
    if (typeof value === 'number' || typeof value === 'string') params[leaf.matchName] = value
  }
  return params
}

export const layerEffectInstances = (
  layer: Pick<GraphicLayer, 'root' | 'switches'>,
  t: number,
): LayerEffect[] =>
  childGroups(findEffectsGroup(layer)).map((instance) => {
    const effectId = effectIdOf(instance)
    const spec = findGraphicEffect(effectId)
    return {
      instanceId: instance.matchName,
      effectId,
      enabled: spec !== null && layer.switches.fx !== false && isEffectEnabled(instance),
      params: paramsAt(instance, spec, t),
    }
  })

/**
 * Shared by all layers, so an unknown id is reported once and not at every evaluation.
 */
const warned = new Set<string>()

/** The effects that a layer really shows at a time, in the order in which they work. */
export function activeLayerEffects(
  layer: Pick<GraphicLayer, 'root' | 'switches'>,
  t: number,
): Omit<LayerEffect, 'enabled'>[] {
  if (layer.switches.fx === false) return []
  return layerEffectInstances(layer, t).flatMap(({ enabled, ...effect }) => {
    if (enabled) return effect
    const { effectId } = effect
    // An effect can also be missing here because it was switched off, which is no reason to warn.
    if (!findGraphicEffect(effectId) && !warned.has(effectId)) {
      warned.add(effectId)
      console.warn(`[gfx] effect "${effectId}" is unknown or unsupported and is skipped`)
    }
    return []
  })
}

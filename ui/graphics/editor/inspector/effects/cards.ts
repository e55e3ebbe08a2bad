import {
  childGroups,
  EFFECT_ID,
  EFFECTS_GROUP,
  effectIdOf,
  effectLabel,
  findEffectsGroup,
  findGraphicEffect,
  findGroup,
  findLeafProperty,
  type GraphicLayer,
  isEffectEnabled,
  LAYER_STYLE_DEFS,
  type LayerStyleName,
  makeStyleGroup,
  STYLE_ENABLED,
  STYLES_GROUP,
  takesLayerStyles,
} from '@/common/graphics'
import { alikePlaces, type PropertyRow, UNKNOWN_EFFECT } from '../../properties'
import { linesIn } from '../layer/sections'

export interface EffectCard {
  /** In the first layer. */
  instanceId: string
  label: string
  index: number
  enabled: boolean
  supported: boolean
  /** Why it can't be drawn. */
  reason?: string
  params: readonly PropertyRow[]
  targets: readonly { layerId: string; instanceId: string }[]
}

const layerEffectCards = (layer: GraphicLayer): Omit<EffectCard, 'targets'>[] =>
  childGroups(findEffectsGroup(layer)).map((instance, index) => {
    const instanceId = instance.matchName
    const effectId = effectIdOf(instance)
    const spec = findGraphicEffect(effectId)
    return {
      instanceId,
      label: spec?.label || instance.name || effectId,
      index,
      enabled: spec !== null && isEffectEnabled(instance),
      supported: spec !== null,
      ...(!spec && { reason: (effectId && effectLabel(effectId)) || UNKNOWN_EFFECT }),
      params: linesIn(layer, `${EFFECTS_GROUP}/${instanceId}`),
    }
  })

/** The effects that all layers have: the second blur of one belongs to the second blur of the others. */
export const sharedEffectCards = (layers: readonly GraphicLayer[]): EffectCard[] =>
  layers.slice(0, 1).flatMap((first) =>
    layerEffectCards(first).flatMap((card) => {
      const places = alikePlaces(first, `${EFFECTS_GROUP}/${card.instanceId}/${EFFECT_ID}`, layers)
      const targets = places.map(({ layerId, path }) => ({ layerId, instanceId: path.split('/')[1]! }))
      return targets.length === layers.length ? { ...card, targets } : []
    }),
  )

interface StyleSection {
  name: LayerStyleName
  label: string
  enabled: boolean
  /** None while it is off. */
  params: readonly PropertyRow[]
}

/** All layer styles, whether the layer has them yet or not. */
export function layerStyleSections(layer: GraphicLayer): StyleSection[] {
  if (!takesLayerStyles(layer.kind)) return []
  const group = findGroup(layer.root, STYLES_GROUP)
  return LAYER_STYLE_DEFS.map(({ name, label }) => {
    const style = findGroup(group, name) ?? makeStyleGroup(name)
    const isOn = findLeafProperty(style, STYLE_ENABLED)?.value ?? 0
    return { name, label, enabled: isOn !== 0, params: linesIn(layer, `${STYLES_GROUP}/${name}`) }
  })
}

/** Where a dropped card ends up, or none when it stays. */
export function cardIndexAfterDrop(from: number, to: number, after: boolean): number | null {
  const place = after ? to + 1 : to
  const next = from < place ? place - 1 : place
  return next === from ? null : next
}

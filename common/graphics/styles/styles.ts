/*
 * Builds the property group of a layer style and reads back, for a given time, which styles are on
 * and with what values. Both ways go through the definitions, which supply defaults, units and
 * drawing order.
 */
import { propertyValueAt, steppedValueAt } from '../keys/value'
import {
  childGroups,
  findGroup,
  findLeafProperty,
  isPropertyGroup,
  makeProperty,
  makePropertyGroup,
} from '../model/tree'
import type { GraphicGroup, GraphicLayer, GraphicValue, LayerKind } from '../model/types'
import { LAYER_STYLE_DEFS, type LayerStyleName } from './definitions'

export const STYLES_GROUP = 'styles'
export const STYLE_ENABLED = '_enabled'

export const takesLayerStyles = (kind: LayerKind): boolean => kind !== 'null' && kind !== 'adjustment'

/**
 * Accepts anything and gives undefined for a name that is not in the table.
 */
export const findLayerStyle = (name: unknown) => LAYER_STYLE_DEFS.find((style) => style.name === name)

/** A style with its defaults, switched off. */
export function makeStyleGroup(name: LayerStyleName): GraphicGroup {
  const { label, params } = findLayerStyle(name)!
  return makePropertyGroup(name, label, [
    makeProperty(STYLE_ENABLED, 'Aktiv', 0),
    ...params.map((param) => makeProperty(param.name, param.label, param.default)),
  ])
}

export interface AppliedStyle {
  style: string
  params: Record<string, GraphicValue | boolean>
}

/**
 * Units whose values have nothing in between, so they hold from key to key.
 */
const STEPPING = new Set(['option', 'switch'])

function paramsAt(group: GraphicGroup, t: number): AppliedStyle['params'] {
  const known = findLayerStyle(group.matchName)?.params
  const params: AppliedStyle['params'] = {}
  for (const leaf of group.children) {
    if (isPropertyGroup(leaf) || leaf.matchName === STYLE_ENABLED) continue
    // A leaf that the definition does not know has no unit; its value is still passed on, as a
    // moving one.
    const unit = known?.find(({ name }) => name === leaf.matchName)?.unit
    const value = STEPPING.has(unit!) ? steppedValueAt(leaf, t) : propertyValueAt(leaf, t)
    // A switch is stored as 0 or 1 but handed out as a boolean.
    params[leaf.matchName] = unit === 'switch' ? value !== 0 : value
  }
  return params
}

const isOn = (group: GraphicGroup, t: number) => {
  const leaf = findLeafProperty(group, STYLE_ENABLED)
  // A group without the leaf counts as off.
  return leaf !== null && steppedValueAt(leaf, t) !== 0
}

/** What a layer shows of its styles at a time; the one lowest in the list is drawn first. */
export function layerStylesAt({ root }: Pick<GraphicLayer, 'root'>, t: number): AppliedStyle[] {
  const groups = childGroups(findGroup(root, STYLES_GROUP)).filter((group) => isOn(group, t))
  // Sorting runs from high to low: dropShadow before stroke before bevelEmboss. An unknown name
  // gets -1 and ends up last.
  const order = ({ matchName }: GraphicGroup) => LAYER_STYLE_DEFS.findIndex(({ name }) => name === matchName)
  return groups
    .toSorted((a, b) => order(b) - order(a))
    .map((group) => ({ style: group.matchName, params: paramsAt(group, t) }))
}

import { isHoldProperty } from '../keys/hold'
import { samplePropertyAt } from '../keys/value'
import { layerIn } from '../model/document'
import { findProperty, makeProperty, propertyPathOf, updateGroup, updatePropertyAt } from '../model/tree'
import type { GraphicDocument, GraphicLayer, GraphicLeaf, GraphicValue } from '../model/types'
import { copyLinkedItems } from '../shapes/copies'
import { COPY_LEAF, KIND_LEAF, NAME_LEAF } from '../shapes/item'
import { contentsOf, hasLegacyContents, isItemPropertyPath, withMigratedContents } from '../shapes/legacy'
import { itemPathOf, splitItemPath } from '../shapes/paths'
import { SELECTOR_PARAMS } from '../text/create'
import {
  isNonAnimatableTextField,
  TEXT_FIELD_LABELS,
  textFieldOf,
  textFieldProperties,
  textFieldPropertyValue,
} from '../text/fields'
import { textStyleAt } from '../text/style'
import { checkLayer, REFUSALS } from './guards'

interface PropertyAddress {
  readonly compId?: unknown
  readonly layerId?: unknown
  readonly path?: unknown
}

/** Names instead of uids and places, so that rules about paths can't be walked around. */
function namedPath(layer: GraphicLayer, path: string): string | null {
  const leaf = findProperty(layer, path)
  const named = leaf && propertyPathOf(layer, leaf.uid)
  return named && findProperty(layer, named) === leaf ? named : null
}

export function resolveUidPath<Params extends PropertyAddress>(doc: GraphicDocument, params: Params): Params {
  const { path } = params
  if (typeof path !== 'string' || !/@|#/.test(path)) return params
  const layer = layerIn(doc, params.compId, params.layerId)
  const named = layer && (namedPath(layer, path) ?? namedPath(withMigratedContents(layer), path))
  return named ? { ...params, path: named } : params
}

/** A field of a text layer that only its source has so far, as a property. */
export function textSourceProperty(layer: GraphicLayer, path: string): GraphicLeaf | null {
  const field = layer.kind === 'text' ? textFieldOf(path) : null
  if (!field || findProperty(layer, path)) return null
  const value =
    field === 'box' ? [0, 0] : textFieldProperties(layer.source?.text).find(([name]) => name === field)![1]
  return makeProperty(field, TEXT_FIELD_LABELS[field], value, `${layer.id}:${path}`)
}

const addTextProperty = (layer: GraphicLayer, property: GraphicLeaf): GraphicLayer =>
  updateGroup(layer, 'text', (group) => ({
    uid: group?.uid ?? `${layer.id}:text`,
    matchName: 'text',
    name: group?.name ?? 'Text',
    children: [...(group?.children ?? []), property],
  }))

export function layerForPath(layer: GraphicLayer, path: string): GraphicLayer {
  if (hasLegacyContents(layer) && !findProperty(layer, path) && isItemPropertyPath(path))
    return withMigratedContents(layer)
  const property = textSourceProperty(layer, path)
  return property ? addTextProperty(layer, property) : layer
}

export const layerPropertyAt = (layer: GraphicLayer, path: string): GraphicLeaf | null =>
  findProperty(layerForPath(layer, path), path)

/** The property that a command means, or why it can't be changed. */
export function resolveCommandProperty(doc: GraphicDocument, params: PropertyAddress): GraphicLeaf | string {
  const verdict = checkLayer(doc, params.compId, params.layerId)
  if (verdict !== true) return verdict
  if (typeof params.path !== 'string') return REFUSALS.property
  const layer = layerIn(doc, params.compId, params.layerId)!
  return layerPropertyAt(layer, params.path) ?? REFUSALS.property
}

const OWN_LEAVES = new Set([KIND_LEAF, NAME_LEAF, COPY_LEAF])

/** Where else a change of a shape's value goes: to the same value of its linked copies. */
export function copyLinkedPaths(layer: GraphicLayer, path: string): string[] {
  const split = layer.kind === 'shape' ? splitItemPath(path) : null
  const upgraded = withMigratedContents(layer)
  const contents = contentsOf(upgraded)
  if (!split || !contents || split.rest.length === 0 || OWN_LEAVES.has(split.rest[0]!)) return []
  return copyLinkedItems(contents, split.ids)
    .map((ids) => [itemPathOf(ids), ...split.rest].join('/'))
    .filter((copy) => findProperty(upgraded, copy))
}

/** Changes a property and what is linked with it; the very same layer when none of them changed. */
export function writePropertyWithCopies(
  layer: GraphicLayer,
  path: string,
  change: (leaf: GraphicLeaf, isAddressed: boolean, path: string) => GraphicLeaf,
): GraphicLayer {
  const writable = layerForPath(layer, path)
  let next = updatePropertyAt(writable, path, (leaf) => change(leaf, true, path))
  for (const copy of copyLinkedPaths(writable, path))
    next = updatePropertyAt(next, copy, (leaf) => change(leaf, false, copy))
  return next === writable ? layer : next
}

const SELECTOR_KIND = /^text\/animators\/[^/]+\/selectors\/[^/]+\/kind$/

export const isSelectorKindPath = (path: string): boolean => SELECTOR_KIND.test(path)

const SELECTOR_PARAM = /^text\/animators\/[^/]+\/selectors\/[^/]+\/([^/]+)$/
const SELECTOR_SETTINGS = new Set(
  Object.values(SELECTOR_PARAMS).flatMap((params) =>
    params.filter(({ fixed }) => fixed).map(({ name }) => name),
  ),
)

/** Facts that hold for the whole layer, such as whether an effect is on: they have one value and no keys. */
export const isPseudoPropertyPath = (path: string): boolean =>
  path.slice(path.lastIndexOf('/') + 1).startsWith('_') ||
  isNonAnimatableTextField(path) ||
  isSelectorKindPath(path) ||
  SELECTOR_SETTINGS.has(SELECTOR_PARAM.exec(path)?.[1] ?? '')

/** What stays of a property when its keys go. */
export function staticValueAt(
  layer: GraphicLayer,
  path: string,
  leaf: GraphicLeaf,
  tick: number,
): GraphicValue {
  if (path === 'text/leading' && leaf.keys.length > 0)
    return textFieldPropertyValue('leading', textStyleAt(layer, tick).leading)
  return samplePropertyAt(leaf, tick, isHoldProperty(path, layer))
}

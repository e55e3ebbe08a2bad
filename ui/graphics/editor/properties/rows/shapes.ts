/*
 * Turns the contents of a shape layer into one flat list of rows, in which `depth` marks the
 * nesting. `shapeRows` writes the heading and hands each top-level item of the outline to
 * `itemRows`, which calls itself for the items of a group. Each leaf ends in a property row whose
 * editor `editorOf` picks from the item's kind, the match name and the type of the value.
 */
import {
  findGroup,
  findLeafProperty,
  type GraphicGroup,
  type GraphicLayer,
  type GraphicLeaf,
  isPropertyGroup,
  SHAPE_KINDS,
  type ShapeItemKind,
  type ShapeOutlineItem,
  shapeContentsOutline,
} from '@/common/graphics'
import { shapeFieldSpec } from './fields'
import { groupRow, propertyRow } from './leaf'
import { shapeOptions } from './options'
import type { PropertyRow, PropertyTreeRow } from './types'

/**
 * In a transform the names have their plain meaning, so the checks by name are skipped there. A
 * text without options, or a value that is neither number nor list, gets no editor here and is
 * left to its value.
 */
function editorOf(kind: ShapeItemKind | null, { matchName, value }: GraphicLeaf, inTransform: boolean) {
  if (!inTransform) {
    if (matchName === 'stops' || matchName === 'dashes') return { paramKind: matchName } as const
    const options = typeof value === 'string' ? shapeOptions(kind, matchName) : undefined
    if (options) return { paramKind: 'select', options } as const
  }
  const isNumeric = typeof value === 'number' || Array.isArray(value)
  return isNumeric ? { field: shapeFieldSpec(kind, matchName, inTransform) } : {}
}

const shapePropertyRow = (
  kind: ShapeItemKind | null,
  prop: GraphicLeaf,
  path: string,
  depth: number,
  layer: GraphicLayer,
  inTransform = false,
): PropertyRow => propertyRow(layer, prop, { path, depth, ...editorOf(kind, prop, inTransform) })

/** A polygon keeps them for when it becomes a star. */
const OF_STARS = ['inner', 'innerRoundness']

function itemRows(
  layer: GraphicLayer,
  item: ShapeOutlineItem,
  depth: number,
  index: number,
  count: number,
): PropertyTreeRow[] {
  const { kind, node, path, enabled } = item
  const leaves = (group: GraphicGroup | null, at: string, level: number, inTransform: boolean) =>
    (group?.children ?? []).flatMap((entry) =>
      isPropertyGroup(entry)
        ? []
        : shapePropertyRow(kind, entry, `${at}/${entry.matchName}`, level, layer, inTransform),
    )
  const type = findLeafProperty(node, 'type')
  // With keys the type may be a star at another time, so the star's fields are hidden only while
  // the type isn't animated.
  const isPolygon = type?.value === 'polygon' && type.keys.length === 0
  const inside = node.children.flatMap((entry): PropertyTreeRow[] => {
    const { matchName, uid } = entry
    if (matchName.startsWith('_') || (isPolygon && OF_STARS.includes(matchName))) return []
    const at = `${path}/${matchName}`
    if (!isPropertyGroup(entry)) return [shapePropertyRow(kind, entry, at, depth + 1, layer)]
    // Headings sit one level below the item and what they hold two: a group at depth 1 has
    // 'Inhalt' at 2, its rectangle at 3 and that one's size at 4.
    const heading = (name: string) => groupRow(uid, at, name, depth + 1)
    if (matchName === 'transform')
      return [heading('Transformation'), ...leaves(findGroup(node, 'transform'), at, depth + 2, true)]
    // Other subgroups, and a group without items, give no row at all, not even a heading.
    if (matchName !== 'items' || !item.items?.length) return []
    const { items } = item
    return [
      heading('Inhalt'),
      ...items.flatMap((child, i) => itemRows(layer, child, depth + 2, i, items.length)),
    ]
  })
  // An empty name falls through to the label of the kind, and an item without a kind shows its
  // node's name. Only a group takes new items, so only it gets `addTo`.
  return [
    groupRow(node.uid, path, item.name || (kind ? SHAPE_KINDS[kind].label : node.name), depth, {
      shape: { ...(kind === 'group' && { addTo: path }), item: { path, kind, enabled, index, count } },
    }),
    ...inside,
  ]
}

export function shapeRows(layer: GraphicLayer): PropertyTreeRow[] {
  const { contents, items } = shapeContentsOutline(layer)
  // The heading stands even when the layer has no contents group yet, with an id made from the
  // layer's, so there is still a row to add the first item to.
  return [
    groupRow(contents?.uid ?? `${layer.id}:contents`, 'contents', 'Inhalt', 0, {
      shape: { addTo: 'contents' },
    }),
    ...items.flatMap((item, index) => itemRows(layer, item, 1, index, items.length)),
  ]
}

import { getOrMake } from '@/common/basics'
import { findGroup, findProperty, updateGroup } from '../model/tree'
import type { GraphicGroup, GraphicLayer, GraphicLeaf } from '../model/types'
import { buildShapeContents } from './build'
import { isActiveItem, isShapeItem, itemChildren, itemKind, itemName } from './item'
import type { ShapeItemKind } from './kinds'
import { type ItemIds, itemPathOf, splitItemPath } from './paths'

type ContentLayer = Pick<GraphicLayer, 'id' | 'kind' | 'root' | 'source'>

export const contentsOf = ({ root }: Pick<GraphicLayer, 'root'>): GraphicGroup | null =>
  findGroup(root, 'contents')

export const withContents = <Layer extends Pick<GraphicLayer, 'root'>>(
  layer: Layer,
  contents: GraphicGroup,
): Layer => updateGroup(layer, 'contents', () => contents)

/** Older documents describe one shape by a few fixed values instead of items. */
export function hasLegacyContents(layer: ContentLayer): boolean {
  const contents = layer.kind === 'shape' ? contentsOf(layer) : null
  return contents?.children.some((entry) => !isShapeItem(entry)) ?? false
}

const MOVED = [
  'size',
  'fill/color',
  'fill/opacity',
  'stroke/color',
  'stroke/width',
  'stroke/opacity',
  'stroke/cap',
  'trim/start',
  'trim/end',
  'trim/offset',
]

const isAlways = (leaf: GraphicLeaf | null | undefined, value: number) =>
  !leaf || (leaf.keys.length === 0 && leaf.value === value)

const migrated = new WeakMap<GraphicGroup, GraphicGroup>()

/** The older contents as items; identifiers follow from the layer, so paths to them stay valid. */
export function migrateLegacyContents(layer: ContentLayer): GraphicGroup {
  const old = contentsOf(layer)!
  return getOrMake(migrated, old, () => {
    const moved = Object.fromEntries(MOVED.map((path) => [path, findProperty({ root: old }, path)]))
    // A turn of the whole path shows nothing.
    const isWhole = isAlways(moved['trim/start'], 0) && isAlways(moved['trim/end'], 100)
    const trim = findGroup(old, 'trim') !== null && !isWhole
    const shape = layer.source?.shape ?? { type: 'rect' }
    return { ...buildShapeContents(shape, { layerId: layer.id, moved, trim }), uid: old.uid }
  })
}

export const withMigratedContents = <Layer extends ContentLayer>(layer: Layer): Layer =>
  hasLegacyContents(layer) ? withContents(layer, migrateLegacyContents(layer)) : layer

/** Whether a path means a value of an item; the older contents had none. */
export function isItemPropertyPath(path: string): boolean {
  const split = splitItemPath(path)
  return split !== null && split.rest.length > 0 && !MOVED.includes(path.slice('contents/'.length))
}

export interface ShapeOutlineItem {
  id: string
  kind: ShapeItemKind | null
  name: string
  enabled: boolean
  node: GraphicGroup
  path: string
  /** Of a group. */
  items?: ShapeOutlineItem[]
}

const outline = (container: GraphicGroup, above: ItemIds): ShapeOutlineItem[] =>
  itemChildren(container, above.length === 0).map((node) => {
    const ids = [...above, node.matchName]
    const kind = itemKind(node)
    return {
      id: node.matchName,
      kind,
      name: itemName(node),
      enabled: isActiveItem(node),
      node,
      path: itemPathOf(ids),
      ...(kind === 'group' && { items: outline(node, ids) }),
    }
  })

/** The contents of a shape layer as people see them; older ones in their new form. */
export function shapeContentsOutline(layer: ContentLayer): {
  contents: GraphicGroup | null
  items: ShapeOutlineItem[]
} {
  const contents = contentsOf(withMigratedContents(layer))
  return { contents, items: contents ? outline(contents, []) : [] }
}

import { makeGraphicId } from '../model/ids'
import { findGroup, findLeafProperty, isPropertyGroup, makeProperty, makePropertyGroup } from '../model/tree'
import type { GraphicGroup, GraphicProperty, GraphicValue } from '../model/types'
import { isShapeItemKind, SHAPE_KINDS, type ShapeItemKind, shapeParamLabel } from './kinds'

export const KIND_LEAF = '_kind'
export const NAME_LEAF = '_name'
export const ENABLED_LEAF = '_enabled'
/** Names the item that this one is a linked copy of. */
export const COPY_LEAF = '_copyOf'

export const newShapeItemId = () => makeGraphicId('sh')

interface NewItem {
  name?: string
  id?: string
  /** Derives the identifiers of the item and its values from this one instead of making new ones. */
  uidBase?: string
  /** By name; those of the transform as "transform/position". */
  params?: Readonly<Record<string, GraphicValue | undefined>>
  items?: readonly GraphicGroup[]
}

/** One thing in the contents of a shape layer: a shape, a paint, an operator or a group of them. */
export function makeShapeItem(kind: ShapeItemKind, options: NewItem = {}): GraphicGroup {
  const { label, params, transform } = SHAPE_KINDS[kind]
  const { id = newShapeItemId(), name = label, uidBase, items = [] } = options
  const uid = (path: string) => (uidBase === undefined ? undefined : `${uidBase}/${path}`)
  const leaf = (path: string, label: string, value: GraphicValue) =>
    makeProperty(path.slice(path.lastIndexOf('/') + 1), label, options.params?.[path] ?? value, uid(path))
  const children: GraphicProperty[] = [
    makeProperty(KIND_LEAF, 'Art', kind, uid(KIND_LEAF)),
    makeProperty(NAME_LEAF, 'Name', name, uid(NAME_LEAF)),
    makeProperty(ENABLED_LEAF, 'Aktiv', 1, uid(ENABLED_LEAF)),
    ...Object.entries(params).map(([param, value]) => leaf(param, shapeParamLabel(param), value)),
  ]
  if (kind === 'group') children.push(makePropertyGroup('items', 'Inhalt', items, uid('items')))
  if (transform) {
    const values = Object.entries(transform).map(([param, value]) =>
      leaf(`transform/${param}`, shapeParamLabel(param), value),
    )
    children.push(makePropertyGroup('transform', 'Transformation', values, uid('transform')))
  }
  return makePropertyGroup(id, name, children, uidBase)
}

export function itemKind(entry: GraphicProperty | null | undefined): ShapeItemKind | null {
  const kind = isPropertyGroup(entry) ? findLeafProperty(entry, KIND_LEAF)?.value : null
  return isShapeItemKind(kind) ? kind : null
}

export const isShapeItem = (entry: GraphicProperty | null | undefined): entry is GraphicGroup =>
  isPropertyGroup(entry) && findLeafProperty(entry, KIND_LEAF) !== null

export const isActiveItem = (entry: GraphicProperty | null | undefined): entry is GraphicGroup =>
  isShapeItem(entry) && findLeafProperty(entry, ENABLED_LEAF)?.value !== 0

export function itemName(item: GraphicGroup): string {
  const name = findLeafProperty(item, NAME_LEAF)?.value
  const kind = itemKind(item)
  return (typeof name === 'string' && name.trim()) || (kind ? SHAPE_KINDS[kind].label : item.name)
}

/** The items of the whole contents, or of one group in it. */
export const itemChildren = (entry: GraphicGroup, top: boolean): GraphicGroup[] =>
  (top ? entry : findGroup(entry, 'items'))?.children.filter(isShapeItem) ?? []

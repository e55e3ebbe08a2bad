import { clamp } from '@/common/basics'
import { isFilledText, isIdList, valuesEqual } from '../model/checks'
import { findComp, findLayer } from '../model/document'
import { findGroup, isPropertyGroup, withFreshIds } from '../model/tree'
import type { GraphicDocument, GraphicGroup, GraphicLayer } from '../model/types'
import { COPY_LEAF, isActiveItem, isShapeItem, itemKind, makeShapeItem, newShapeItemId } from '../shapes/item'
import { GROUP_TRANSFORM, isShapeItemKind, SHAPE_KINDS, type ShapeItemKind } from '../shapes/kinds'
import { contentsOf, withContents, withMigratedContents } from '../shapes/legacy'
import { findItem, type ItemIds, itemIdsOfPath, updateItemList, walkItems } from '../shapes/paths'
import { checkLayers, firstRefusal } from './guards'
import { command, type Verdict } from './registry'
import { updateLayer, updateLayers } from './updates'

export const SHAPE_MENU = ['Ebene', 'Inhalt hinzufügen']
export const NO_GROUP = 'Gruppe nicht gefunden'
export const TAKEN_ITEM = 'Inhalts-ID bereits vergeben'
const NO_ITEM = 'Inhalt nicht gefunden'

export interface OneLayer {
  compId: string
  layerId: string
}

export function checkShapeLayers(doc: GraphicDocument, compId: unknown, layerIds: unknown): Verdict {
  return firstRefusal(
    () => Array.isArray(layerIds),
    () => checkLayers(doc, compId, layerIds as unknown[]),
    () =>
      (layerIds as string[]).every((id) => findLayer(findComp(doc, compId)!, id)!.kind === 'shape') ||
      'Nur Formebenen haben Inhalte',
  )
}

export const itemContents = (
  doc: GraphicDocument,
  { compId, layerId }: { compId?: unknown; layerId?: unknown },
) => contentsOf(withMigratedContents(findLayer(findComp(doc, compId)!, layerId)!))!

export function checkItems(
  doc: GraphicDocument,
  params: { readonly compId?: unknown; readonly layerId?: unknown },
  itemPaths: unknown,
): Verdict {
  return firstRefusal(
    () => checkShapeLayers(doc, params.compId, [params.layerId]),
    () => Array.isArray(itemPaths) && itemPaths.every((path) => typeof path === 'string'),
    () =>
      (itemPaths as string[]).every((path) => {
        const ids = itemIdsOfPath(path)
        return ids && findItem(itemContents(doc, params), ids)
      }) || NO_ITEM,
  )
}

export const isItemIdTaken = (contents: GraphicGroup, id: unknown): boolean =>
  [...walkItems(contents)].some(({ item }) => item.matchName === id)

/** Changes the contents of a shape layer; older ones become items first. */
export function updateContents(
  layer: GraphicLayer,
  change: (contents: GraphicGroup) => GraphicGroup,
): GraphicLayer {
  const upgraded = withMigratedContents(layer)
  const contents = contentsOf(upgraded)
  if (!contents) return layer
  const next = change(contents)
  return next === contents ? layer : withContents(upgraded, next)
}

export const parentOf = (ids: ItemIds): ItemIds => ids.slice(0, -1)

type Items = readonly GraphicGroup[]

/** Changes each list of a layer that holds some of the items. */
function changeItems(
  doc: GraphicDocument,
  { compId, layerId }: OneLayer,
  itemPaths: readonly string[],
  change: (items: Items, chosen: ReadonlySet<string>) => Items,
): GraphicDocument {
  const lists = new Map<string, { ids: ItemIds; chosen: Set<string> }>()
  for (const path of itemPaths) {
    const ids = itemIdsOfPath(path)
    if (!ids) continue
    const key = parentOf(ids).join('/')
    const list = lists.get(key) ?? { ids: parentOf(ids), chosen: new Set() }
    list.chosen.add(ids.at(-1)!)
    lists.set(key, list)
  }
  // The innermost first, so that the way to the others stays valid.
  const inner = [...lists.values()].sort((a, b) => b.ids.length - a.ids.length)
  return updateLayer(doc, compId, layerId, (layer) =>
    updateContents(layer, (contents) =>
      inner.reduce(
        (next, { ids, chosen }) => updateItemList(next, ids, (items) => change(items, chosen)),
        contents,
      ),
    ),
  )
}

/** Shapes come before what draws them, and operators in between. */
const ORDER = { shape: 0, operator: 1, paint: 2 } as const

const familyOf = (item: GraphicGroup) => SHAPE_KINDS[itemKind(item) ?? 'group'].family
const isOutline = (kind: ShapeItemKind | null) => kind === 'stroke' || kind === 'gstroke'

/**
 * Where a new item does what people expect: an operator before the paints, a paint in front of those like it, which
 * would cover it, and a shape after the others.
 */
function defaultIndex(items: Items, kind: ShapeItemKind): number {
  const { family } = SHAPE_KINDS[kind]
  const next = items.findIndex((item) =>
    family === 'paint'
      ? familyOf(item) === 'paint' && (isOutline(kind) || !isOutline(itemKind(item)))
      : ORDER[familyOf(item)] > ORDER[family],
  )
  return next < 0 ? items.length : next
}

const addItem = command<{
  compId: string
  layerIds: readonly string[]
  kind: ShapeItemKind
  index?: number
  parentPath?: string
  itemId?: string
}>({
  id: 'shape.item.add',
  label: 'Inhalt hinzufügen',
  menu: SHAPE_MENU,
  enabled: (doc, _view, { compId, layerIds, kind, index, parentPath, itemId }) =>
    firstRefusal(
      () => checkShapeLayers(doc, compId, layerIds),
      () => isShapeItemKind(kind) && (index === undefined || Number.isInteger(index)),
      () =>
        (layerIds as string[]).every((layerId) =>
          isGroupPath(itemContents(doc, { compId, layerId }), parentPath),
        ) || NO_GROUP,
      () => itemId === undefined || (isFilledText(itemId) && new Set(layerIds as string[]).size === 1),
      () =>
        itemId === undefined ||
        !isItemIdTaken(itemContents(doc, { compId, layerId: (layerIds as string[])[0] }), itemId) ||
        TAKEN_ITEM,
    ),
  run: (doc, { compId, layerIds, kind, index, parentPath, itemId }) =>
    updateLayers(doc, compId, layerIds, (layer) =>
      updateContents(layer, (contents) =>
        updateItemList(contents, parentPath ? itemIdsOfPath(parentPath)! : [], (items) => {
          const at = clamp(index ?? defaultIndex(items, kind), 0, items.length)
          return items.toSpliced(at, 0, makeShapeItem(kind, { id: itemId }))
        }),
      ),
    ),
})

/** Nothing stands for the top of the contents. */
export function isGroupPath(contents: GraphicGroup, path: unknown): boolean {
  if (path === undefined || path === '') return true
  const ids = itemIdsOfPath(path)
  return ids !== null && itemKind(findItem(contents, ids)) === 'group'
}

type SomeItems = OneLayer & { itemPaths: readonly string[] }

const removeItems = command<SomeItems>({
  id: 'shape.item.remove',
  label: 'Inhalt entfernen',
  menu: SHAPE_MENU,
  enabled: (doc, _view, params) => checkItems(doc, params, params.itemPaths),
  run: (doc, { itemPaths, ...layer }) =>
    changeItems(doc, layer, itemPaths, (items, chosen) =>
      items.filter(({ matchName }) => !chosen.has(matchName)),
    ),
})

const reorderItem = command<OneLayer & { itemPath: string; toIndex: number }>({
  id: 'shape.item.reorder',
  label: 'Inhalt anordnen',
  menu: SHAPE_MENU,
  enabled: (doc, _view, params) =>
    firstRefusal(
      () => checkItems(doc, params, [params.itemPath]),
      () => Number.isInteger(params.toIndex),
    ),
  run: (doc, { itemPath, toIndex, ...layer }) =>
    changeItems(doc, layer, [itemPath], (items, chosen) => {
      const from = items.findIndex(({ matchName }) => chosen.has(matchName))
      const to = clamp(toIndex, 0, items.length - 1)
      return from === to ? items : items.toSpliced(from, 1).toSpliced(to, 0, items[from]!)
    }),
})

/** A copy that stands for itself: no identifier and no link in common. */
export function copyItem(item: GraphicGroup): GraphicGroup {
  const fresh = withFreshIds({
    ...item,
    children: item.children.filter(({ matchName }) => matchName !== COPY_LEAF),
  })
  const rename = ({ matchName, ...group }: GraphicGroup): GraphicGroup => ({
    ...group,
    matchName: isShapeItem({ matchName, ...group }) ? newShapeItemId() : matchName,
    children: group.children.map((entry) => (isPropertyGroup(entry) ? rename(entry) : entry)),
  })
  return rename(fresh)
}

const duplicateItems = command<SomeItems>({
  id: 'shape.item.duplicate',
  label: 'Inhalt duplizieren',
  menu: SHAPE_MENU,
  enabled: (doc, _view, params) => checkItems(doc, params, params.itemPaths),
  run: (doc, { itemPaths, ...layer }) =>
    changeItems(doc, layer, itemPaths, (items, chosen) =>
      items.flatMap((item) => (chosen.has(item.matchName) ? [item, copyItem(item)] : item)),
    ),
})

const group = command<SomeItems & { groupId?: string }>({
  id: 'shape.group',
  label: 'Gruppieren',
  menu: SHAPE_MENU,
  enabled: (doc, _view, params) => {
    const paths = params.itemPaths
    return firstRefusal(
      () => checkItems(doc, params, paths),
      () => (isIdList(paths) && paths.length > 0) || NO_ITEM,
      () => {
        const parents = (paths as string[]).map((path) => parentOf(itemIdsOfPath(path)!).join('/'))
        return new Set(parents).size === 1 || 'Die Inhalte müssen in derselben Gruppe liegen'
      },
      () => params.groupId === undefined || isFilledText(params.groupId),
      () =>
        params.groupId === undefined ||
        !isItemIdTaken(itemContents(doc, params), params.groupId) ||
        TAKEN_ITEM,
    )
  },
  run: (doc, { itemPaths, groupId, ...layer }) =>
    changeItems(doc, layer, itemPaths, (items, chosen) => {
      const inside = items.filter(({ matchName }) => chosen.has(matchName))
      const made = makeShapeItem('group', { id: groupId, items: inside })
      return items.flatMap((item) => (item === inside[0] ? made : inside.includes(item) ? [] : item))
    }),
})

/** Whether a group shows its items where they would be without it. */
const isUntransformed = (item: GraphicGroup) =>
  (findGroup(item, 'transform')?.children ?? []).every(
    (leaf) =>
      !isPropertyGroup(leaf) &&
      leaf.keys.length === 0 &&
      (!(leaf.matchName in GROUP_TRANSFORM) || valuesEqual(leaf.value, GROUP_TRANSFORM[leaf.matchName])),
  )

const ungroup = command<SomeItems>({
  id: 'shape.ungroup',
  label: 'Gruppierung aufheben',
  menu: SHAPE_MENU,
  enabled(doc, _view, params) {
    const items = () =>
      (params.itemPaths as string[]).map((path) => findItem(itemContents(doc, params), itemIdsOfPath(path)!)!)
    return firstRefusal(
      () => checkItems(doc, params, params.itemPaths),
      () => items().every((item) => itemKind(item) === 'group') || NO_GROUP,
      () => items().every(isActiveItem) || 'Eine ausgeschaltete Gruppe kann nicht aufgelöst werden',
      () => items().every(isUntransformed) || 'Eine transformierte Gruppe kann nicht aufgelöst werden',
    )
  },
  run: (doc, { itemPaths, ...layer }) =>
    changeItems(doc, layer, itemPaths, (items, chosen) =>
      items.flatMap((item) =>
        chosen.has(item.matchName) ? (findGroup(item, 'items')?.children.filter(isShapeItem) ?? []) : item,
      ),
    ),
})

export const shapeItemCommands = [addItem, removeItems, reorderItem, duplicateItems, group, ungroup]

/*
 * Edits the items of shape layers and provides the checks and helpers that other shape commands
 * share. A path splits into ids that lead from the outermost group down to the item, and the ids
 * without the last one name the list it lies in. Apart from adding, the commands go through
 * `changeItems`, which gathers the chosen items by list and visits each list once. Everything ends
 * in `updateContents`, which brings older contents into item form. Checks in `needs` are ordered,
 * so a later one may rely on what an earlier one proved.
 */
import { clamp, getOrMake } from '@/common/basics'
import { evaluateShapeContents } from '../evaluate/contents'
import { isFilledText, isIdList, valuesEqual } from '../model/checks'
import { findGroup, isPropertyGroup, movedTo, withFreshIds } from '../model/tree'
import type { GraphicGroup, GraphicLayer } from '../model/types'
import { drawsBounds } from '../outline/bounds'
import { COPY_LEAF, isActiveItem, isShapeItem, itemKind, makeShapeItem, newShapeItemId } from '../shapes/item'
import { GROUP_TRANSFORM, isShapeItemKind, SHAPE_KINDS, type ShapeItemKind } from '../shapes/kinds'
import { contentsOf, withContents, withMigratedContents } from '../shapes/legacy'
import { findItem, type ItemIds, itemIdsOfPath, updateItemList, walkItems } from '../shapes/paths'
import { layerCommand, layersCommand } from './define'
import type { Needs } from './registry'
import { viewTime } from './values'

export const NO_GROUP = 'Gruppe nicht gefunden'
export const TAKEN_ITEM = 'Inhalts-ID bereits vergeben'
const NO_ITEM = 'Inhalt nicht gefunden'

type Layers = readonly GraphicLayer[]

export const areShapes = (layers: Layers): Needs =>
  layers.every(({ kind }) => kind === 'shape') || 'Nur Formebenen haben Inhalte'

/**
 * Migrates just as `updateContents` does, so checks see the items that the change will work on.
 * The assertion holds for shape layers only, which is why `areShapes` comes first in the checks.
 */
export const itemContents = (layer: GraphicLayer) => contentsOf(withMigratedContents(layer))!

/**
 * An empty list of paths passes, so a command that needs at least one item has to ask for that
 * itself. A path that can't be parsed counts as not found.
 */
export const checkItems = (layers: Layers, itemPaths: unknown): Needs => [
  () => areShapes(layers),
  () => Array.isArray(itemPaths) && itemPaths.every((path) => typeof path === 'string'),
  () =>
    (itemPaths as string[]).every((path) => {
      const ids = itemIdsOfPath(path)
      return ids && findItem(itemContents(layers[0]!), ids)
    }) || NO_ITEM,
]

/**
 * Looks through the whole tree and not just one list, so an id is refused even when it is used in
 * another group.
 */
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
  // When nothing changed, the layer that came in is returned and not the migrated one. A command
  // without effect thus gives back the very same layer.
  return next === contents ? layer : withContents(upgraded, next)
}

export const parentOf = (ids: ItemIds): ItemIds => ids.slice(0, -1)

type Items = readonly GraphicGroup[]

/** Changes each list of a layer that holds some of the items. */
function changeItems(
  layer: GraphicLayer,
  itemPaths: readonly string[],
  change: (items: Items, chosen: ReadonlySet<string>) => Items,
): GraphicLayer {
  const lists = new Map<string, { ids: ItemIds; chosen: Set<string> }>()
  for (const path of itemPaths) {
    const ids = itemIdsOfPath(path)
    if (!ids) continue
    // The ids [a, b], [a, c] and [d] make two lists: "a" with b and c chosen, and "" with d. A
    // path named twice counts once, since the chosen names are a set.
    const key = parentOf(ids).join('/')
    const { chosen } = getOrMake(lists, key, () => ({ ids: parentOf(ids), chosen: new Set<string>() }))
    chosen.add(ids.at(-1)!)
  }
  // The innermost first, so that the way to the others stays valid.
  const inner = [...lists.values()].sort((a, b) => b.ids.length - a.ids.length)
  return updateContents(layer, (contents) =>
    inner.reduce(
      (next, { ids, chosen }) => updateItemList(next, ids, (items) => change(items, chosen)),
      contents,
    ),
  )
}

/** Shapes come before what draws them, and operators in between. */
const ORDER = { shape: 0, operator: 1, paint: 2 } as const

/**
 * An entry without a kind is ranked like a group, so that it has a place in the order too.
 */
const familyOf = (item: GraphicGroup) => SHAPE_KINDS[itemKind(item) ?? 'group'].family
const isOutline = (kind: ShapeItemKind | null) => kind === 'stroke' || kind === 'gstroke'

/**
 * Where a new item does what people expect: an operator before the paints, a paint in front of those like it, which
 * would cover it, and a shape after the others.
 */
function defaultIndex(items: Items, kind: ShapeItemKind): number {
  const { family } = SHAPE_KINDS[kind]
  // In [rect, stroke, fill] a new fill gets index 2, before the old fill but behind the stroke. A
  // new stroke gets index 1, before the first paint, and so does an operator or another shape.
  const next = items.findIndex((item) =>
    family === 'paint'
      ? familyOf(item) === 'paint' && (isOutline(kind) || !isOutline(itemKind(item)))
      : ORDER[familyOf(item)] > ORDER[family],
  )
  return next < 0 ? items.length : next
}

/** Where a paint belongs that names no parent: beside the only group it would lie behind what that paints. */
function onlyGroup({ children }: GraphicGroup, kind: ShapeItemKind): ItemIds {
  // A second item at the top makes the choice ambiguous, so the paint then goes to the top itself.
  // Shapes and operators go there in any case.
  const [first, ...others] = children.filter(isShapeItem)
  const isMeant = SHAPE_KINDS[kind].family === 'paint' && first && others.length === 0
  return isMeant && itemKind(first) === 'group' ? [first.matchName] : []
}

/** A new gradient reaches from one side of what it paints to the other. */
function gradientOver(items: Items, contents: GraphicGroup, t: number) {
  // A temporary fill behind the items makes the evaluation yield a drawing of their shapes, whose
  // bounds are then measured. The items stand directly in the contents here, so the result is in
  // the coordinates of their own group, without its transform.
  const [draw] = evaluateShapeContents({ ...contents, children: [...items, makeShapeItem('fill')] }, t)
  const { x, y, w, h } = (draw && drawsBounds([draw])) ?? { x: 0, y: 0, w: 0, h: 0 }
  // Bounds of x 10, y 0, w 100 and h 40 give a line from [10, 20] to [110, 20]. With nothing drawn
  // or no width, no points are set and the gradient keeps its defaults.
  return w > 0 ? { start: [x, y + h / 2], end: [x + w, y + h / 2] } : {}
}

const addItem = layersCommand<{
  kind: ShapeItemKind
  index?: number
  parentPath?: string
  itemId?: string
}>({
  id: 'shape.item.add',
  label: 'Inhalt hinzufügen',
  needs: ({ kind, index, parentPath, itemId }, { layers }) => [
    () => areShapes(layers),
    () => isShapeItemKind(kind) && (index === undefined || Number.isInteger(index)),
    () => layers.every((layer) => isGroupPath(itemContents(layer), parentPath)) || NO_GROUP,
    () => itemId === undefined || (isFilledText(itemId) && new Set(layers).size === 1),
    () => itemId === undefined || !isItemIdTaken(itemContents(layers[0]!), itemId) || TAKEN_ITEM,
  ],
  change: (layer, { kind, index, parentPath, itemId }, { view }) =>
    updateContents(layer, (contents) =>
      updateItemList(contents, itemIdsOfPath(parentPath ?? '') ?? onlyGroup(contents, kind), (items) => {
        // An index out of range is moved to the nearest end: in a list of two, -3 becomes 0 and 99
        // becomes 2.
        const at = clamp(index ?? defaultIndex(items, kind), 0, items.length)
        const isGradient = 'stops' in SHAPE_KINDS[kind].params
        // Only items before the insertion point are measured, because a paint draws the shapes
        // that precede it.
        const params = isGradient ? gradientOver(items.slice(0, at), contents, viewTime(view)) : {}
        return items.toSpliced(at, 0, makeShapeItem(kind, { id: itemId, params }))
      }),
    ),
})

/** Nothing stands for the top of the contents. */
export function isGroupPath(contents: GraphicGroup, path: unknown): boolean {
  if (path === undefined || path === '') return true
  const ids = itemIdsOfPath(path)
  return ids !== null && itemKind(findItem(contents, ids)) === 'group'
}

interface SomeItems {
  itemPaths: readonly string[]
}

const removeItems = layerCommand<SomeItems>({
  id: 'shape.item.remove',
  label: 'Inhalt entfernen',
  needs: ({ itemPaths }, { layers }) => checkItems(layers, itemPaths),
  change: (layer, { itemPaths }) =>
    changeItems(layer, itemPaths, (items, chosen) => items.filter(({ matchName }) => !chosen.has(matchName))),
})

const reorderItem = layerCommand<{ itemPath: string; toIndex: number }>({
  id: 'shape.item.reorder',
  label: 'Inhalt anordnen',
  needs: ({ itemPath, toIndex }, { layers }) => [
    () => checkItems(layers, [itemPath]),
    () => Number.isInteger(toIndex),
  ],
  // Just one path is passed on, so the set of chosen names holds exactly the one that is taken out
  // here.
  change: (layer, { itemPath, toIndex }) =>
    changeItems(layer, [itemPath], (items, [name]) => movedTo(items, name!, toIndex)),
})

/** A copy that stands for itself: no identifier and no link in common. */
export function copyItem(item: GraphicGroup): GraphicGroup {
  // The link is dropped before the copy is made, or the copy would go on following the source of
  // the original.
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

const duplicateItems = layerCommand<SomeItems>({
  id: 'shape.item.duplicate',
  label: 'Inhalt duplizieren',
  needs: ({ itemPaths }, { layers }) => checkItems(layers, itemPaths),
  change: (layer, { itemPaths }) =>
    changeItems(layer, itemPaths, (items, chosen) =>
      items.flatMap((item) => (chosen.has(item.matchName) ? [item, copyItem(item)] : item)),
    ),
})

const group = layerCommand<SomeItems & { groupId?: string }>({
  id: 'shape.group',
  label: 'Gruppieren',
  needs: ({ itemPaths: paths, groupId }, { layers }) => [
    () => checkItems(layers, paths),
    () => (isIdList(paths) && paths.length > 0) || NO_ITEM,
    () => {
      // The new group is built within one list. With items from several lists, `changeItems` would
      // make a group in each of them, all with the same `groupId`.
      const parents = (paths as string[]).map((path) => parentOf(itemIdsOfPath(path)!).join('/'))
      return new Set(parents).size === 1 || 'Die Inhalte müssen in derselben Gruppe liegen'
    },
    () => groupId === undefined || isFilledText(groupId),
    () => groupId === undefined || !isItemIdTaken(itemContents(layers[0]!), groupId) || TAKEN_ITEM,
  ],
  change: (layer, { itemPaths, groupId }) =>
    changeItems(layer, itemPaths, (items, chosen) => {
      // The items keep their order in the list, whatever the order of the paths.
      const inside = items.filter(({ matchName }) => chosen.has(matchName))
      const made = makeShapeItem('group', { id: groupId, items: inside })
      // The group takes the place of the first chosen item and the others leave the list: [a, b,
      // c, d] with b and d chosen becomes [a, group of b and d, c].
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

const ungroup = layerCommand<SomeItems>({
  id: 'shape.ungroup',
  label: 'Gruppierung aufheben',
  needs({ itemPaths }, { layers }) {
    // A function, so that the lookups wait until `checkItems` has passed. Run earlier, the
    // assertions could meet a path that leads nowhere.
    const items = () =>
      (itemPaths as string[]).map((path) => findItem(itemContents(layers[0]!), itemIdsOfPath(path)!)!)
    // Dissolving a group that is off would make its items appear, and dissolving a transformed one
    // would move them, so both are refused.
    return [
      () => checkItems(layers, itemPaths),
      () => items().every((item) => itemKind(item) === 'group') || NO_GROUP,
      () => items().every(isActiveItem) || 'Eine ausgeschaltete Gruppe kann nicht aufgelöst werden',
      () => items().every(isUntransformed) || 'Eine transformierte Gruppe kann nicht aufgelöst werden',
    ]
  },
  change: (layer, { itemPaths }) =>
    changeItems(layer, itemPaths, (items, chosen) =>
      items.flatMap((item) =>
        chosen.has(item.matchName) ? (findGroup(item, 'items')?.children.filter(isShapeItem) ?? []) : item,
      ),
    ),
})

export const shapeItemCommands = [addItem, removeItems, reorderItem, duplicateItems, group, ungroup]

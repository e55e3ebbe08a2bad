/*
 * Builds three commands for the contents of shape layers: turning primitives into free paths,
 * adding a trim, and drawing a new shape. Each works through `updateContents`, which hands over
 * the item tree and stores what comes back. Paths are proved in `needs`, so `change` can use the
 * ids without testing them again. A trim is normally appended to its list, but a group that is
 * both filled and stroked is split into a trimmed outline and a linked copy that holds the fill.
 */
import { isNumber } from '@/common/basics'
import { isPrimitiveKind, shapePrimitivePath } from '../evaluate/primitives'
import { isFilledText } from '../model/checks'
import { findGroup, findLeafProperty, replaceChild } from '../model/tree'
import type { GraphicGroup } from '../model/types'
import { type ShapeSpec, shapeItemFromSpec } from '../shapes/build'
import { copyLinkedItems, linkCopy } from '../shapes/copies'
import {
  COPY_LEAF,
  ENABLED_LEAF,
  isActiveItem,
  isShapeItem,
  itemChildren,
  itemKind,
  itemName,
  makeShapeItem,
  newShapeItemId,
} from '../shapes/item'
import { PATH_CONVERTIBLE_KINDS, SHAPE_KINDS, type ShapeItemKind } from '../shapes/kinds'
import { findItem, type ItemIds, itemIdsOfPath, updateItemList, walkItems } from '../shapes/paths'
import { layerCommand, layersCommand } from './define'
import { isShapeDescription, isShapeSpec } from './newLayers'
import {
  areShapes,
  checkItems,
  copyItem,
  isGroupPath,
  isItemIdTaken,
  itemContents,
  NO_GROUP,
  parentOf,
  TAKEN_ITEM,
  updateContents,
} from './shapeItems'
import { viewTime } from './values'

/** The outline of a shape at a time as a free path in its place. */
function asPath(item: GraphicGroup, t: number): GraphicGroup {
  // Callers test `isConvertible` first, so there is a kind here.
  const kind = itemKind(item)!
  const name = itemName(item)
  // The id stays, so item paths that lead to this shape still resolve. A name that merely repeats
  // the label of the old kind would be wrong for a path and isn't passed on.
  const path = makeShapeItem('path', {
    id: item.matchName,
    name: name === SHAPE_KINDS[kind].label ? undefined : name,
    params: { path: shapePrimitivePath(item, kind, t) },
  })
  const link = findLeafProperty(item, COPY_LEAF)
  const children = path.children.map((leaf) =>
    leaf.matchName === ENABLED_LEAF ? { ...leaf, value: isActiveItem(item) ? 1 : 0 } : leaf,
  )
  // The link of a copy is carried over as the fourth child, so its place depends on the order in
  // which `makeShapeItem` lists the leaves of a path.
  return { ...path, children: link ? children.toSpliced(3, 0, link) : children }
}

/** One shape and its linked copies, or all that there are. */
const meantItems = (contents: GraphicGroup, itemPath?: string): readonly ItemIds[] => {
  if (itemPath === undefined) return [...walkItems(contents)].map(({ ids }) => ids)
  const ids = itemIdsOfPath(itemPath)!
  return [ids, ...copyLinkedItems(contents, ids)]
}

const isConvertible = (item: GraphicGroup | null) => PATH_CONVERTIBLE_KINDS.includes(itemKind(item)!)

const toPath = layersCommand<{ itemPath?: string; t?: number }>({
  id: 'shape.toPath',
  label: 'In Bézierpfad konvertieren',
  menu: ['Ebene'],
  // The checks run in order: the contents are read only once all layers are known to be shapes.
  // With several layers it is enough that one has something to convert.
  needs: ({ itemPath, t }, { layers }) => [
    () => checkItems(layers, itemPath === undefined ? [] : [itemPath]),
    () => t === undefined || isNumber(t),
    () =>
      layers.some((layer) => {
        const contents = itemContents(layer)
        return meantItems(contents, itemPath as string).some((ids) => isConvertible(findItem(contents, ids)))
      }) || 'Nur Rechteck, Ellipse, Stern und Polygon lassen sich konvertieren',
  ],
  // The ids are collected once from the old contents and stay valid through all steps, because
  // `asPath` keeps them. An explicit `t` wins over the time of the view; an animated shape is
  // fixed as it looks at that time.
  change: (layer, { itemPath, t }, { view }) =>
    updateContents(layer, (contents) =>
      meantItems(contents, itemPath).reduce(
        (next, own) =>
          updateItemList(next, parentOf(own), (items) =>
            items.map((item) =>
              item.matchName === own.at(-1) && isConvertible(item) ? asPath(item, t ?? viewTime(view)) : item,
            ),
          ),
        contents,
      ),
    ),
})

const FILLS: readonly (ShapeItemKind | null)[] = ['fill', 'gfill']
const STROKES: readonly (ShapeItemKind | null)[] = ['stroke', 'gstroke']

const isOf = (kinds: readonly (ShapeItemKind | null)[]) => (item: GraphicGroup) =>
  kinds.includes(itemKind(item))

/** A shape, or a group of nothing else. */
const isPrimitiveLike = (item: GraphicGroup): boolean => {
  // Nested groups count at any depth, but a single paint or operator inside rules the group out.
  // The length test matters because `every` holds for an empty list.
  if (itemKind(item) !== 'group') return isPrimitiveKind(itemKind(item))
  const inside = itemChildren(item, false)
  return inside.length > 0 && inside.every(isPrimitiveLike)
}

const isVisibleFill = (item: GraphicGroup) => {
  // A fill counts as visible when it has no opacity leaf, and also when its opacity is animated,
  // since keys may raise it from 0 at another time.
  const opacity = findLeafProperty(item, 'opacity')
  return (
    isOf(FILLS)(item) &&
    isActiveItem(item) &&
    (!opacity || opacity.keys.length > 0 || Number(opacity.value) > 0)
  )
}

/** Whether a trim would cut the fill of a group although only its outline is meant. */
const needsSplit = (items: readonly GraphicGroup[]): boolean =>
  items.some(isVisibleFill) &&
  items.some(isOf(STROKES)) &&
  items.some(isPrimitiveLike) &&
  items.every((item) => isPrimitiveLike(item) || isOf([...FILLS, ...STROKES, 'trim'])(item))

/**
 * Replaces the list by its position among the children, so the transform and other leaves of the
 * group stay untouched. The group must have an `items` list.
 */
const withItems = (group: GraphicGroup, items: readonly GraphicGroup[]): GraphicGroup => {
  const list = findGroup(group, 'items')!
  return replaceChild(group, group.children.indexOf(list), { ...list, children: items })
}

/** Trims the outline in a group, and lets a linked copy of its shapes keep the whole fill. */
function splitForTrim(group: GraphicGroup, trim: GraphicGroup, copyId: string): [GraphicGroup, GraphicGroup] {
  const items = itemChildren(group, false)
  const kept = items.filter((item) => !isOf(FILLS)(item))
  // The trim goes behind the shapes and before whatever follows them. From [rect, stroke, fill]
  // the fill is dropped, `at` is 1 and the outline becomes [rect, trim, stroke].
  const at = kept.findIndex((item) => !isPrimitiveLike(item))
  const outline = withItems(group, kept.toSpliced(at < 0 ? kept.length : at, 0, trim))
  const shapes = items.filter(isPrimitiveLike).map((item) => linkCopy(copyItem(item), item))
  // The group is emptied before it is copied, since its shapes were already copied and linked one
  // by one. The id is set last, because `copyItem` hands out a fresh one.
  const copy = { ...copyItem(withItems(group, [])), matchName: copyId }
  // The fills are moved and not copied, so they keep their ids. The outline comes first in the
  // pair and so lies in front of the fill.
  return [outline, linkCopy(withItems(copy, [...shapes, ...items.filter(isOf(FILLS))]), group, false, false)]
}

const addTrim = layerCommand<{ itemId: string; parentPath?: string; copyGroupId?: string }>({
  id: 'shape.trim.add',
  label: 'Pfade trimmen hinzufügen',
  needs: ({ itemId, parentPath, copyGroupId }, { layers }) => [
    () => areShapes(layers),
    () => isFilledText(itemId) && (copyGroupId === undefined || isFilledText(copyGroupId)),
    () => isGroupPath(itemContents(layers[0]!), parentPath) || NO_GROUP,
    () => {
      // The two ids must also differ from each other, as a split puts both into the contents in
      // one step.
      const contents = itemContents(layers[0]!)
      const isTaken = isItemIdTaken(contents, itemId) || copyGroupId === itemId
      return !(isTaken || (copyGroupId !== undefined && isItemIdTaken(contents, copyGroupId))) || TAKEN_ITEM
    },
  ],
  change: (layer, { itemId, parentPath, copyGroupId = newShapeItemId() }) =>
    updateContents(layer, (contents) => {
      const trim = makeShapeItem('trim', { id: itemId })
      const ids = parentPath ? itemIdsOfPath(parentPath)! : []
      const group = findItem(contents, ids)
      // A group of a rectangle and a stroke just gets the trim at its end; with a visible fill
      // added it is split.
      if (!group || !needsSplit(itemChildren(group, false)))
        return updateItemList(contents, ids, (items) => [...items, trim])
      const both = splitForTrim(group, trim, copyGroupId)
      // Both halves take the place of the group in its parent's list. Comparing by identity works
      // because `group` was read from these same contents.
      return updateItemList(contents, parentOf(ids), (items) =>
        items.flatMap((item) => (item === group ? both : item)),
      )
    }),
})

const addDrawn = layerCommand<ShapeSpec>({
  id: 'shape.addDrawn',
  label: 'Form zeichnen',
  // The shape is tested by itself before the whole spec, so that a bad one gets a reason of its
  // own instead of a bare false.
  needs: (params, { layers }) => [
    () => areShapes(layers),
    () => isShapeDescription(params.shape) || 'Ungültige Form',
    () => isShapeSpec(params),
  ],
  change: (layer, spec) =>
    updateContents(layer, (contents) =>
      updateItemList(contents, [], (items) => [shapeItemFromSpec(spec), ...items.filter(isShapeItem)]),
    ),
})

export const shapeDrawCommands = [toPath, addTrim, addDrawn]

import { shallowEqual } from '@/common/store'
import { findGroup, isPropertyGroup, replaceChild } from '../model/tree'
import type { GraphicGroup } from '../model/types'
import { isShapeItem, itemChildren } from './item'

/** An item deep in the contents: the ids of the groups around it, from the outermost, and its own. */
export type ItemIds = readonly string[]

export const itemPathOf = (ids: ItemIds): string => `contents/${ids.join('/items/')}`

/** The ids at the head of a path and what follows them, or none when it doesn't begin in the contents. */
export function splitItemPath(path: string): { ids: string[]; rest: string[] } | null {
  const [first, id, ...steps] = path.split('/')
  if (first !== 'contents' || !id) return null
  const ids = [id]
  while (steps[0] === 'items' && steps[1]) ids.push(steps.splice(0, 2)[1]!)
  return { ids, rest: steps }
}

export function itemIdsOfPath(path: unknown): string[] | null {
  const split = typeof path === 'string' ? splitItemPath(path) : null
  return split?.rest.length === 0 ? split.ids : null
}

export function findItem(contents: GraphicGroup | null | undefined, ids: ItemIds): GraphicGroup | null {
  let item: GraphicGroup | null | undefined = contents
  for (const [depth, id] of ids.entries()) {
    item = item && itemChildren(item, depth === 0).find(({ matchName }) => matchName === id)
  }
  return ids.length > 0 ? (item ?? null) : null
}

type ChangeItems = (items: readonly GraphicGroup[]) => readonly GraphicGroup[]

function changeContainer(container: GraphicGroup, change: ChangeItems): GraphicGroup {
  const items = container.children.filter(isShapeItem)
  const next = change(items)
  if (shallowEqual(next, items)) return container
  return { ...container, children: [...container.children.filter((entry) => !isShapeItem(entry)), ...next] }
}

/** The contents with one of their lists changed: the top one for no ids, else the one inside that group. */
export function updateItemList(contents: GraphicGroup, ids: ItemIds, change: ChangeItems): GraphicGroup {
  const [id, ...rest] = ids
  if (id === undefined) return changeContainer(contents, change)
  const index = contents.children.findIndex((entry) => isShapeItem(entry) && entry.matchName === id)
  const item = contents.children[index]
  const list = isPropertyGroup(item) ? findGroup(item, 'items') : null
  if (!isPropertyGroup(item) || !list) return contents
  const next = replaceChild(item, item.children.indexOf(list), updateItemList(list, rest, change))
  return replaceChild(contents, index, next)
}

/** Every item with the ids that lead to it, each before those inside it. */
export function* walkItems(
  container: GraphicGroup,
  above: ItemIds = [],
): Generator<{ item: GraphicGroup; ids: ItemIds }> {
  for (const item of itemChildren(container, above.length === 0)) {
    const ids = [...above, item.matchName]
    yield { item, ids }
    yield* walkItems(item, ids)
  }
}

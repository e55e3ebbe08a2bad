/*
 * Ties copied items to their source through a leaf that holds the source's id, and finds the items
 * tied together in this way. Linking a group also links the items inside it, pair by pair. The
 * link is only an id, so finding partners means walking the whole contents.
 */
import { findGroup, findLeafProperty, makeProperty, replaceChild } from '../model/tree'
import type { GraphicGroup } from '../model/types'
import { COPY_LEAF, ENABLED_LEAF, isShapeItem, itemChildren } from './item'
import { findItem, type ItemIds, walkItems } from './paths'

export const copySourceOf = (item: GraphicGroup): string | null => {
  // An empty id counts as no link.
  const source = findLeafProperty(item, COPY_LEAF)?.value
  return typeof source === 'string' && source ? source : null
}

/** The copy bound to its source, so that a change of one is a change of both. */
export function linkCopy(
  copy: GraphicGroup,
  source: GraphicGroup,
  derived = false,
  deep = true,
): GraphicGroup {
  const uid = derived ? `${copy.uid}/${COPY_LEAF}` : undefined
  const link = makeProperty(COPY_LEAF, 'Kopie von', source.matchName, uid)
  // An older link is removed first, so a copy has just one source. The new one goes right after
  // the enabled leaf, or to the front if there is none, as -1 + 1 is 0.
  const children = copy.children.filter(({ matchName }) => matchName !== COPY_LEAF)
  children.splice(children.findIndex(({ matchName }) => matchName === ENABLED_LEAF) + 1, 0, link)
  const linked = { ...copy, children }
  const items = findGroup(linked, 'items')
  if (!deep || !items) return linked
  // Inner items are paired by their order among the shape items, so the copy must still be
  // arranged like its source. Items without a partner stay unlinked.
  const sources = itemChildren(source, false)
  let place = 0
  const inner = items.children.map((entry) => {
    const from = isShapeItem(entry) ? sources[place++] : undefined
    return from ? linkCopy(entry as GraphicGroup, from, derived) : entry
  })
  return replaceChild(linked, children.indexOf(items), { ...items, children: inner })
}

/** The items that change together with one: its source, the other copies of that, and its own copies. */
export function copyLinkedItems(contents: GraphicGroup, ids: ItemIds): ItemIds[] {
  const item = findItem(contents, ids)
  if (!item) return []
  const all = [...walkItems(contents)]
  if (!all.some((other) => copySourceOf(other.item))) return []
  // Source and copies meet under the source's id. If B and C are copies of A, asking for B gives A
  // and C, and asking for A gives B and C.
  const key = copySourceOf(item) ?? item.matchName
  return all
    .filter(
      (other) => other.item !== item && (other.item.matchName === key || copySourceOf(other.item) === key),
    )
    .map((other) => other.ids)
}

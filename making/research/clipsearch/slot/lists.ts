import { numberIn, oneLine } from '@/common/basics'
import type { InsertSlot } from '../types'
import { slotLanguage } from './language'
import { unique } from './words'

/** An item of a list that the speaker names. */
export type ListInfo = NonNullable<ReturnType<typeof listOf>>

export function listOf(slot: InsertSlot) {
  const item = oneLine(slot.list_item)
  if (!item) return null
  return {
    id: oneLine(slot.list_id),
    index: numberIn(slot.list_index),
    len: numberIn(slot.list_len),
    item,
    category: oneLine(slot.list_category),
  }
}

/** The item without what the sentence puts around it. */
const itemName = (text: string): string =>
  oneLine(text.replace(/[,;.:!?]+/g, ' '))
    .replace(/^(?:(?:the|and|or) )+/i, '')
    // "Die Hard" keeps its name.
    .replace(/^(?:(?:und|oder|der|die|das|den|dem|ein|eine|einen) )+/, '')
    .replace(/ (or|and|etc|und|oder|usw)$/i, '')
    .trim()

/** What to search for: "Sights of Eiffel Tower", "Kölner Dom Kirchen"; empty outside of lists. */
export function listTitle(slot: InsertSlot): string {
  const list = listOf(slot)
  if (!list) return ''
  const name = itemName(list.item) || list.item
  if (!list.category) return name
  const category = `${list.category[0]!.toUpperCase()}${list.category.slice(1)}`
  return slotLanguage(slot) === 'de' ? `${name} ${category}` : `${category} of ${name}`
}

/** Tells each slot which items the others show. */
export function withListNeighbours(slots: readonly InsertSlot[]): InsertSlot[] {
  const ownName = (slot: InsertSlot) => itemName(listOf(slot)?.item ?? '')
  const names = unique(slots.map(ownName).filter(Boolean))
  return slots.map((slot) => {
    const own = ownName(slot).toLowerCase()
    const others = names.filter((name) => name.toLowerCase() !== own)
    return others.length > 0 ? { ...slot, other_list_items: others } : slot
  })
}

const FILLERS = new Set(['the', 'and', 'of'])

export function namesItem(text: string, item: string): boolean {
  const words = itemName(item)
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word.length > 2 && !FILLERS.has(word))
  const said = ` ${text.toLowerCase().replace(/[^a-z0-9\u00c0-\u024f]+/g, ' ')} `
  return words.length > 0 && words.every((word) => said.includes(` ${word}`))
}

import { oneLine } from '@/common/basics'
import { isSameWord, keywords, listOf, namesItem, refTextShare, unique } from '../slot'
import type { ClipCandidate, InsertSlot, Look } from '../types'

const REPEAT_DROP = 5
const SYMBOL_DROP = 2
const PRINTED_DROP = 5
const PRINTED_WORDS_FULL = 10
const OTHER_ITEM_DROP = 10
/** In an edit about one subject only the same view again is a repeat. */
const SAME_VIEW = 8

/** Pictures that stand for anything, and the words of those who really talk of them. */
const SYMBOLS = [
  {
    shown: /\b(maps?|karten?|landkarten?)\b/i,
    talked: /\b(maps?|borders?|territory|territories|karten?|grenzen?|gebiete?)\b/i,
  },
  { shown: /\b(flags?|flaggen?|fahnen?)\b/i, talked: /\b(flags?|flaggen?|fahnen?)\b/i },
]

/** How much of what is seen was shown before, from 0 to 1. */
function shownLike(shows: string, shownBefore: readonly string[]): number {
  const words = unique(keywords(shows))
  if (words.length === 0) return 0
  const shares = shownBefore.map((text) => {
    const before = unique(keywords(text))
    if (before.length === 0) return 0
    const same = words.filter((word) => before.some((other) => isSameWord(word, other))).length
    return same / Math.min(words.length, before.length)
  })
  return Math.max(0, ...shares)
}

function isIdleSymbol(slot: InsertSlot, candidate: ClipCandidate, look: Look): boolean {
  const seen = `${look.shows} ${candidate.title}`
  const talk = [slot.said, slot.sentence, ...[slot.subject].flat()].map(oneLine).join(' ')
  return !listOf(slot) && SYMBOLS.some(({ shown, talked }) => shown.test(seen) && !talked.test(talk))
}

export function repeatDrop(
  slot: InsertSlot,
  candidate: ClipCandidate,
  look: Look,
  shownBefore: readonly string[],
): number {
  const { repeats = 0, shows } = look
  if (slot.one_subject) return repeats >= SAME_VIEW ? (REPEAT_DROP * repeats) / 10 : 0
  const share = Math.max(repeats / 10, shownLike(shows, shownBefore))
  return REPEAT_DROP * share + (isIdleSymbol(slot, candidate, look) ? SYMBOL_DROP : 0)
}

/** Printed words cost as much as they are unusual in the reference. */
export function printedDrop(slot: InsertSlot, { textWords = 0 }: Look): number {
  const share = refTextShare(slot)
  return share === null ? 0 : PRINTED_DROP * (1 - share) * Math.min(1, textWords / PRINTED_WORDS_FULL)
}

/** Another item of the same list would be plainly wrong. */
export function otherItemDrop(slot: InsertSlot, candidate: ClipCandidate, look: Look): number {
  const text = [look.shows, candidate.title, candidate.description].join(' ')
  const own = listOf(slot)
  if (own && namesItem(text, own.item)) return 0
  return slot.other_list_items?.some((item) => namesItem(text, item)) ? OTHER_ITEM_DROP : 0
}

/*
 * Reads a slot's loose fields into search phrases, a wish, terms and words. Fields may be missing
 * or of another type, so most values pass through String, Number or oneLine first, and the lists
 * come back without duplicates. Nothing here changes the slot.
 */
import { clamp01, distinct, oneLine } from '@/common/basics'
import type { InsertSlot, Wish } from '../types'
import { listTitle } from './lists'
import { namedWords, unique } from './words'

/** What a slot asks the searches, the best first. */
export function slotQueries(slot: InsertSlot): string[] {
  const queries = [listTitle(slot), ...(slot.queries ?? []), slot.query]
  return distinct(queries.map((query) => String(query ?? '').trim()))
}

export function slotWant({ want, kind }: InsertSlot): Wish {
  // An explicit want beats kind: "Bild" with the kind "stock_video" gives picture. Any text but
  // "video" or a word for pictures leaves it to the ending of kind, and video is what remains.
  const said = String(want ?? '').toLowerCase()
  if (['picture', 'image', 'bild'].includes(said)) return 'picture'
  return said !== 'video' && /_(image|photo)$/.test(String(kind ?? '')) ? 'picture' : 'video'
}

const subjectsOf = ({ subject }: InsertSlot): unknown[] => (Array.isArray(subject) ? subject : [subject])

const lines = (values: readonly unknown[]) => unique(values.map(oneLine).filter(Boolean))

/** What the picture must be of. */
export const subjectTerms = (slot: InsertSlot): string[] =>
  lines([...subjectsOf(slot), slot.place, slot.person, slot.era, slot.named, slot.topic])

/** The names of the very thing that is meant. */
export function namedTerms({ research, named, one_subject }: InsertSlot): string[] {
  // Only matched === false drops the title that was looked up; when matched is missing, the title
  // still counts.
  const title = research?.matched === false ? '' : research?.title
  return lines([title, named, one_subject].map((name) => oneLine(name).replace(/\([^)]*\)/g, ' ')))
}

const isYear = (word: string) => /^(1[5-9]|20)\d\d$/.test(word)

export function subjectWords(slot: InsertSlot): string[] {
  // The topic is free text, so only its capitalised words and years from 1500 to 2099 count as
  // names.
  const names = oneLine(slot.topic)
    .split(/[^\p{L}\p{N}]+/u)
    .filter((word) => /^\p{Lu}/u.test(word) || isYear(word))
  const given = [...subjectsOf(slot), slot.place, slot.person, slot.era, slot.named]
  return unique(namedWords([...given, ...names].map(oneLine).join(' ')))
}

/** How much printed text the reference's pictures carry; null when it isn't known. */
export function refTextShare(slot: InsertSlot): number | null {
  const share = slot.reference_picture_text_share ?? slot.reference?.picture_text_share
  // Number('') would be 0 and read as a picture without text, so an empty value counts as unknown.
  if (share == null || share === '' || !Number.isFinite(Number(share))) return null
  return clamp01(Number(share))
}

export const isAboutPersons = (slot: InsertSlot): boolean =>
  /\b(persons?|people|portrait|faces?)\b/i.test(String(slot.function || slot.job || ''))

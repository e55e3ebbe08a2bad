import type { Entity } from '../records'
import { hasNothing } from './values'

/** All that somebody is described with, glasses and aprons too. */
export const describedOutfit = ({ wardrobe, gear }: Pick<Entity, 'wardrobe' | 'gear'>): string =>
  [wardrobe, gear].filter(Boolean).join(', ')

/** "Black trousers and a white shirt" are two, and a "black and white shirt" is one. */
const BETWEEN = /[,;]|(?<=\p{L}+ \p{L}+)(?<!\ban? \p{L}+) and (?=\p{L}+ \p{L}+)/u

/** Models write a text or a list. */
const garmentsIn = (value: unknown): string[] =>
  [value]
    .flat()
    .flatMap((item) => (typeof item === 'string' ? item.split(BETWEEN) : []))
    .map((garment) => garment.trim())
    .filter((garment) => !hasNothing(garment))

const ARTICLES = new Set('a an the his her their same old'.split(' '))
const wordsIn = (garment: string) =>
  (garment.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).filter((word) => !ARTICLES.has(word))

/** "The red jumper" is the "soaked red wool jumper". */
function isSame(one: string, other: string): boolean {
  const [shorter, longer] = [wordsIn(one), wordsIn(other)].sort((a, b) => a.length - b.length)
  return shorter!.length > 0 && shorter!.every((word) => longer!.includes(word))
}

/** What must never be missing, without the garments that somebody has taken off. */
export const mustsIn = (wears: string, entity: Entity): string[] => {
  const isWorn = (item: string, outfit: string) => garmentsIn(outfit).some((garment) => isSame(item, garment))
  return entity.must.filter((item) => !isWorn(item, describedOutfit(entity)) || isWorn(item, wears))
}

/** Somebody who gets their own coat back wears what they are described with; a soaked one is another. */
export function isSameOutfit(now: string, described: string): boolean {
  const [these, those] = [now, described].map((outfit) => garmentsIn(outfit).map(wordsIn))
  const isIn = (words: string[]) => those!.some((its) => words.every((word) => its.includes(word)))
  return these!.length === those!.length && these!.every(isIn)
}

/**
 * All that somebody has on after a change: a model tells the new pieces and what is kept of the old ones, or a whole
 * outfit in place of the first.
 */
export function outfitAfter(told: Readonly<Record<string, unknown>>, worn: string): string {
  const wears = garmentsIn(told.wears)
  const added = wears.length > 0 ? wears : garmentsIn(told.puts_on)
  const kept = garmentsIn(told.keeps_on)
  if (added.length === 0 && kept.length === 0) return worn
  const before = garmentsIn(worn)
  const still = before.filter((garment) => kept.some((one) => isSame(one, garment)))
  // Under a coat that comes off is a shirt that nobody has told of.
  const beneath = kept.filter(
    (one) => wordsIn(one).length > 0 && !before.some((garment) => isSame(one, garment)),
  )
  const named = before.length === 0 || still.length > 0 ? [...beneath, ...still] : []
  const isWhole = added === wears || (added.length > 1 && added.length >= before.length)
  // "Everything else" names none of them, and the dots of the example say nothing.
  const isToldOf =
    kept.length > 0 ? named.length > 0 : 'keeps_on' in told && !/^\.+$/.test(String(told.keeps_on))
  const left = isToldOf ? named : isWhole ? [] : before
  return [...added, ...left.filter((garment) => !added.some((one) => isSame(one, garment)))].join(', ')
}

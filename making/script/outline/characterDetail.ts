/*
 * Checks that invented characters are described closely enough to be drawn the same way again, and
 * returns a sentence for each gap. Real people are left out.
 */
import type { Entity } from '../records'
import { namedCharacters } from '../words/characters'
import { contentWords } from '../words/sameness'
import { wordsOf } from '../words/sentences'

/**
 * These words say that something is worn or held but not what, so a match on them would prove
 * nothing.
 */
const SAYS_NOTHING = new Set(
  'always never wears wearing carries carrying holds holding keeps keep with their his her'.split(' '),
)

/**
 * From four letters on, a shared beginning is enough: "boot" matches "boots". Shorter words must
 * be equal, so "hat" does not match "hats".
 */
const alike = (a: string, b: string) =>
  a === b || (a.length >= 4 && b.length >= 4 && (a.startsWith(b) || b.startsWith(a)))

/**
 * One matching word is enough; an item made up only of filler words never counts as described.
 */
function isDescribed(item: string, described: readonly string[]): boolean {
  const words = contentWords(item).filter((word) => !SAYS_NOTHING.has(word))
  return words.some((word) => described.some((other) => alike(word, other)))
}

function faultsOf({ id, animal, descriptor, wardrobe, gear, must }: Entity): string[] {
  const faults: string[] = []
  const worn = wordsOf(wardrobe).length
  // Animals need no wardrobe, but their `must` items are still checked below.
  if (worn < 8 && !animal)
    faults.push(
      `"${id}" has a "wardrobe" of ${worn} words. Describe every garment with its colour and material, plus shoes and accessories — at least 8 words.`,
    )
  const described = contentWords(`${descriptor} ${wardrobe} ${gear}`)
  for (const item of must)
    if (!isDescribed(item, described))
      faults.push(
        `"${id}".must lists ${item}, but nothing in its descriptor, wardrobe or gear describes it. "must" may only repeat a thing already described there.`,
      )
  return faults
}

/** Whether invented people are described so that every picture can draw the same ones. */
export const checkCharacterDetail = (entities: readonly Entity[]): string[] =>
  namedCharacters(entities)
    .filter(({ real }) => !real)
    .flatMap(faultsOf)

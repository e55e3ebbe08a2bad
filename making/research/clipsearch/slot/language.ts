/*
 * Guesses whether a slot is German or English by counting common words of each language in its
 * sentence, context, said and topic.
 */
import { oneLine } from '@/common/basics'
import type { InsertSlot } from '../types'

const GERMAN =
  'der die das und ist nicht ein eine einen mit auf für wir sie ich es wurde wurden auch sich dass wie bei aus nach oder'
const ENGLISH = 'the and is not a an with on for we they it was were also that how at from after or this of'
const wordSet = (words: string) => new Set(words.split(' '))
const [german, english] = [wordSet(GERMAN), wordSet(ENGLISH)]

export function slotLanguage({ sentence, context, said, topic }: InsertSlot): 'de' | 'en' {
  const words = [sentence, context, said, topic]
    .map(oneLine)
    .join(' ')
    .toLowerCase()
    .split(/\P{L}+/u)
  const count = (isOne: (word: string) => boolean) => words.filter(isOne).length
  // A tie, and so a slot without text, is English. "Das ist die Karte von Rom" has three German
  // words (das, ist, die) against none and is German.
  return count((word) => german.has(word) || /[äöüß]/.test(word)) > count((word) => english.has(word))
    ? 'de'
    : 'en'
}

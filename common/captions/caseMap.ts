/*
 * Learns from a transcript which words are written with a capital and gives single words that
 * spelling back. buildCaseMap counts how often each word, and each pair of neighbours, occurs with
 * capitals and in lower case, and keeps those where the capitals hold their own. Titles then add
 * names the transcript leaves open. restoreWordCase only reads the finished map, so one map can
 * serve any number of words.
 */
import { getOrMake } from '@/common/basics'
import { cleanCaptionWord, isSentenceEnd } from './words'

/** How names are written, alone and in pairs; keys in lower case. */
export interface CaseMap {
  names: Map<string, string>
  pairs: Map<string, [string, string]>
}

/** Counts written forms; the most frequent one wins, on a tie the first. */
class Forms {
  private readonly counts = new Map<string, number>()
  /**
   * Sightings that speak for a name; those in small letters are counted apart in lower and never
   * become a form.
   */
  total = 0
  lower = 0

  add(form: string) {
    this.counts.set(form, (this.counts.get(form) ?? 0) + 1)
    this.total++
  }

  get best(): string | undefined {
    let best: string | undefined
    for (const [form, count] of this.counts) if (count > (this.counts.get(best ?? '') ?? 0)) best = form
    return best
  }
}

const formsOf = (counts: Map<string, Forms>, key: string) => getOrMake(counts, key, () => new Forms())

const isUpper = (text: string) => /^\p{Lu}/u.test(text)
const isLower = (text: string) => /^\p{Ll}/u.test(text)

type SpokenWord = string | { text?: string; word?: string }

/**
 * Drops a file ending such as ".pdf", then keeps parts like "Anna" or "NATO"; mixed forms such as
 * "iPhone" are left out.
 */
const titleWords = (title: string) =>
  title
    .replace(/\.[\p{L}\d]{2,4}$/u, '')
    .split(/[^\p{L}'’]+/u)
    .filter((part) => /^(\p{Lu}\p{Ll}+|\p{Lu}{2,})$/u.test(part))

/** Learns from a whole transcript which words are names, and how they are spelled. */
export function buildCaseMap(words: readonly SpokenWord[], { titles = [] as string[] } = {}): CaseMap {
  const single = new Map<string, Forms>()
  const paired = new Map<string, Forms>()
  let hasCapitals = false
  let opensSentence = true
  let previous: { piece: string; isName: boolean } | undefined

  for (const word of words) {
    const raw = typeof word === 'string' ? word : (word.text ?? word.word ?? '')
    // Must be read before the next line changes opensSentence for the word that follows.
    const opens = opensSentence
    // A lone dash has no letter or digit and leaves the sentence state as it was.
    if (/[\p{L}\d]/u.test(raw)) opensSentence = isSentenceEnd(raw)
    if (/\p{L}\.\p{L}/u.test(raw)) continue
    cleanCaptionWord(raw)
      .split(' ')
      .filter(Boolean)
      .forEach((piece, index) => {
        const key = piece.toLowerCase()
        // A capital on the first piece of a sentence proves nothing, so that piece counts neither
        // as a name nor as lower case.
        const isName = isUpper(piece) && !(opens && index === 0)
        if (isName) {
          formsOf(single, key).add(piece)
          hasCapitals = true
        } else if (isLower(piece)) formsOf(single, key).lower++
        if (previous) {
          const pair = formsOf(paired, `${previous.piece.toLowerCase()} ${key}`)
          if (previous.isName && isName) pair.add(`${previous.piece} ${piece}`)
          else if (isLower(previous.piece) && isLower(piece)) pair.lower++
        }
        previous = { piece, isName }
      })
  }

  const names = new Map<string, string>()
  // A tie goes to the name: one "Anna" against one "anna" is enough.
  for (const [key, forms] of single)
    if (forms.total && forms.total >= forms.lower) names.set(key, forms.best!)
  for (const written of titles.flatMap(titleWords)) {
    const key = written.toLowerCase()
    const forms = single.get(key)
    if (names.has(key)) continue
    // With capitals in the transcript, a title word needs at least one capitalised sighting for
    // every three small ones: 1 against 3 passes, 1 against 4 fails. A word that was not heard
    // passes with 0 against 0.
    if (!hasCapitals || 3 * (forms?.total ?? 0) >= (forms?.lower ?? 0)) names.set(key, forms?.best ?? written)
  }
  const pairs = new Map<string, [string, string]>()
  // Pairs need two sightings, as two names side by side once may be chance.
  for (const [key, forms] of paired)
    if (forms.total >= 2 && forms.total >= forms.lower)
      pairs.set(key, forms.best!.split(' ') as [string, string])
  return { names, pairs }
}

interface WordPlace {
  caseMap?: CaseMap | null
  prev?: string
  next?: string
  sentenceStart?: boolean
}

/** Writes a word as names are written, and with a capital where a sentence begins. */
export function restoreWordCase(word: string, { caseMap, prev, next, sentenceStart }: WordPlace): string {
  const key = word.toLowerCase()
  const pair = (a?: string, b?: string) =>
    a && b ? caseMap?.pairs.get(`${a.toLowerCase()} ${b.toLowerCase()}`) : undefined
  // Parts of a hyphenated word are looked up singly after the whole word fails, so "anna-lena"
  // becomes "Anna-lena" if just "anna" is known.
  const name = (part: string) => caseMap?.names.get(part.toLowerCase())
  // Elsewhere an "i" is another word.
  const cased =
    caseMap && /^i(['’](m|ve|ll|d))?$/.test(key)
      ? `I${word.slice(1)}`
      : (pair(prev, word)?.[1] ??
        pair(word, next)?.[0] ??
        name(word) ??
        word
          .split('-')
          .map((part) => name(part) ?? part)
          .join('-'))
  // Changes the first letter, not the first character, so a leading apostrophe does not get in the
  // way.
  return sentenceStart ? cased.replace(/\p{L}/u, (letter) => letter.toUpperCase()) : cased
}

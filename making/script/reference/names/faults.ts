/*
 * Checks a written cast in two ways and returns the complaints as sentences; an empty list means
 * nothing to complain about. One check gathers names heard in the reference and wants at least one
 * of them among the characters. The other compares invented characters pair by pair, by traits
 * found in their descriptions and by the words these share.
 */
import type { Entity } from '../../records'
import { callName } from '../../words/characters'
import { wordsOf } from '../../words/sentences'
import { escaped, wholeWords } from '../../words/values'
import type { ReferenceStory } from '../types'
import { isGenericLabel, isNameLike } from './like'
import { nameMentions } from './mentions'
import { LOOK_TRAITS } from './traits'
import { HONORIFICS } from './words'

const plain = (word: string) => word.replace(/^\P{L}+|\P{L}+$/gu, '').toLowerCase()

/**
 * Letters on either side rule a match out, so "is" is not counted in "this". `words` goes into the
 * pattern as it stands and may hold alternatives.
 */
const countOf = (text: string, words: string) =>
  text.match(new RegExp(`(?<!\\p{L})(?:${words})(?!\\p{L})`, 'giu'))?.length ?? 0

/** In German every noun has a capital, not only names. */
const hasCapitalNouns = (text: string) =>
  countOf(text, 'der|das|und|nicht|ist|ein|eine|wir|ich') > countOf(text, 'the|and|not|is|a|we|you|of|to')

function spokenNames({
  people,
  transcriptLines,
}: Pick<ReferenceStory, 'people' | 'transcriptLines'>): string[] {
  const titles = HONORIFICS.map((title) => title.toLowerCase())
  // Takes the last name-like word of a full name: "Anna Berg" gives "Berg". Names without such a
  // word add nothing.
  const ofPeople = people
    .filter(({ name }) => !isGenericLabel(name))
    .flatMap(({ name }) => wordsOf(name).filter(isNameLike).at(-1) ?? [])
  const mentioned = nameMentions(transcriptLines.map((text) => ({ text })))
    .map(({ key }) => key)
    .filter((key) => !titles.includes(key))
  const lines = hasCapitalNouns(transcriptLines.join(' ')) ? [] : transcriptLines
  const inside = lines.flatMap((line) => {
    const words = wordsOf(line)
    // A capital tells something only inside a sentence, so the first word and those after closing
    // punctuation, a colon or a quote are passed over.
    return words.filter((word, index) => index > 0 && !/[.!?:"]$/.test(words[index - 1]!) && isNameLike(word))
  })
  return [...new Set([...ofPeople, ...mentioned, ...inside].map(plain).filter(Boolean))]
}

/** Whether anybody keeps the name that the reference film gives them. */
export function referenceNameFaults(
  entities: readonly Entity[],
  story: Pick<ReferenceStory, 'people' | 'transcriptLines'> | null | undefined,
): string[] {
  if (!story) return []
  const names = spokenNames(story)
  const written = entities
    .filter(({ kind }) => kind === 'character')
    .map(({ name, id }) => `${name} ${id}`.toLowerCase())
    .join(' ')
  // The name must stand as a whole word: "anna" is not found in "hannah". Names and ids are both
  // searched, in lower case.
  const isKept = (name: string) => new RegExp(`(?<![a-zà-ÿ])${escaped(name)}(?![a-zà-ÿ])`).test(written)
  // One kept name is enough to pass, and so is a reference in which no names were found.
  if (names.length === 0 || names.some(isKept)) return []
  return [
    `The characters must keep the names the reference gives them (spoken in the reference: ${names.slice(0, 8).join(', ')}). Name each returning character exactly as the reference calls them.`,
  ]
}

const TRAITS = Object.entries(LOOK_TRAITS).map(([trait, values]) => ({
  trait,
  values: Object.entries(values).map(([value, words]) => [value, wholeWords(words.split(', '))] as const),
}))

const YEARS = /(?<=\b(?:aged?|of) )\d{1,2}\b|\b\d{1,2}(?=[ -]years?\b)/g
/**
 * The number of limits reached is the index: 45 reaches 13 and 40, which gives 2, "middle-aged".
 * Below 13 it is "child", from 60 on "old".
 */
const ageOf = (years: string) =>
  ['child', 'young', 'middle-aged', 'old'][[13, 40, 60].filter((from) => Number(years) >= from).length]!

/**
 * "old" after a number of years has to go before the ages are replaced, or "45 years old" would
 * also count as the trait `old`. It ends up as "middle-aged years".
 */
const looksOf = ({ descriptor, wardrobe, gear }: Entity) =>
  `${descriptor} ${wardrobe} ${gear}`
    .toLowerCase()
    .replace(/([ -]years?)[ -]old\b/g, '$1')
    .replace(YEARS, ageOf)

/** In which ways two people differ that one sees at once. */
const differences = (a: string, b: string): string[] =>
  TRAITS.flatMap(({ trait, values }) => {
    const valuesOf = (text: string) => values.filter(([, words]) => words.test(text)).map(([value]) => value)
    const [first, second] = [valuesOf(a), valuesOf(b)]
    const isTold = first.length > 0 || second.length > 0
    // A trait differs when at least one text speaks of it and they share no value. If only one
    // person has a beard mentioned, that counts; if neither text mentions a face trait, it does
    // not.
    return isTold && !first.some((value) => second.includes(value)) ? trait : []
  })

function overlap(a: string, b: string): number {
  const [first, second] = [a, b].map((text) => new Set(text.match(/[a-z]{4,}/g) ?? []))
  // Measured against the shorter text, so a brief description contained in a long one gives 1.
  // With 10 and 20 different words and 7 in common it is 0.7.
  const smaller = Math.min(first!.size, second!.size)
  return smaller === 0 ? 0 : [...first!].filter((word) => second!.has(word)).length / smaller
}

/** Invented people whom a viewer would take for each other. */
export function lookAlikeFaults(entities: readonly Entity[]): string[] {
  const people = entities.filter(({ kind, real, heads }) => kind === 'character' && !real && !heads)
  return people.flatMap((one, index) =>
    people.slice(index + 1).flatMap((other) => {
      // Somebody then and now.
      const isNamedSo = ({ name }: Entity) => name === callName(one.name) && name === callName(other.name)
      if (one.sameAs === other.id || other.sameAs === one.id || [one, other].some(isNamedSo)) return []
      const [a, b] = [looksOf(one), looksOf(other)]
      const differ = differences(a, b)
      // Nobody takes a young woman for an old man, whatever they wear.
      if (differ.includes('age') && differ.includes('sex')) return []
      // Animals have neither hair colours nor clothes to be told apart by.
      const isTold = one.animal !== other.animal || one.animal || differ.length >= 3
      // Being told apart by traits is not enough: descriptions that share more than 0.6 of their
      // words are still reported. Two animals, or an animal and a human, skip the count of traits
      // but not this test.
      if (isTold && overlap(a, b) <= 0.6) return []
      return [`${one.name} und ${other.name} sehen sich sehr ähnlich: Man kann sie leicht verwechseln.`]
    }),
  )
}

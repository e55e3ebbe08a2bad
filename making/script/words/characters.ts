import { isTitle, meantBy } from '@/common/details'
import type { Entity } from '../records'
import { wordsOf } from './sentences'
import { cleanText, wholeWords } from './values'

type Named = Pick<Entity, 'id' | 'kind' | 'name'>

export const namedCharacters = <T extends Named>(entities: readonly T[]): T[] =>
  entities.filter(({ kind, name }) => kind === 'character' && name)

export function firstVoicedCharacter<T extends Named & Pick<Entity, 'voice'>>(
  entities: readonly T[],
): T | null {
  const named = namedCharacters(entities)
  return named.find(({ voice }) => voice) ?? named[0] ?? null
}

const ARTICLES = new Set('the a an der die das ein eine'.split(' '))

/** The word by which one knows that somebody is meant: "Ida" Berg, Frau "Müller", der alte "Fischer". */
export function callName(name: string): string {
  const words = wordsOf(name)
  const isDescribed = ARTICLES.has(words[0]?.toLowerCase() ?? '')
  return (isDescribed ? words.at(-1) : words.find((word) => !isTitle(word))) ?? words[0] ?? name
}

/** Of whom a text speaks: "Frau Kern" is one, and of "Kern" alone it may be each who is called so. */
export function spokenOf<T extends Named>(text: string, people: readonly T[]): T[][] {
  const found: T[][] = []
  let rest = text
  const find = (name: string, meant: T[]) => {
    const words = new RegExp(wholeWords([name]).source, 'giu')
    if (!words.test(rest)) return
    found.push(meant)
    rest = rest.replace(words, ' ')
  }
  // The longest name first: "Der junge Anton" is not Anton.
  for (const person of people.toSorted((a, b) => b.name.length - a.name.length))
    find(person.name, [
      person,
      ...people.filter((other) => other !== person && callName(other.name) === person.name),
    ])
  for (const call of new Set(people.map(({ name }) => callName(name))))
    find(
      call,
      people.filter(({ name }) => callName(name) === call),
    )
  return found
}

/** Whom or what a model means, by the id or the name; nobody where that could be two. */
export const meantIn = <T extends Named>(entities: readonly T[], written: unknown): T | undefined =>
  entities.find(({ id }) => id === written) ??
  meantBy({ name: cleanText(written) }, entities, { isPerson: false })

export const characterIdForName = (
  name: string | null | undefined,
  entities: readonly Named[],
): string | null => meantBy({ name: name ?? '' }, namedCharacters(entities), { isPerson: true })?.id ?? null

const PARTICLES = new Set('the of and von van de der die das la le du del da zu'.split(' '))

/** Whether a text reads like the name of somebody: "Der Graf von Ravn". */
export function looksLikeName(text: string): boolean {
  const words = wordsOf(text)
  const isCapital = (word: string) => /^\p{Lu}/u.test(word)
  return (
    words.length >= 1 &&
    words.length <= 4 &&
    words.every((word) => isCapital(word) || PARTICLES.has(word.toLowerCase())) &&
    words.some(isCapital)
  )
}

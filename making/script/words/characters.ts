import type { Entity } from '../records'
import { slugId } from './ids'
import { wordsOf } from './sentences'

type Named = Pick<Entity, 'id' | 'kind' | 'name'>

export const namedCharacters = <T extends Named>(entities: readonly T[]): T[] =>
  entities.filter(({ kind, name }) => kind === 'character' && name)

export function firstVoicedCharacter<T extends Named & Pick<Entity, 'voice'>>(
  entities: readonly T[],
): T | null {
  const named = namedCharacters(entities)
  return named.find(({ voice }) => voice) ?? named[0] ?? null
}

const plainName = (name: string) =>
  name
    .toLowerCase()
    .replace(/[*"“”„«»'’‘]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[\s.:;,!?-]+$/, '')

/** The character that a written name means; null when it is nobody's or two people's. */
export function characterIdForName(
  name: string | null | undefined,
  entities: readonly Named[],
): string | null {
  const wanted = plainName(name ?? '')
  if (!wanted) return null
  const characters = namedCharacters(entities)
  const slug = slugId(wanted, '')
  const exact =
    characters.find((entity) => plainName(entity.name) === wanted) ??
    characters.find((entity) => slug && (entity.id === slug || slugId(entity.name, '') === slug))
  if (exact) return exact.id
  const byFirstName = characters.filter((entity) => plainName(entity.name).split(' ')[0] === wanted)
  return byFirstName.length === 1 ? byFirstName[0]!.id : null
}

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

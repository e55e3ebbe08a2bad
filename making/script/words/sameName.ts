import { calledSo } from '@/common/details'
import type { Entity } from '../records'
import { wordsOf } from './sentences'

/** Somebody, something or a place; the id is a short word that a model gave, and others may have it too. */
export interface Named {
  id: string
  name: string
}

const ARTICLES = new Set('the a an der die das ein eine'.split(' '))
const partsOf = (name: string) => wordsOf(name.toLowerCase())

/** "Anna" can mean "Anna Berger", and "die Frau" anybody; "Anna Berger" is not "Anna", and "Hotel am Meer" no "Hotel". */
export function canMean(name: string, known: string): boolean {
  const [parts, knownParts] = [partsOf(name), partsOf(known)]
  return ARTICLES.has(parts[0] ?? '') || parts.every((part) => knownParts.includes(part))
}

const keyOf = (text: string) => text.trim().toLowerCase()

/** The entry that means one of a film's entities: the one of its name, else of its id, unless that is somebody else's. */
export function entryFor<T extends Named>(
  entity: Pick<Entity, 'id' | 'name' | 'kind'>,
  entries: readonly T[],
  /** All of the film: where "Anna Berger" plays too, "Anna" is another one. */
  film: readonly Named[],
): T | undefined {
  const [id, name] = [keyOf(entity.id), keyOf(entity.name)]
  const others = new Set(film.map((other) => keyOf(other.name)).filter((other) => other !== name))
  const free = entries.filter((entry) => !others.has(keyOf(entry.name)))
  return (
    calledSo(entity.name, free, { isPerson: entity.kind === 'character' }) ??
    free.find(
      (entry) => (keyOf(entry.id) === id || keyOf(entry.name) === id) && canMean(entity.name, entry.name),
    )
  )
}

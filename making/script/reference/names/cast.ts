import type { Entity } from '../../records'
import type { ReferencePerson } from '../types'
import { isGenericLabel, nameKey, withoutTitles } from './like'

type Person = Pick<ReferencePerson, 'name' | 'label' | 'seen' | 'view'>

/** The person of a reference film that a name or a label means. */
export function findReferencePerson<T extends Pick<Person, 'name' | 'label'>>(
  people: readonly T[],
  query?: string | null,
): T | null {
  const wanted = nameKey(query)
  if (!wanted) return null
  const figure = /^\d+$/.test(wanted) ? `figure${wanted}` : null
  const exact = people.find(
    ({ name, label }) => [nameKey(name), nameKey(label)].includes(wanted) || nameKey(name) === figure,
  )
  if (exact) return exact
  const bare = nameKey(withoutTitles(query!))
  if (!bare || /^(?:figure\d+|person[a-z]{1,2})$/.test(bare)) return null
  return people.find(({ name }) => !isGenericLabel(name) && nameKey(withoutTitles(name)) === bare) ?? null
}

/**
 * The characters of a further episode with those who play them already, and the people left for new ones: whoever
 * pauses keeps their face.
 */
export function playedBefore<T extends Person>(
  entities: readonly Entity[],
  people: readonly T[],
  cast: readonly Pick<Entity, 'id' | 'figure'>[],
): { entities: Entity[]; people: T[] } {
  const isBack = ({ id }: Pick<Entity, 'id'>) => entities.some((entity) => entity.id === id)
  const pausing = cast.filter((one) => !isBack(one)).map(({ figure }) => findReferencePerson(people, figure))
  return {
    entities: entities.map((entity) => {
      const figure = cast.find(({ id }) => id === entity.id)?.figure
      return figure ? { ...entity, figure } : entity
    }),
    people: people.filter((person) => !pausing.includes(person)),
  }
}

/**
 * Gives each character the person who plays them: by name, by an earlier choice, by the model's, or who is left. Whom
 * nobody fits is drawn after words.
 */
export function applyWhoPlaysWhom(
  entities: readonly Entity[],
  people: readonly Person[],
  links: Readonly<Record<string, unknown>> = {},
): Entity[] {
  const played = new Map<string, Person>()
  const free = () => people.filter((person) => ![...played.values()].includes(person))
  const characters = entities.filter(({ kind }) => kind === 'character')
  const byText = (textOf: (entity: Entity) => unknown) => {
    for (const entity of characters) {
      if (played.has(entity.id)) continue
      const text = textOf(entity)
      const person = typeof text === 'string' ? findReferencePerson(people, text) : null
      if (person && free().includes(person)) played.set(entity.id, person)
    }
  }
  byText(({ name }) => name)
  byText(({ figure }) => figure)
  byText(({ id, animal }) => !animal && links[id])
  const left = free().sort((a, b) => Number(Boolean(b.view)) - Number(Boolean(a.view)) || b.seen - a.seen)
  const isNobody = ({ id, animal, heads }: Entity) =>
    animal || heads || (typeof links[id] === 'string' && !findReferencePerson(people, links[id]))
  for (const entity of characters) {
    const person = played.has(entity.id) || isNobody(entity) ? undefined : left.shift()
    if (person) played.set(entity.id, person)
  }
  return entities.map((entity) => {
    const person = played.get(entity.id)
    return person ? { ...entity, figure: person.name } : entity
  })
}

import { isRecord } from '@/common/basics'
import { meantBy } from '@/common/details'
import { castNames } from '../outline'
import type { Entity } from '../records'
import { characterIdForName } from '../words/characters'
import { describedOutfit, isSameOutfit } from '../words/clothes'
import { freeId } from '../words/ids'
import { cleanText } from '../words/values'
import type { SeriesBible } from './bible'

const orOwn = <T extends string | readonly unknown[]>(known: T | undefined, own: T): T =>
  known && known.length > 0 ? known : own

function lasting(entity: Entity, known: Entity): Partial<Entity> {
  if (entity.kind === 'character')
    return {
      wardrobe: orOwn(known.wardrobe, entity.wardrobe),
      gear: orOwn(known.gear, entity.gear),
      voice: orOwn(known.voice, entity.voice),
    }
  if (entity.kind === 'object') {
    const position = known.position ?? entity.position
    return position ? { position } : {}
  }
  const anchorPositions = orOwn(known.anchorPositions, entity.anchorPositions ?? [])
  return {
    anchors: orOwn(known.anchors, entity.anchors),
    lighting: orOwn(known.lighting, entity.lighting),
    ...(anchorPositions.length > 0 && { anchorPositions }),
  }
}

const isDressedAs = (entity: Entity, known: Entity) =>
  entity.kind === 'character' && isSameOutfit(describedOutfit(entity), describedOutfit(known))

/** An outline's entities, where they return, as the series has shown them. */
export function inheritSeriesEntities(entities: readonly Entity[], bible?: SeriesBible | null) {
  const pool = bible ? [...bible.cast, ...bible.places, ...(bible.objects ?? [])] : []
  // Of those who have another id now, by the one that the outline gave them.
  const ids = new Map<string, string>()
  const taken = new Set([...pool, ...entities].map(({ id }) => id))
  const settled = entities.map((entity) => {
    const ofKind = pool.filter(({ kind }) => kind === entity.kind)
    const isCopied = ({ id, descriptor }: Entity) => id === entity.id && descriptor === entity.descriptor
    const known =
      meantBy(entity, ofKind, { isPerson: entity.kind === 'character', beside: entities }) ??
      // In another language, "Oma Vera" may be "Grandma Vera".
      ofKind.find(isCopied)
    if (!known) {
      if (!pool.some(({ id }) => id === entity.id)) return entity
      // Somebody else of the series is called so.
      const id = freeId(entity.id, taken)
      taken.add(id)
      ids.set(entity.id, id)
      return { ...entity, id }
    }
    if (known.id !== entity.id) ids.set(entity.id, known.id)
    const [now, otherwise] = entity.change ? [entity, known] : [known, entity]
    return {
      ...entity,
      id: known.id,
      name: known.name,
      descriptor: orOwn(now.descriptor, otherwise.descriptor),
      must: orOwn(now.must, otherwise.must),
      ...lasting(otherwise, now),
      atFirst: entity.atFirst || known.atFirst,
      // Other hair is no other coat.
      ...(known.leftAs && (!entity.change || isDressedAs(entity, known)) && { leftAs: known.leftAs }),
    }
  })
  const renamed = settled.map((entity) => {
    const sameAs = ids.get(entity.sameAs ?? '')
    return sameAs ? { ...entity, sameAs } : entity
  })
  return { entities: renamed, ids }
}

const hookOf = (spine: unknown) => cleanText(isRecord(spine) ? spine.hook : '', 400).toLowerCase()

/** Whether an episode keeps to its people and ends on something new. */
export function seriesCastFaults(
  spine: unknown,
  entities: readonly Entity[],
  bible?: SeriesBible | null,
): string[] {
  if (!bible || bible.episodes.length === 0) return []
  const speaking = castNames(spine).map((name) => characterIdForName(name, entities))
  const faults: string[] = []
  if (bible.cast.length > 0 && !bible.cast.some(({ id }) => speaking.includes(id))) {
    const names = bible.cast.map(({ name }) => `"${name}"`).join(', ')
    faults.push(
      `No one from the cast so far speaks in this episode. At least one of ${names} must be in "cast" — a series follows its people.`,
    )
  }
  const hook = hookOf(spine)
  if (hook && hook === hookOf(bible.episodes.at(-1)!.spine))
    faults.push(
      "spine.hook is the previous episode's hook again. This episode ends on something NEW left open.",
    )
  return faults
}

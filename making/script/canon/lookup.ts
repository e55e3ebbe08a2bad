import type { ProjectDetails } from '@/common/details'
import type { Entity } from '../records'
import { canMean, type Named } from '../words/sameName'

/** Pictures of earlier films show somebody, but no longer this look. */
const changeOf = ({ newLook }: { newLook: boolean }) => (newLook ? { change: 'looks as described here' } : {})

const keyOf = (text: string) => text.trim().toLowerCase()

/** The entry that means an entity: the one of its name, else of its id, unless that is somebody else's. */
export function entryFor<T extends Named>(entity: Named, entries: readonly T[]): T | undefined {
  const [id, name] = [keyOf(entity.id), keyOf(entity.name)]
  return (
    entries.find((entry) => keyOf(entry.name) === name) ??
    entries.find(
      (entry) => (keyOf(entry.id) === id || keyOf(entry.name) === id) && canMean(entity.name, entry.name),
    )
  )
}

/** An outline's entities as the project knows them. */
export function canonicalEntities(
  entities: readonly Entity[],
  details: ProjectDetails | null | undefined,
): Entity[] {
  if (!details) return [...entities]
  const byKind = { character: details.characters, environment: details.places, object: details.objects }
  return entities.map((entity) => {
    if (entity.change) {
      const known = entryFor<Named & { wardrobe?: string }>(entity, byKind[entity.kind])
      return {
        ...entity,
        name: known?.name ?? entity.name,
        // Who has other hair by the request wears what they wore.
        wardrobe: entity.wardrobe || (known?.wardrobe ?? ''),
      }
    }
    if (entity.kind === 'character') {
      const known = entryFor(entity, details.characters)
      if (!known) return entity
      const { appearance, age } = known
      // Each film writes down how it has described them.
      const own = appearance.split(', ').filter((part) => !age || !part.startsWith('age '))
      const looks = [...own, age && `age ${age}`].filter(Boolean).join(', ')
      return {
        ...entity,
        name: known.name,
        descriptor: looks.slice(0, 600) || entity.descriptor,
        wardrobe: known.wardrobe || entity.wardrobe,
        ...changeOf(known),
      }
    }
    if (entity.kind === 'environment') {
      const known = entryFor(entity, details.places)
      if (!known) return entity
      return {
        ...entity,
        name: known.name,
        descriptor: (known.description || entity.descriptor).slice(0, 600),
        anchors: known.anchors.length > 0 ? known.anchors : entity.anchors,
        lighting: known.light || entity.lighting,
        ambience: known.ambience || entity.ambience,
        ...changeOf(known),
      }
    }
    const known = entryFor(entity, details.objects)
    if (!known) return entity
    return {
      ...entity,
      name: known.name,
      descriptor: (known.description || entity.descriptor).slice(0, 600),
      ...changeOf(known),
    }
  })
}

import { deadCharacters, lostPlacesAndObjects, type ProjectDetails } from '@/common/details'
import type { Entity } from '../records'
import { entryFor } from '../words/sameName'

const REMEMBERED = /erinnerung|memory|flashback|grab|grave|portrait|bild|ghost|geist/i
const IN_RUINS = /zerstört|destroyed|ruin|trümmer|broken|kaputt|verloren|lost|missing|burnt|verbrannt/i

/** Who is dead and what is gone, and still turns up in a plan as if nothing had happened. */
export function deadOrLostFaults(
  entities: readonly Entity[],
  details: ProjectDetails | null | undefined,
): string[] {
  if (!details) return []
  const [dead, lost] = [deadCharacters(details), lostPlacesAndObjects(details)]
  return entities.flatMap((entity) => {
    if (entity.kind === 'character') {
      const known = entryFor(entity, dead, entities)
      if (!known || REMEMBERED.test(`${entity.descriptor} ${entity.name}`)) return []
      const since = known.status.since ? `, since episode ${known.status.since}` : ''
      return [
        `${known.name} is DEAD (Project Details${since}). Remove them from the entities, or make clear in their descriptor that they appear only as a memory, a picture or at their grave.`,
      ]
    }
    const known = entryFor(entity, lost, entities)
    if (!known || IN_RUINS.test(entity.descriptor)) return []
    const state = known.status.state === 'verloren' ? 'LOST' : 'DESTROYED'
    return [
      `${known.name} is ${state} (Project Details). Leave it out, or describe it in its current state (ruins, broken, missing).`,
    ]
  })
}

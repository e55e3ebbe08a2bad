import { messageOf, oneLine } from '@/common/basics'
import { type EntityLookup, lookupMatchesEntity } from '@/making/lookup'
import { isCancel } from '@/making/model'
import type { Entity } from '../records'

/** Looks up the entities of a script; gives what it found by their ids. */
export type Research = (
  entities: readonly Entity[],
) => Promise<Readonly<Record<string, EntityLookup>> | null | undefined>

const WHAT_IT_IS = 240
const DESCRIBED = 700

function withLookup(entity: Entity, found: EntityLookup | undefined): Entity {
  if (!found?.summary) return entity
  const { title, source, query } = found
  const research = { title, source, query }
  // Of people only the source is kept: the script has given them their looks.
  if (entity.kind === 'character') return { ...entity, research }
  if (!lookupMatchesEntity(entity, found)) return entity
  const summary = oneLine(found.summary)
  if (entity.descriptor.includes(summary.slice(0, 30))) return { ...entity, research }
  const descriptor = `${entity.descriptor} (What it is: ${summary.slice(0, WHAT_IT_IS)})`.slice(0, DESCRIBED)
  return { ...entity, research, descriptor }
}

/** Says of each thing what it really is, so that it is drawn right; goes on without when nothing is found. */
export async function researchedEntities(
  entities: readonly Entity[],
  research: Research | null | undefined,
  warnings: string[],
): Promise<Entity[]> {
  if (!research) return [...entities]
  try {
    const found = (await research(entities)) ?? {}
    return entities.map((entity) => withLookup(entity, found[entity.id]))
  } catch (error) {
    if (isCancel(error)) throw error
    warnings.push(`Recherche nicht möglich: ${messageOf(error)}`)
    return [...entities]
  }
}

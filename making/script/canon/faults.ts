import type { ProjectDetails } from '@/common/details'
import type { Entity } from '../records'
import { wholeWords } from '../words/values'
import { knownOf } from './lookup'

/** As whole words: a photographer and a "Bildhauer" are alive. */
const REMEMBERED = wholeWords(
  'erinnerung erinnerungen rückblende rückblick memory memories flashback flashbacks grab grabstein grave ' +
    'gravestone tombstone portrait porträt portraits picture pictures photo photos photograph photographs foto ' +
    'fotos fotografie bild bilder gemälde painting statue ghost geist',
)
const IN_RUINS = wholeWords(
  'zerstört zerstörte zerstörter zerstörtes destroyed ruin ruins ruined ruine ruinen trümmer broken kaputt ' +
    'kaputte kaputter kaputtes verloren verlorene lost missing burned burnt burning charred collapsed collapsing ' +
    'wreck wreckage wrecked verbrannt verbrannte',
)

/** Who is dead and what is gone, and still turns up in a plan as if nothing had happened. */
export const deadOrLostFaults = (
  entities: readonly Entity[],
  details: ProjectDetails | null | undefined,
): string[] =>
  entities.flatMap((entity) => {
    const known = knownOf(details, entity, entities)
    if (!known) return []
    const { name, status } = known
    if (status.state === 'tot' && !REMEMBERED.test(`${entity.descriptor} ${entity.name}`)) {
      const since = status.since ? `, since episode ${status.since}` : ''
      return [
        `${name} is DEAD (Project Details${since}). Remove them from the entities, or make clear in their descriptor that they appear only as a memory, a picture or at their grave.`,
      ]
    }
    const gone = { verloren: 'LOST', zerstört: 'DESTROYED' }[status.state as string]
    return gone && !IN_RUINS.test(entity.descriptor)
      ? [
          `${name} is ${gone} (Project Details). Leave it out, or describe it in its current state (ruins, broken, missing).`,
        ]
      : []
  })

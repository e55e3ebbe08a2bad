import { continued, GONE, meantBy, type ProjectDetails } from '@/common/details'
import type { Entity } from '../records'
import { LONGEST_LOOKS } from '../storyboard'
import { splitSentences } from '../words/sentences'

/** Pictures of earlier films show somebody, but no longer this look. */
export const AS_WRITTEN = 'looks as described here'

const MEMBERS = { character: 'characters', environment: 'places', object: 'objects' } as const

type Known = ProjectDetails['characters' | 'places' | 'objects'][number]

/** What the project says of somebody, something or a place of a film. */
export const knownOf = (
  details: ProjectDetails | null | undefined,
  entity: Pick<Entity, 'id' | 'name' | 'kind'>,
  film: readonly Entity[],
): Known | undefined =>
  meantBy<Known>(entity, details?.[MEMBERS[entity.kind]] ?? [], {
    isPerson: entity.kind === 'character',
    beside: film,
  })

const HURT = new Set(['verletzt', 'beschädigt'])

/** Whether pictures of them show a portrait, ruins, or what heals: later films are not drawn after those. */
export const isSeenOtherwise = ({ status }: Partial<Known> = {}): boolean =>
  Boolean(status && (GONE.includes(status.state) || HURT.has(status.state)))

/** By their names of now; who is dead and what is gone is seen as the plan has it: on a photograph, in ruins. */
export const withGone = (entities: readonly Entity[], details?: ProjectDetails | null): Entity[] =>
  entities.map((entity) => {
    const known = knownOf(details, entity, entities)
    if (!known) return entity
    const { name, status } = known
    return { ...(GONE.includes(status.state) && { change: AS_WRITTEN }), ...entity, name }
  })

/** Of a long text, its beginning, and what films have added at its end. */
export function shortened(text: string, longest = LONGEST_LOOKS): string {
  if (text.length <= longest) return text
  const sentences = splitSentences(text)
  while (sentences.length > 1 && sentences.join(' ').length > longest)
    sentences.splice(Math.floor(sentences.length / 2), 1)
  return sentences.join(' ').slice(0, longest)
}

/** Looks as they stand within a sentence. */
const within = (looks: string) => shortened(looks).replace(/\.$/, '')

const GROWN_UP = /^(?:adult|erwachsene?r?)$/i

/** That somebody is grown up shows. Films of earlier versions wrote the age into the looks as well. */
function withAge(looks: string, age: string): string {
  const parts = looks.split(', ')
  return age && !GROWN_UP.test(age)
    ? [...parts.filter((part) => part && !part.startsWith('age ')), `age ${age}`].join(', ')
    : looks
}

/** An outline's entities as the project knows them. */
export const canonicalEntities = (
  entities: readonly Entity[],
  details: ProjectDetails | null | undefined,
): Entity[] =>
  entities.map((entity) => {
    const known = knownOf(details, entity, entities)
    if (!known) return entity
    const { name, status } = known
    // Who has other hair by the request wears what they wore.
    if (entity.change)
      return { ...entity, name, wardrobe: entity.wardrobe || ('wardrobe' in known ? known.wardrobe : '') }
    const seen: Record<string, string | string[]> =
      'appearance' in known
        ? {
            descriptor: withAge(within(known.appearance) || entity.descriptor, known.age),
            wardrobe: within(known.wardrobe),
          }
        : {
            descriptor: within(known.description),
            ...('anchors' in known && {
              // A plan names them in its own words, with where they stand: both would be drawn.
              anchors: entity.anchorPositions && !known.newLook ? entity.anchors : known.anchors,
              lighting: known.light,
              ambience: known.ambience,
            }),
          }
    if (HURT.has(status.state))
      seen.descriptor = continued(String(seen.descriptor) || entity.descriptor, status.note)
    if (GONE.includes(status.state))
      seen.descriptor = `${seen.descriptor || entity.descriptor} (${status.state})`
    const told = Object.entries(seen).filter(([, value]) => value.length > 0)
    return {
      ...entity,
      ...Object.fromEntries(told),
      name,
      // Nobody wears their bandage on earlier pictures.
      ...(status.state === 'verletzt' && status.note && { change: AS_WRITTEN }),
      // What earlier films saw of them may be gone.
      ...(known.newLook && {
        change: AS_WRITTEN,
        anchorPositions: undefined,
        must: [],
        gear: '',
        leftAs: undefined,
        atFirst: undefined,
      }),
    }
  })

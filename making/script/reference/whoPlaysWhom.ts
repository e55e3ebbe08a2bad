import { recordIn } from '@/common/basics'
import { type Asking, secondOpinion } from '../opinion'
import type { Entity } from '../records'
import { findReferencePerson } from './names'
import type { ReferencePerson } from './types'

const SYSTEM =
  'You match the characters of a new video to the people of the reference video they are based on. Answer with JSON only: {"links": {"<character id>": "<reference person name exactly as listed, or nobody>"}}. Give every character the reference person whose role, look and place in the story fits best; each reference person goes to one character. Whom none of them could play (an animal, a child among adults) gets "nobody".'

interface CastQuestion extends Partial<Asking> {
  entities: readonly Entity[]
  people: readonly Pick<ReferencePerson, 'name' | 'label' | 'looks'>[]
}

/** Which person of the film plays which character; nothing when nobody is left to pair or no answer comes. */
export async function askWhoPlaysWhom(question: CastQuestion): Promise<Record<string, unknown>> {
  const { transport, entities, people, onRequestId } = question
  const open = entities.filter(
    ({ kind, figure, name }) =>
      kind === 'character' && !findReferencePerson(people, figure) && !findReferencePerson(people, name),
  )
  if (!transport || open.length === 0) return {}
  const characters = open.map(({ id, name, descriptor, wardrobe }) =>
    `- id "${id}": ${name}. ${descriptor}${wardrobe && ` Wearing: ${wardrobe}`}`.trimEnd(),
  )
  const asked = {
    system: SYSTEM,
    user: [
      'REFERENCE PEOPLE:',
      ...people.map(({ name, looks }) => `- ${name}: ${looks}`.trimEnd()),
      '',
      'CHARACTERS:',
      ...characters,
    ].join('\n'),
    temperature: 0.1,
    maxTokens: 400,
  }
  const { links } = await secondOpinion({ transport, onRequestId }, asked)
  return recordIn(links)
}

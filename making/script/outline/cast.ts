/*
 * Compares the cast a series spine names with the characters among the entities, and repairs a
 * lack of voices. `checkCast` only reports, in sentences that say what to change;
 * `ensureTwoSpeakers` returns a changed list together with a German warning.
 */
import { isRecord, listIn, recordIn } from '@/common/basics'
import { quoted } from '../kinds'
import type { Entity } from '../records'
import { characterIdForName, namedCharacters } from '../words/characters'
import { cleanText } from '../words/values'

export function castNames(spine: unknown): string[] {
  // The spine is unchecked data: a cast entry may be a record with a `name` or the bare name
  // itself, and names that are empty after cleaning drop out.
  const cast = listIn(recordIn(spine).cast)
  return cast.map((entry) => cleanText(isRecord(entry) ? entry.name : entry)).filter(Boolean)
}

/** Whether there are people to talk to each other, and the spine means the same ones. */
export function checkCast(
  spine: unknown,
  entities: readonly Entity[],
  { maxSpeakers = Number.POSITIVE_INFINITY }: { maxSpeakers?: number } = {},
): string[] {
  const voiced = namedCharacters(entities).filter(({ voice }) => voice)
  const faults: string[] = []
  if (voiced.length < 2)
    faults.push(
      'A series needs at least two characters who speak. Add them to "entities" with kind "character", each described in full and each with a "voice".',
    )
  if (voiced.length > maxSpeakers)
    faults.push(
      `${voiced.length} characters have a "voice", but a video of this length can follow at most ${maxSpeakers} who speak. Keep a "voice" on the ${maxSpeakers} the story follows; leave it off the others — they are still in the entities and in the pictures, present and silent.`,
    )
  // This looks one way only: a cast name without a character is reported, a voiced character
  // absent from the cast is not.
  const strangers = castNames(spine).filter((name) => !characterIdForName(name, entities))
  if (strangers.length > 0)
    faults.push(
      `spine.cast names ${quoted(strangers)}, but no character entity has that name. The cast and "entities" must agree, name for name.`,
    )
  return faults
}

/** Gives voices until two people can talk, those first whom the spine means to speak. */
export function ensureTwoSpeakers(
  spine: unknown,
  entities: readonly Entity[],
): { entities: Entity[]; warnings: string[] } {
  const named = namedCharacters(entities)
  const missing = 2 - named.filter(({ voice }) => voice).length
  const meant = castNames(spine).map((name) => characterIdForName(name, entities))
  // The spine's cast comes first, so its members get a voice before others. With A voiced, B and C
  // silent and C in the cast, the candidates are C, A, B, C; one voice is missing, and C gets it.
  const candidates = [...meant.map((id) => named.find((entity) => entity.id === id)), ...named]
  const silent = candidates.filter((entity) => entity !== undefined && !entity.voice)
  // The set removes those listed twice. Without the lower bound of 0, three voiced characters
  // would give slice(0, -1) and hand out voices nobody needs.
  const chosen = [...new Set(silent)].slice(0, Math.max(0, missing))
  if (chosen.length === 0) return { entities: [...entities], warnings: [] }
  const [had, get] = chosen.length === 1 ? ['hatte', 'bekommt'] : ['hatten', 'bekommen']
  const names = chosen.map((entity) => entity!.name).join(' und ')
  // Entities are matched by identity and copied when changed, so the caller's objects stay as they
  // were.
  return {
    entities: entities.map((entity) => (chosen.includes(entity) ? { ...entity, voice: 'neutral' } : entity)),
    warnings: [
      `Der Aufbau des Skripts ist schwach: ${names} ${had} keine Stimme und ${get} eine — eine Serie braucht zwei, die sprechen.`,
    ],
  }
}

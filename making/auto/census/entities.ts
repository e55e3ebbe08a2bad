/*
 * Brings the cast of a reference film, and later what the user misses, into a storyboard.
 * addCensusEntities matches the counted people and things with the script's entities and adds the
 * rest, marked fromCensus; showAdded needs that mark and the added names to place them in shots.
 * addMissingEntities does both in one question for the user's notes. The list of entities is
 * copied or filtered, so the one in the given storyboard is not changed. Ids from a model count
 * only where a shot has them.
 */
import { isRecord, recordsIn, textIn } from '@/common/basics'
import { meantBy } from '@/common/details'
import { unlessStopped } from '@/making/model'
import {
  allShots,
  type Entity,
  type EntityKind,
  mapShots,
  namedCharacters,
  parseEntities,
  type ReferenceCensus,
  type ReferenceItem,
  type ReferenceStory,
  type Storyboard,
} from '@/making/script'
import type { AskJson } from '../transport'
import { isPlaceholderName } from './candidates'

const LOOKS = 200
const MISSING_LOOKS = 160
const KINDS: readonly EntityKind[] = ['character', 'object', 'environment']

/**
 * Makes an id out of a name: "Golden throne!" becomes "golden_throne", and "golden_throne_2" if
 * that is taken. Letters of any script stay, and a name with neither letters nor digits becomes
 * "entity".
 */
export function entityIdFromName(name: string, taken: readonly Pick<Entity, 'id'>[] = []): string {
  const base =
    name
      .trim()
      .toLowerCase()
      .normalize('NFKD')
      .replace(/[^\p{L}\p{N}]+/gu, '_')
      .replace(/^_+|_+$/g, '') || 'entity'
  const isTaken = (id: string) => taken.some((entity) => entity.id === id)
  let id = base
  for (let number = 2; isTaken(id); number++) id = `${base}_${number}`
  return id
}

type Written = Pick<Entity, 'kind' | 'name' | 'descriptor'> & Partial<Entity>

/** An entity with everything that the script's own ones have. */
function newEntity(written: Written, entities: readonly Entity[]): Entity {
  // The parser fills in what is not written, under a passing id. What was written is then laid
  // over its result again, and the real id comes last. `entities` has to hold those added a moment
  // ago too, or two of one name would share an id.
  const [entity] = parseEntities([{ ...written, id: 'new' }], [])
  return { ...entity!, ...written, id: entityIdFromName(written.name, entities) }
}

/**
 * A thing without the field counts as having a sheet; only an explicit false rules it out.
 */
const hasSheet = ({ sheet }: ReferenceItem) => sheet !== false

export function referenceCastText({ people, items }: ReferenceCensus): string {
  const props = items.filter(hasSheet)
  if (people.length === 0 && props.length === 0) return ''
  const peopleLines = people.map(({ name, role, label, looks }) => {
    // An empty role or look leaves no brackets and no colon behind, as the empty text itself is
    // inserted.
    const seen = looks.slice(0, LOOKS)
    return `- ${name}${role && ` (${role})`} — figure "${label}"${seen && `: ${seen}`}`
  })
  const propLines = props.map(
    ({ name, what, usedBy }) => `- ${name}${what && ` (${what})`}${usedBy && `; ${usedBy}`}`,
  )
  return [
    'THE REFERENCE\'S CAST — every one of them is a character of this story, with exactly this name and "figure":',
    ...peopleLines,
    ...(props.length > 0
      ? ["THE REFERENCE'S PROPS AND SET PIECES — each is an object entity, used as the reference uses it:"]
      : []),
    ...propLines,
  ].join('\n')
}

/**
 * Words under three characters are left out, so that "of" does not make two things alike.
 */
const longWords = (text: string) => new Set(text.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? [])

/** Puts the people and things of a reference film into the script, each as who or what it is there. */
export function addCensusEntities(storyboard: Storyboard, census?: ReferenceCensus | null) {
  const entities = [...storyboard.entities]
  const added: string[] = []
  // The old name and the new one.
  const renamed: string[] = []
  // The new entity is in the list at once, so the people and things that follow are compared with
  // it as well.
  const add = (written: Written) => {
    entities.push(newEntity({ ...written, fromCensus: true }, entities))
    added.push(written.name)
  }
  const people = census?.people ?? []
  for (const { label, also, name, looks } of people) {
    const labels = [label, ...also]
    // Taken anew for each person: entries are replaced below, and indexOf finds only the very
    // object that is in the list now.
    const characters = namedCharacters(entities)
    // The figure decides before the name does, also by a label that was merged into this person.
    const known =
      characters.find(({ figure }) => labels.includes(figure)) ??
      // Where his wife plays too, "Kern" is not "Frau Kern".
      meantBy({ name }, characters, { isPerson: true, beside: people })
    if (!known) {
      add({ kind: 'character', name, figure: label, descriptor: looks || name })
      continue
    }
    // Only a placeholder gives way, and only to a real name: "Figure 2" becomes "Queen", but a
    // name that the script has chosen stays.
    const isRenamed = isPlaceholderName(known.name) && !isPlaceholderName(name)
    if (isRenamed) renamed.push(`${known.name} → ${name}`)
    // A figure that is one of this person's labels is kept, even if it is a merged one; another or
    // none is replaced by the main label.
    entities[entities.indexOf(known)] = {
      ...known,
      ...(isRenamed && { name }),
      ...(!labels.includes(known.figure) && { figure: label }),
    }
  }
  for (const { name, what, look } of (census?.items ?? []).filter(hasSheet)) {
    const words = longWords(name)
    // One common word is enough: "Throne" is not added beside "Golden throne". Characters and
    // places are not compared, so a person called "Sword" would not keep the thing out.
    const isThere = entities.some(
      (entity) => entity.kind === 'object' && [...longWords(entity.name)].some((word) => words.has(word)),
    )
    if (!isThere) add({ kind: 'object', name, descriptor: [what, look].filter(Boolean).join(': ') || name })
  }
  return { storyboard: { ...storyboard, entities }, added, renamed }
}

const picturesOf = (storyboard: Storyboard): string[] =>
  allShots(storyboard).map(({ id, subjectAction, action }) => `${id}: ${subjectAction || action}`)

/** Puts somebody or something into pictures. */
function seenIn(storyboard: Storyboard, shotsOf: ReadonlyMap<string, readonly unknown[]>): Storyboard {
  const newIn = (shotId: string) =>
    [...shotsOf].flatMap(([id, shots]) => (shots.includes(shotId) ? [id] : []))
  // The set keeps the order of those already there and lists nobody twice.
  return mapShots(storyboard, (shot) => ({
    ...shot,
    entityIds: [...new Set([...shot.entityIds, ...newIn(shot.id)])],
  }))
}

const WHERE_SYSTEM =
  'You say in which pictures of a film somebody or something is to be seen. Answer as strict JSON only.'

/** Puts those whom the script left out into the pictures where they belong; who belongs in none gets no sheet. */
export async function showAdded(
  storyboard: Storyboard,
  names: readonly string[],
  askJson: AskJson,
): Promise<Storyboard> {
  const added = storyboard.entities.filter(({ name, fromCensus }) => fromCensus && names.includes(name))
  if (added.length === 0) return storyboard
  const user = [
    'THE PICTURES OF THE FILM:',
    ...picturesOf(storyboard),
    'WHO AND WHAT:',
    ...added.map(({ id, name, descriptor }) => `${id}: ${name}, ${descriptor.slice(0, MISSING_LOOKS)}`),
    'Answer as JSON: {"seen": {"id of somebody or something": ["the ids of the pictures whose action speaks of it, or can\'t do without it"]}}',
  ]
  // A failure is not caught here and reaches the caller, unlike in addMissingEntities.
  const answer = await askJson({ system: WHERE_SYSTEM, user: user.join('\n') })
  const seen = answer && 'seen' in answer && isRecord(answer.seen) ? answer.seen : null
  // Without a usable answer nobody is removed; the entities stay, though in no new pictures.
  if (!seen) return storyboard
  const known = new Set<unknown>(allShots(storyboard).map(({ id }) => id))
  const shotsOf = new Map(
    added.map(({ id }) => {
      const shots = seen[id]
      // Invented ids are dropped, and somebody whom the answer passes over gets an empty list,
      // which counts as being in no picture.
      return [id, Array.isArray(shots) ? shots.filter((shot) => known.has(shot)) : []] as const
    }),
  )
  // Only an empty list removes an entity. Those who were not asked about have no list, and
  // undefined differs from 0, so they stay.
  const entities = storyboard.entities.filter(({ id }) => shotsOf.get(id)?.length !== 0)
  return seenIn({ ...storyboard, entities }, shotsOf)
}

interface MissingRequest {
  storyboard: Storyboard
  /** What the user misses. */
  notes: readonly string[]
  story?: Pick<ReferenceStory, 'people'> | null
  census?: ReferenceCensus | null
  askJson?: AskJson | null
}

const MISSING_SYSTEM =
  "You add missing characters, objects or places to a film's cast list. Answer as strict JSON only."

/** Puts into the script whom and what the user misses in it; `unseen` are in no picture yet. */
export async function addMissingEntities(
  request: MissingRequest,
): Promise<{ storyboard: Storyboard; added: string[]; unseen: string[] }> {
  const { storyboard, story, census, askJson } = request
  const notes = request.notes.map((note) => note.trim()).filter(Boolean)
  // Blank notes are gone by now, so a note of spaces alone costs no question.
  if (notes.length === 0 || !askJson) return { storyboard, added: [], unseen: [] }
  const people = story?.people ?? []
  const user = [
    'THE CAST AND THINGS SO FAR:',
    ...storyboard.entities.map(({ kind, name }) => `${kind}: ${name}`),
    "THE REFERENCE'S PEOPLE (label: name, looks):",
    ...people.map(({ label, name, looks }) => `${label}: ${name}, ${looks.slice(0, MISSING_LOOKS)}`),
    "THE REFERENCE'S THINGS:",
    ...(census?.items ?? []).map(({ name, what }) => `${name}: ${what}`),
    'THE PICTURES OF THE FILM:',
    ...picturesOf(storyboard),
    `THE USER SAYS THIS IS MISSING: ${notes.join(' / ')}`,
    'Answer as JSON: {"add": [{"kind": "character, object or environment", "name", "animal": "true for an animal", "descriptor": "how it looks", "figure": "the label of the reference\'s person, for a character, if one fits", "shots": ["the ids of all pictures in which it is to be seen"]}]}',
  ]
  const answer = await askJson({ system: MISSING_SYSTEM, user: user.join('\n') }).catch(unlessStopped(null))
  const entities = [...storyboard.entities]
  const added: string[] = []
  const unseen: string[] = []
  const shotsOf = new Map<string, readonly unknown[]>()
  const known = new Set<unknown>(allShots(storyboard).map(({ id }) => id))
  const wanted = isRecord(answer) ? recordsIn(answer.add) : []
  for (const item of wanted) {
    const kind = KINDS.find((known) => known === item.kind)
    const name = textIn(item.name)
    // Only who is called exactly so is there already: the user misses somebody else.
    const isThere = meantBy({ name }, entities, { isPerson: false, beside: entities }) !== undefined
    // `entities` grows in this loop, so a name that the answer gives twice is added once.
    if (!kind || !name || isThere) continue
    const descriptor = (typeof item.descriptor === 'string' && item.descriptor.trim()) || name
    // A figure is taken for characters only, and only if the reference has a person with that
    // label; otherwise the field is left out.
    const figure = kind === 'character' && people.find(({ label }) => label === item.figure)?.label
    // The animal mark is accepted as a boolean and as the text "true".
    entities.push(
      newEntity(
        {
          kind,
          name,
          descriptor,
          fromNote: true,
          ...(figure && { figure }),
          ...(String(item.animal) === 'true' && { animal: true }),
        },
        entities,
      ),
    )
    added.push(name)
    const shots = Array.isArray(item.shots) ? item.shots.filter((id) => known.has(id)) : []
    // The id exists only after newEntity has made it unique, hence the look at the last entry.
    shotsOf.set(entities.at(-1)!.id, shots)
    // Unlike in showAdded, somebody without a picture stays in the script, and the caller learns
    // of it.
    if (shots.length === 0) unseen.push(name)
  }
  return { storyboard: seenIn({ ...storyboard, entities }, shotsOf), added, unseen }
}

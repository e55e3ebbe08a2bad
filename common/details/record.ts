/*
 * Builds a complete, typed project record out of an unknown value. normalizeProjectDetails is the
 * root: it narrows the value to a loose record and hands each branch to its own normalizer, which
 * reads field by field with a limit on most texts. Characters, places and objects share the
 * helpers for identity, status and pictures. The exported types are derived from what the root
 * returns, so a field added to a normalizer reaches its type without a second declaration. The
 * last two functions filter a finished record by status.
 */
import { isRecord, listIn } from '@/common/basics'
import { withSlashes } from '@/common/media'
import type { FilmNote } from './changes'
import { asRecord, type Loose, list, number, oneOf, records, slugId, text } from './normalize'

/**
 * The order matters: normalizeStatus hands the first state to oneOf as the fallback, here and in
 * THING_STATES, so a new state belongs behind it.
 */
export const CHARACTER_STATES = ['lebt', 'tot', 'vermisst', 'verletzt'] as const
export const THING_STATES = ['intakt', 'zerstört', 'verloren', 'beschädigt'] as const
/** Nobody and nothing comes back from these unless a film tells how. */
export const GONE: readonly string[] = ['tot', 'zerstört', 'verloren']
const CHRONICLE_KINDS = [
  'tod',
  'zerstört',
  'verletzt',
  'verloren',
  'neu',
  'ortwechsel',
  'beziehung',
  'sonstiges',
] as const
/**
 * The keys form the type of a record's kind. normalizeProjectDetails compares with 'style' alone,
 * so a third key here would still be read as 'series' until that check knows it.
 */
export const DETAILS_KIND_LABELS = { series: 'Serie', style: 'Schnittstil' } as const

export const LONGEST_NOTE = 400

/** Models may give the state alone. */
export const statusIn = (value: unknown): Loose =>
  typeof value === 'string' ? { state: value } : asRecord(value)

const normalizeStatus = <State extends string>(value: unknown, states: readonly State[]) => {
  const status = statusIn(value)
  return {
    state: oneOf(states, status.state, states[0]!),
    since: number(status.since),
    note: text(status.note, LONGEST_NOTE),
  }
}

/**
 * A given id wins, and the slug of the name only fills in for an empty one. An entry without an id
 * therefore gets another id when its name changes, while one that carries its id can be renamed.
 */
const identity = (entry: Loose) => {
  const name = text(entry.name, 120)
  return { id: text(entry.id, 80) || slugId(name), name, formerNames: list(entry.formerNames) }
}

const MOST_DRAWN = 20
/** Films name their pictures after what these show; all others are somebody's own. */
const DRAWN =
  /__(?:master|sheet|turnaround|face\w+|body\w+|front|side|back|detail|left|right|opposite)(?:\.\w+)?$/

/** Own pictures stay; of those that films have drawn the newest count. */
function imagesIn(value: unknown): string[] {
  // The limit is lifted here so that the list is not cut before own and drawn pictures have been
  // told apart.
  const images = list(value, Number.POSITIVE_INFINITY).map(withSlashes)
  // Newest means last in the list, so new pictures have to be appended. With 25 drawn and 3 own
  // pictures, the first 5 drawn ones drop out and 23 remain.
  const drawn = new Set(images.filter((image) => DRAWN.test(image)).slice(-MOST_DRAWN))
  // Filtering the whole list again, instead of joining two groups, keeps the pictures in their
  // given order.
  return images.filter((image) => drawn.has(image) || !DRAWN.test(image))
}

export const LONGEST_RELATION = 400

/**
 * Shared by characters, places and objects. Only a real true sets newLook; 1 or 'true' count as
 * false.
 */
const seen = (entry: Loose) => ({
  images: imagesIn(entry.images),
  /** The pictures were made before somebody gave it another look. */
  newLook: entry.newLook === true,
  firstEpisode: number(entry.firstEpisode),
})

export function normalizeDetailsCharacter(value: unknown) {
  const entry = asRecord(value)
  const voice = asRecord(entry.voice)
  return {
    ...identity(entry),
    age: text(entry.age, 60),
    role: text(entry.role, 200),
    appearance: text(entry.appearance),
    wardrobe: text(entry.wardrobe),
    voice: {
      provider: text(voice.provider, 40),
      voiceId: text(voice.voiceId, 120),
      description: text(voice.description, 400),
    },
    background: text(entry.background),
    personality: text(entry.personality),
    temper: text(entry.temper, 1000),
    knowledge: text(entry.knowledge),
    skills: list(entry.skills),
    fears: text(entry.fears, 1000),
    goals: text(entry.goals, 1000),
    speech: text(entry.speech, 1000),
    catchphrases: list(entry.catchphrases, 12),
    relationships: records(entry.relationships, (relationship) => {
      const [other, relation] = [text(relationship.with, 120), text(relationship.relation, LONGEST_RELATION)]
      // A relationship needs both its person and its relation; null leaves out one that lacks
      // either.
      return other && relation ? { with: other, relation } : null
    }),
    status: normalizeStatus(entry.status, CHARACTER_STATES),
    ...seen(entry),
  }
}

export function normalizeDetailsPlace(value: unknown) {
  const entry = asRecord(value)
  return {
    ...identity(entry),
    description: text(entry.description, 6000),
    anchors: list(entry.anchors, 20),
    light: text(entry.light, 1000),
    ambience: text(entry.ambience, 1000),
    status: normalizeStatus(entry.status, THING_STATES),
    ...seen(entry),
  }
}

export function normalizeDetailsObject(value: unknown) {
  const entry = asRecord(value)
  return {
    ...identity(entry),
    description: text(entry.description),
    owner: text(entry.owner, 120),
    status: normalizeStatus(entry.status, THING_STATES),
    ...seen(entry),
  }
}

/**
 * An empty entry is still returned here; it is normalizeProjectDetails that drops it from the
 * chronicle.
 */
export function normalizeChronicleEntry(value: unknown) {
  const entry = asRecord(value)
  return {
    episode: number(entry.episode),
    what: oneOf(CHRONICLE_KINDS, entry.what, 'sonstiges'),
    subject: text(entry.subject, 120),
    text: text(entry.text, 1000),
  }
}

function normalizeEpisode(entry: Loose) {
  const n = number(entry.n)
  // Compared with null and not by truthiness, so that an episode 0 stays. Without a number an
  // episode could not be sorted, and it is left out.
  if (n === null) return null
  return {
    n,
    title: text(entry.title, 200),
    summary: text(entry.summary),
    projectPath: text(entry.projectPath, 1000),
    createdAt: text(entry.createdAt, 40),
    /** Of the run that made it: two that are made at once may have one number. */
    runId: text(entry.runId, 80),
    /** Of its pictures: another one is drawn anew. */
    look: text(entry.look, 600),
    /** The words that ordered it. */
    order: text(entry.order),
    /** What it has changed here. */
    note: isRecord(entry.note) ? (entry.note as unknown as FilmNote) : null,
  }
}

/** A thread may be given as its bare text. */
const normalizeThreads = (value: unknown) =>
  listIn(value)
    .map((entry) => {
      // A bare text brings no times along, but since and resolvedIn are still read through the
      // record, so both spellings end in the same shape. Threads whose text is empty are removed
      // afterwards.
      const thread = asRecord(entry)
      return {
        text: text(typeof entry === 'string' ? entry : thread.text, 1000),
        since: number(thread.since),
        resolvedIn: number(thread.resolvedIn),
      }
    })
    .filter((thread) => thread.text !== '')

function normalizeWorld(value: unknown) {
  const world = asRecord(value)
  const language = asRecord(world.language)
  return {
    period: text(world.period, 600),
    year: text(world.year, 80),
    place: text(world.place, 1000),
    technology: text(world.technology, 1000),
    society: text(world.society, 3000),
    language: {
      name: text(language.name, 80),
      code: text(language.code, 12),
      register: text(language.register, 1000),
      idioms: list(language.idioms, 30),
      addressForms: text(language.addressForms, 1000),
    },
    rules: list(world.rules),
  }
}

function normalizeCamera(value: unknown) {
  const camera = asRecord(value)
  // Null is of type 'object' too and passes through as null; texts and numbers become null. What
  // an object holds is not checked here, unlike the fields around it.
  const { measured } = camera
  return {
    summary: text(camera.summary, 3000),
    cameraMoves: text(camera.cameraMoves, 2000),
    shotLengths: text(camera.shotLengths, 1000),
    cutRhythm: text(camera.cutRhythm, 1000),
    transitions: text(camera.transitions, 1000),
    framing: text(camera.framing, 1000),
    colour: text(camera.colour, 1000),
    onScreenText: text(camera.onScreenText, 1000),
    music: text(camera.music, 1000),
    source: text(camera.source, 300),
    measured: typeof measured === 'object' ? (measured as Loose | null) : null,
  }
}

/**
 * Entries are judged by their normalized name, so one with an id but no name is dropped as well.
 */
const named = <Entry extends { name: string }>(value: unknown, normalize: (entry: unknown) => Entry) =>
  records(value, (entry) => {
    const result = normalize(entry)
    return result.name ? result : null
  })

/**
 * The version is set, not read from the input. Episodes are sorted by number, and two with the
 * same number keep the order they came in.
 */
export function normalizeProjectDetails(value: unknown) {
  const details = asRecord(value)
  const overview = asRecord(details.overview)
  return {
    version: 1 as const,
    title: text(details.title, 200),
    kind: (details.kind === 'style' ? 'style' : 'series') as keyof typeof DETAILS_KIND_LABELS,
    updatedAt: text(details.updatedAt, 40),
    overview: {
      premise: text(overview.premise, 6000),
      genre: text(overview.genre, 300),
      tone: text(overview.tone, 600),
      audience: text(overview.audience, 300),
    },
    world: normalizeWorld(details.world),
    characters: named(details.characters, normalizeDetailsCharacter),
    places: named(details.places, normalizeDetailsPlace),
    objects: named(details.objects, normalizeDetailsObject),
    cameraAndEditing: normalizeCamera(details.cameraAndEditing),
    episodes: records(details.episodes, normalizeEpisode).sort((one, other) => one.n - other.n),
    chronicle: records(details.chronicle, (entry) => {
      const event = normalizeChronicleEntry(entry)
      // Either a text or a subject is enough to keep an event; its kind and episode alone are not.
      return event.text || event.subject ? event : null
    }),
    openThreads: normalizeThreads(details.openThreads),
  }
}

export type ProjectDetails = ReturnType<typeof normalizeProjectDetails>
export type DetailsCharacter = ProjectDetails['characters'][number]
export type DetailsPlace = ProjectDetails['places'][number]
export type DetailsObject = ProjectDetails['objects'][number]
export type ChronicleEntry = ProjectDetails['chronicle'][number]

/**
 * An empty record takes the same way as a loaded one and so has the same fields. Any kind other
 * than 'style' gives a series.
 */
export const newProjectDetails = ({ title = '', kind = 'series' }: { title?: string; kind?: string } = {}) =>
  normalizeProjectDetails({ title, kind })

export const deadCharacters = ({ characters }: Pick<ProjectDetails, 'characters'>) =>
  characters.filter(({ status }) => status.state === 'tot')

/**
 * Places come before objects in the result. Something merely 'beschädigt' is not in GONE and does
 * not count as lost.
 */
export const lostPlacesAndObjects = ({ places, objects }: Pick<ProjectDetails, 'places' | 'objects'>) =>
  [...places, ...objects].filter(({ status }) => GONE.includes(status.state))

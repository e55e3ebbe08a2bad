import { isEnglish, isGerman } from '@/common/reasons'
import { noteOf, withoutFilms } from './films'
import { isRewritten, mergeDetailsRecord, withTold } from './merge'
import { meantBy, type Named } from './names'
import { asRecord, type Loose, matchKey, number, text } from './normalize'
import {
  CHARACTER_STATES,
  type ChronicleEntry,
  GONE,
  LONGEST_NOTE,
  normalizeChronicleEntry,
  normalizeDetailsCharacter,
  normalizeDetailsObject,
  normalizeDetailsPlace,
  normalizeProjectDetails,
  type ProjectDetails,
  statusIn,
  THING_STATES,
} from './record'

/**
 * What an episode adds to the canon, as a language model proposes it. Of people, places and things, `isChanged` has somebody
 * look different from now on: words on that may be written anew. `isKnown` says whether they were there when the film began.
 */
export type ProjectDetailsPatch = { [Part in keyof ProjectDetails | 'resolvedThreads']?: unknown }

const LOOKS: readonly string[] = ['appearance', 'wardrobe', 'description']

const STATUS_TO_CHRONICLE: Record<string, ChronicleEntry['what'] | undefined> = {
  tot: 'tod',
  vermisst: 'verloren',
  verletzt: 'verletzt',
  zerstört: 'zerstört',
  verloren: 'verloren',
}

interface Entity extends Named {
  images: string[]
  newLook: boolean
  status: { state: string; since: number | null; note: string }
  firstEpisode: number | null
}

/** Merges the people, places or things of a patch; answers what the chronicle has to tell of it. */
function mergeDetailsList<Item extends Entity>(
  items: readonly Item[],
  patch: unknown,
  normalize: (entry: unknown) => Item,
  kindLabel: 'Figur' | 'Ort' | 'Objekt',
  episode: number | null,
): { items: Item[]; events: ChronicleEntry[]; shown: string[] } {
  const states: readonly string[] = kindLabel === 'Figur' ? CHARACTER_STATES : THING_STATES
  const merged = [...items]
  const events: ChronicleEntry[] = []
  const shown: string[] = []
  const told = (Array.isArray(patch) ? patch : []).map(asRecord)
  const beside = told.map(({ name }) => ({ name: text(name) }))
  for (const given of told) {
    const entry = normalize(given)
    if (!entry.name) continue
    const hasOwnId = text(given.id, 80) !== ''
    const namesake = merged.find(({ id }) => id === entry.id)
    const stored =
      (hasOwnId ? namesake : undefined) ?? meantBy(entry, merged, { isPerson: kindLabel === 'Figur', beside })
    // Taken out while the film was made.
    if (!stored && given.isKnown) continue
    if (!stored && namesake) entry.id += `-${merged.length}`
    shown.push((stored ?? entry).id)
    if (!stored) {
      const since = entry.status.since ?? (entry.status.state === states[0] ? null : episode)
      const status = { ...entry.status, since }
      merged.push({ ...entry, status, firstEpisode: entry.firstEpisode ?? episode })
      if (episode !== null)
        events.push({ episode, what: 'neu', subject: entry.name, text: `${kindLabel} kommt neu dazu.` })
      continue
    }
    const news = Object.entries(entry).filter(([name, value]) => {
      const before = LOOKS.includes(name) && String((stored as Loose)[name])
      if (!before || given.isChanged) return true
      // Of two films that bring the same person, the first one says how they look, and English beside German says it again.
      const isRepeated = !entry.newLook && isGerman(before) && isEnglish(String(value))
      return given.isKnown !== false && !isRepeated
    })
    const next = mergeDetailsRecord(stored, Object.fromEntries(news), normalize)
    // Somebody who has lost an eye in this film still has both in its pictures.
    if (entry.newLook && !given.isChanged) next.newLook = stored.images.length + entry.images.length > 0
    else if (entry.images.length > 0 || stored.images.length === 0) next.newLook = false
    for (const name of given.isChanged ? LOOKS : []) {
      const [before, now] = [(stored as Loose)[name], (entry as Loose)[name]].map(String)
      if (isRewritten(before!, now!)) Object.assign(next, { [name]: now })
    }
    const status = statusIn(given.status)
    // Models write "lebt" beside everybody, also in a memory.
    const isUntold = GONE.includes(stored.status.state) && !entry.status.note
    const isOver = isUntold || (episode !== null && (stored.status.since ?? 0) > episode)
    // A word that is no state says nothing: "verstorben" must not revive the dead.
    if (!isOver && states.includes(String(status.state)) && status.state !== stored.status.state) {
      const { state, note, since } = entry.status
      next.status = { state, since: since ?? episode, note }
      events.push({
        episode,
        what: STATUS_TO_CHRONICLE[state] ?? 'sonstiges',
        subject: stored.name,
        text: note || `${stored.name}: ${stored.status.state || '—'} → ${state}.`,
      })
    }
    // Who is hurt once more has both wounds.
    else if (status.state === stored.status.state && status.state !== states[0]) {
      const note = withTold(stored.status.note, entry.status.note)
      if (note.length <= LONGEST_NOTE) next.status = { ...stored.status, note }
    }
    merged[merged.indexOf(stored)] = next
  }
  return { items: merged, events, shown }
}

/** Of these somebody has many in one episode. */
const REPEATED = new Set<ChronicleEntry['what']>(['beziehung', 'ortwechsel', 'sonstiges'])

/** Entries that may repeat, or have no subject, are told apart by their texts. */
const eventKey = ({ episode, what, subject, text: told }: ChronicleEntry) => {
  const who = matchKey(subject)
  return [episode ?? '', what, who, !who || REPEATED.has(what) ? matchKey(told) : ''].join('|')
}

function addEvents(chronicle: readonly ChronicleEntry[], fresh: readonly ChronicleEntry[]): ChronicleEntry[] {
  const known = new Set(chronicle.map(eventKey))
  return [
    ...chronicle,
    ...fresh.filter((event) => {
      const key = eventKey(event)
      if (known.has(key)) return false
      known.add(key)
      return true
    }),
  ]
}

function mergeEpisodes(old: ProjectDetails['episodes'], fresh: ProjectDetails['episodes']) {
  const merged = [...old]
  for (const entry of fresh) {
    if (entry.runId && merged.some(({ runId }) => runId === entry.runId)) continue
    // Earlier versions did not note their runs.
    const at = merged.findIndex(({ n, runId }) => n === entry.n && !(runId && entry.runId))
    const isTaken = at < 0 && merged.some(({ n }) => n === entry.n)
    if (at >= 0) merged[at] = { ...entry, title: entry.title || merged[at]!.title }
    else merged.push(isTaken ? { ...entry, n: Math.max(...merged.map(({ n }) => n)) + 1 } : entry)
  }
  return merged
}

/** As a model repeats it: with its dash, or since when it is open. */
const threadKey = (said: string) =>
  matchKey(said.replace(/\s*\((?:seit Folge \d+|offen)\)/g, ''))
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

function mergeThreads(
  old: ProjectDetails['openThreads'],
  fresh: ProjectDetails['openThreads'],
  resolved: readonly string[],
  episode: number | null,
) {
  const known = new Set(old.map((thread) => threadKey(thread.text)))
  const done = new Set(resolved.map(threadKey))
  return [
    ...old,
    ...fresh
      .filter((thread) => !known.has(threadKey(thread.text)))
      .map((thread) => ({ ...thread, since: thread.since ?? episode })),
  ].map((thread) =>
    thread.resolvedIn === null && done.has(threadKey(thread.text))
      ? { ...thread, resolvedIn: episode }
      : thread,
  )
}

interface PatchOptions {
  episode?: number | null
  now?: string
  /** Films that are no more, or in whose place this one comes; itself when it is told once more. */
  replaces?: readonly string[]
}

/** Takes an episode into the canon without losing what the canon already holds. */
export function applyDetailsPatch(
  value: unknown,
  patch: ProjectDetailsPatch,
  { episode: given = null, now = new Date().toISOString(), replaces = [] }: PatchOptions = {},
): ProjectDetails {
  const fresh = normalizeProjectDetails(patch)
  const known = normalizeProjectDetails(value)
  const seen = [patch.characters, patch.places, patch.objects].flat().map(asRecord)
  const kept = seen.flatMap(({ isKnown, id }) => (isKnown ? text(id) : []))
  const details = withoutFilms(known, replaces, kept)
  const episode = number(given)
  const characters = mergeDetailsList(
    details.characters,
    patch.characters,
    normalizeDetailsCharacter,
    'Figur',
    episode,
  )
  const places = mergeDetailsList(details.places, patch.places, normalizeDetailsPlace, 'Ort', episode)
  const objects = mergeDetailsList(details.objects, patch.objects, normalizeDetailsObject, 'Objekt', episode)
  const told = (Array.isArray(patch.chronicle) ? patch.chronicle : [])
    .map(normalizeChronicleEntry)
    .filter((event) => event.text || event.subject)
    .map((event) => ({ ...event, episode: event.episode ?? episode }))
  const fitted =
    <Part extends 'overview' | 'world' | 'cameraAndEditing'>(name: Part) =>
    (part: object) =>
      normalizeProjectDetails({ [name]: part })[name]
  const { overview, world, cameraAndEditing: camera } = details

  const next = normalizeProjectDetails({
    ...details,
    updatedAt: now,
    title: details.title || fresh.title,
    overview: mergeDetailsRecord(overview, fresh.overview, fitted('overview')),
    world: mergeDetailsRecord(world, fresh.world, fitted('world')),
    cameraAndEditing: {
      ...mergeDetailsRecord(camera, fresh.cameraAndEditing, fitted('cameraAndEditing')),
      measured: camera.measured ?? fresh.cameraAndEditing.measured,
    },
    characters: characters.items,
    places: places.items,
    objects: objects.items,
    chronicle: addEvents(details.chronicle, [
      ...told,
      ...characters.events,
      ...places.events,
      ...objects.events,
    ]),
    openThreads: mergeThreads(
      details.openThreads,
      fresh.openThreads,
      [patch.resolvedThreads].flat().map((done) => text(done, 1000)),
      episode,
    ),
  })
  const shown = [...characters.shown, ...places.shown, ...objects.shown]
  const note = noteOf(withoutFilms(known, replaces), next, shown)
  const episodes = fresh.episodes.map((film) => (film.runId ? { ...film, note } : film))
  return normalizeProjectDetails({ ...next, episodes: mergeEpisodes(details.episodes, episodes) })
}

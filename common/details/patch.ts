import { isRecord } from '@/common/basics'
import { asRecord, type Loose, matchKey, number, text } from './normalize'
import {
  CHARACTER_STATES,
  type ChronicleEntry,
  MOST_IMAGES,
  normalizeChronicleEntry,
  normalizeDetailsCharacter,
  normalizeDetailsObject,
  normalizeDetailsPlace,
  normalizeProjectDetails,
  type ProjectDetails,
  THING_STATES,
} from './record'

/** What an episode adds to the canon, as a language model proposes it. */
export interface ProjectDetailsPatch {
  title?: unknown
  overview?: unknown
  world?: unknown
  cameraAndEditing?: unknown
  characters?: unknown
  places?: unknown
  objects?: unknown
  chronicle?: unknown
  episodes?: unknown
  openThreads?: unknown
  resolvedThreads?: unknown
}

const STATUS_TO_CHRONICLE: Record<string, ChronicleEntry['what'] | undefined> = {
  tot: 'tod',
  vermisst: 'verloren',
  verletzt: 'verletzt',
  zerstört: 'zerstört',
  verloren: 'verloren',
}

function mergeLists(name: string, old: unknown[], patch: unknown[]): unknown[] {
  if (name === 'relationships') {
    const partners = new Set(patch.map((entry) => matchKey(asRecord(entry).with)))
    return [...old.filter((entry) => !partners.has(matchKey(asRecord(entry).with))), ...patch]
  }
  const known = new Set(old.map(matchKey))
  const fresh = patch.filter((entry) => {
    const key = matchKey(entry)
    if (known.has(key)) return false
    known.add(key)
    return true
  })
  // The newest pictures are the ones that count.
  return name === 'images' ? [...old, ...fresh].slice(-MOST_IMAGES) : [...old, ...fresh]
}

/** Adds and refines; renames no id, blanks no field, moves no first appearance and changes no state. */
function mergeDetailsRecord<Entry extends object>(old: Entry, patch: object): Entry {
  const merged = { ...old } as Loose
  for (const [name, value] of Object.entries(patch)) {
    if (name === 'id' || name === 'status' || name === 'newLook' || value === null || value === undefined)
      continue
    const before = merged[name]
    if (Array.isArray(before) && Array.isArray(value)) merged[name] = mergeLists(name, before, value)
    else if (isRecord(before) && isRecord(value)) merged[name] = mergeDetailsRecord(before, value)
    else if (name === 'firstEpisode') merged[name] = before ?? value
    else if (typeof value !== 'string' || value.trim()) merged[name] = value
  }
  return merged as Entry
}

interface Entity {
  id: string
  name: string
  images: string[]
  newLook: boolean
  status: { state: string; since: number | null; note: string }
  firstEpisode: number | null
}

interface MergeOptions {
  episode: number | null
  kindLabel: string
  states: readonly string[]
}

/** Merges the people, places or things of a patch; answers what the chronicle has to tell of it. */
function mergeDetailsList<Item extends Entity>(
  items: readonly Item[],
  patch: unknown,
  normalize: (entry: unknown) => Item,
  { episode, kindLabel, states }: MergeOptions,
): { items: Item[]; events: ChronicleEntry[] } {
  const merged = [...items]
  const events: ChronicleEntry[] = []
  for (const raw of Array.isArray(patch) ? patch : []) {
    const given = asRecord(raw)
    const entry = normalize(given)
    if (!entry.name) continue
    const hasOwnId = text(given.id, 80) !== ''
    const at = merged.findIndex(
      ({ id, name }) => (hasOwnId && id === entry.id) || matchKey(name) === matchKey(entry.name),
    )
    const stored = merged[at]
    if (!stored) {
      merged.push({ ...entry, firstEpisode: entry.firstEpisode ?? episode })
      if (episode !== null)
        events.push({ episode, what: 'neu', subject: entry.name, text: `${kindLabel} kommt neu dazu.` })
      continue
    }
    const next = mergeDetailsRecord(stored, entry)
    if (entry.images.length > 0) next.newLook = false
    const status = asRecord(given.status)
    // A word that is no state says nothing: "verstorben" must not revive the dead.
    if (states.includes(String(status.state)) && status.state !== stored.status.state) {
      const { state, note, since } = entry.status
      next.status = { state, since: since ?? episode, note }
      events.push({
        episode,
        what: STATUS_TO_CHRONICLE[state] ?? 'sonstiges',
        subject: stored.name,
        text: note || `${stored.name}: ${stored.status.state || '—'} → ${state}.`,
      })
    }
    merged[at] = next
  }
  return { items: merged, events }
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
    const isSame = (other: typeof entry) =>
      entry.runId && other.runId ? entry.runId === other.runId : entry.n === other.n
    const at = merged.findIndex(isSame)
    if (at >= 0) merged[at] = { ...mergeDetailsRecord(merged[at]!, entry), n: merged[at]!.n }
    else {
      const isTaken = merged.some(({ n }) => n === entry.n)
      merged.push(isTaken ? { ...entry, n: Math.max(...merged.map(({ n }) => n)) + 1 } : entry)
    }
  }
  return merged
}

function mergeThreads(
  old: ProjectDetails['openThreads'],
  fresh: ProjectDetails['openThreads'],
  resolved: readonly string[],
  episode: number | null,
) {
  const known = new Set(old.map((thread) => matchKey(thread.text)))
  const threads = [
    ...old,
    ...fresh
      .filter((thread) => !known.has(matchKey(thread.text)))
      .map((thread) => ({ ...thread, since: thread.since ?? episode })),
  ]
  for (const done of resolved) {
    const at = threads.findIndex(
      (thread) => thread.resolvedIn === null && matchKey(thread.text) === matchKey(done),
    )
    if (at >= 0) threads[at] = { ...threads[at]!, resolvedIn: episode }
  }
  return threads
}

interface PatchOptions {
  episode?: number | null
  now?: string
}

/** Takes an episode into the canon without losing what the canon already holds. */
export function applyDetailsPatch(
  value: unknown,
  patch: ProjectDetailsPatch,
  { episode: given = null, now = new Date().toISOString() }: PatchOptions = {},
): ProjectDetails {
  const details = normalizeProjectDetails(value)
  const fresh = normalizeProjectDetails(patch)
  const episode = number(given)
  const characters = mergeDetailsList(details.characters, patch.characters, normalizeDetailsCharacter, {
    episode,
    kindLabel: 'Figur',
    states: CHARACTER_STATES,
  })
  const places = mergeDetailsList(details.places, patch.places, normalizeDetailsPlace, {
    episode,
    kindLabel: 'Ort',
    states: THING_STATES,
  })
  const objects = mergeDetailsList(details.objects, patch.objects, normalizeDetailsObject, {
    episode,
    kindLabel: 'Objekt',
    states: THING_STATES,
  })
  const told = (Array.isArray(patch.chronicle) ? patch.chronicle : [])
    .map(normalizeChronicleEntry)
    .filter((event) => event.text || event.subject)
    .map((event) => ({ ...event, episode: event.episode ?? episode }))

  return normalizeProjectDetails({
    ...details,
    updatedAt: now,
    title: details.title || fresh.title,
    overview: mergeDetailsRecord(details.overview, fresh.overview),
    world: mergeDetailsRecord(details.world, fresh.world),
    cameraAndEditing: {
      ...mergeDetailsRecord(details.cameraAndEditing, fresh.cameraAndEditing),
      measured: fresh.cameraAndEditing.measured ?? details.cameraAndEditing.measured,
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
    episodes: mergeEpisodes(details.episodes, fresh.episodes),
    openThreads: mergeThreads(
      details.openThreads,
      fresh.openThreads,
      [patch.resolvedThreads].flat().map((done) => text(done, 1000)),
      episode,
    ),
  })
}

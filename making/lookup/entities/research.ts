/*
 * Works through a script's entities one after another and records, by id, a matching Wikipedia
 * page and, where wanted, a photo. The page is looked for first because the term that found it
 * also steers the photo search. Failed page requests count as misses, while an aborted signal
 * raises out of the whole run. A photo that a model rejects is passed over for the next, and one
 * it cannot judge is kept but marked unchecked.
 */
import type { FetchBytes } from '../fetch'
import type { LoadedPhoto } from '../photo'
import { photosOf, usesWebLookup } from '../subject'
import { type Article, searchWikipedia, WIKIPEDIA } from '../wikipedia'
import { type AskVision, recordIn, said } from './ask'
import { lookupMatchesEntity } from './match'
import { entitySearchTerms, type LookedUpEntity } from './terms'

const DESCRIBED = 300

/** What a model says to the question; null when it says neither. */
function verdictOf(answer: string): boolean | null {
  const shows = recordIn(answer)?.shows
  if (typeof shows === 'boolean') return shows
  // Apart from true, yes and ja, a value that is given counts as a no: "maybe" is false.
  if (shows !== undefined && shows !== null) return /^(true|yes|ja)$/i.test(String(shows).trim())
  // The lookahead wants the word to end there, so "Japan" is not read as "ja".
  if (/^(yes|ja|true)(?!\p{L})/iu.test(answer)) return true
  return /^(no|nein|false)(?!\p{L})/iu.test(answer) ? false : null
}

/** Whether a photo shows what it was found for; null when nobody can tell. */
async function checkPhoto(
  picture: string,
  { id, name = '', descriptor }: LookedUpEntity,
  ask: AskVision | null,
): Promise<boolean | null> {
  if (!ask) return null
  const described = descriptor ? `: ${descriptor.slice(0, DESCRIBED)}` : ''
  return verdictOf(
    await said(ask, picture, `research:${id}`, [
      `Does picture 1 show ${name}${described}?`,
      'Answer as strict JSON: {"shows": <true|false>}.',
      'shows = true when the main thing in the photo is that kind of thing (the same object, animal, building or place); false when it shows something else, a map, a diagram, a logo, a drawing of text, or only people.',
      'Answer with the JSON object only.',
    ]),
  )
}

export interface EntityPhoto extends LoadedPhoto {
  /** A model has seen that it shows the thing. */
  checked: boolean
}

export interface EntityLookup {
  query: string
  title: string
  summary: string
  source: string
  photo?: EntityPhoto
}

export type EntityResearch = Record<string, EntityLookup>

interface ResearchOptions {
  fetchBytes: FetchBytes | null
  ask?: AskVision | null
  language?: string
  /** Entities, by id, that have a picture already. */
  skipPhotoFor?: ReadonlySet<string>
  onNotice?: (text: string) => void
  signal?: AbortSignal
}

type Lookup = ResearchOptions & { fetchBytes: FetchBytes }

async function findPage(
  entity: LookedUpEntity,
  terms: readonly string[],
  { fetchBytes, language = 'en', signal }: Lookup,
): Promise<{ page: Article; term: string } | null> {
  // With "de-DE" every term is tried in English before the first one in German.
  for (const one of /^de/i.test(language) ? ['en', 'de'] : ['en'])
    for (const term of terms) {
      // Stands outside the `catch` below, which would turn a cancel into a mere miss.
      signal?.throwIfAborted()
      const page = await searchWikipedia(term, { fetchBytes, language: one }).catch(() => null)
      if (page && lookupMatchesEntity(entity, { ...page, query: term })) return { page, term }
    }
  return null
}

async function findPhoto(
  entity: LookedUpEntity,
  term: string,
  page: Article | undefined,
  { fetchBytes, ask = null, onNotice, signal }: Lookup,
): Promise<EntityPhoto | undefined> {
  // Whoever can look at the photo may choose from more of them.
  for await (const photo of photosOf(entity, { page, term, whole: !ask, fetchBytes, signal })) {
    const verdict = await checkPhoto(photo.reference.base64, entity, ask)
    // Only a clear no moves on; null, as when there is no model, keeps the photo with `checked`
    // false.
    if (verdict !== false) return { ...photo, checked: verdict === true }
    onNotice?.(`Foto für „${entity.name ?? ''}" (${photo.source}) zeigt etwas anderes — nächstes Foto.`)
  }
}

/** Looks up the people, things and places of a script: what they are, and how things look. */
export async function researchEntities(
  entities: readonly LookedUpEntity[],
  options: ResearchOptions,
): Promise<EntityResearch> {
  const { fetchBytes, skipPhotoFor } = options
  const research: EntityResearch = {}
  if (!fetchBytes) return research
  for (const entity of entities) {
    const terms = entitySearchTerms(entity)
    const [first] = terms
    // An entity without an id has no key to be stored under, and one without a term has nothing to
    // search for.
    if (!entity.id || !first) continue
    const found = await findPage(entity, terms, { ...options, fetchBytes })
    const wantsPhoto = usesWebLookup(entity) && !skipPhotoFor?.has(entity.id)
    // Without a page the photo search starts from the most exact term.
    const query = found?.term ?? first
    const photo = wantsPhoto
      ? await findPhoto(entity, query, found?.page, { ...options, fetchBytes })
      : undefined
    if (!found && !photo) continue
    // Either a page or a photo exists from here on, which is what `photo!` relies on. A repeated
    // id overwrites the earlier entry.
    research[entity.id] = {
      query,
      title: found?.page.title ?? '',
      summary: found?.page.description ?? '',
      source: found ? WIKIPEDIA : photo!.source,
      photo,
    }
  }
  return research
}

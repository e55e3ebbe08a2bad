import { createGate } from '@/common/async'
import { isRecord, jsonOrNull, listIn, mayFail, messageOf, recordIn, searchable } from '@/common/basics'
import { fnv1aHash32 } from '@/common/hash'
import { spokenOf } from '../words/characters'
import { wholeWords } from '../words/values'
import { SERIES_SCHEMA_VERSION, type SeriesBible } from './bible'

/** Access to files; a write is whole or not at all. */
interface SeriesFiles {
  exists(path: string): Promise<boolean>
  /** Null for what can't be read. */
  readFile(path: string): Promise<Uint8Array | null>
  writeFile(path: string, text: string): Promise<unknown>
  mkdir(path: string): Promise<unknown>
}

interface SeriesRow extends Pick<SeriesBible, 'id' | 'title' | 'updatedAt' | 'language'> {
  episodes: number
  /** By name; older lists don't have them. */
  people?: readonly string[]
}

const peopleOf = ({ cast }: SeriesBible): string[] => cast.map(({ name }) => name)

const joined = (...parts: string[]) => parts.join('/').replace(/\/+/g, '/')

const seriesDir = (userData: string): string => joined(userData, 'autovideo/series')
export const seriesFilePath = (userData: string, id: string): string =>
  joined(seriesDir(userData), `${id.replace(/[^a-zA-Z0-9_-]+/g, '_')}.json`)
const seriesIndexPath = (userData: string): string => joined(seriesDir(userData), 'index.json')

async function read(files: SeriesFiles, path: string): Promise<string> {
  const bytes = await files.readFile(path)
  // Nothing says nothing of what is there: it must not be taken for damaged, and written over.
  if (!bytes) throw new Error('kein Zugriff auf die Datei')
  return new TextDecoder().decode(bytes)
}

const write = (files: SeriesFiles, path: string, value: object) =>
  files.writeFile(path, JSON.stringify(value, null, 2))

const isBible = (value: unknown): value is SeriesBible =>
  isRecord(value) && value.version === SERIES_SCHEMA_VERSION && Array.isArray(value.episodes)

/** Keeps what can't be read beside the series, once for each content; gives where. */
async function setAside(files: SeriesFiles, path: string, text: string): Promise<string> {
  const aside = path.replace(/\.json$/, `.${fnv1aHash32(text).toString(36)}.old`)
  if (!(await files.exists(aside))) await files.writeFile(aside, text)
  return aside
}

/** The series of an id; null when there is none, or none that can be read. */
export async function loadSeriesBible(
  files?: SeriesFiles | null,
  userData?: string | null,
  id?: string | null,
  /** Told in German when a file could not be used, and where it is now. */
  { onNotice }: { onNotice?: (text: string) => void } = {},
): Promise<SeriesBible | null> {
  if (!files || !userData || !id) return null
  const path = seriesFilePath(userData, id)
  try {
    if (!(await files.exists(path))) return null
    const text = await read(files, path)
    const value = jsonOrNull(text)
    if (isBible(value)) return value
    const isNewer = isRecord(value) && Number(value.version) > SERIES_SCHEMA_VERSION
    const aside = await setAside(files, path, text)
    onNotice?.(
      `Die gespeicherte Serie ${isNewer ? 'stammt aus einer neueren Version von Zerquill' : 'ist beschädigt'} und kann nicht fortgesetzt werden. Sie bleibt erhalten unter ${aside}.`,
    )
    console.warn('[autovideo] could not read the series bible:', `kept at ${aside}`)
  } catch (error) {
    onNotice?.(`Die gespeicherte Serie lässt sich nicht lesen: ${messageOf(error)}`)
    console.warn('[autovideo] could not read the series bible:', messageOf(error))
  }
  return null
}

async function withPeople(files: SeriesFiles, userData: string, row: SeriesRow): Promise<SeriesRow> {
  const text = await read(files, seriesFilePath(userData, row.id)).catch(() => '')
  const value = jsonOrNull(text)
  return isBible(value) ? { ...row, people: peopleOf(value) } : row
}

/** All series, the one that was last worked on first. */
export async function listSeries(files?: SeriesFiles | null, userData?: string | null): Promise<SeriesRow[]> {
  if (!files || !userData) return []
  const path = seriesIndexPath(userData)
  try {
    if (!(await files.exists(path))) return []
    const index = JSON.parse(await read(files, path))
    const rows = listIn(recordIn(index).series)
    const known = rows
      .filter((row): row is SeriesRow => isRecord(row) && Boolean(row.id))
      .sort((a, b) => String(b.updatedAt ?? '').localeCompare(String(a.updatedAt ?? '')))
    return Promise.all(known.map((row) => (row.people ? row : withPeople(files, userData, row))))
  } catch (error) {
    console.warn('[autovideo] could not read the series index:', messageOf(error))
    return []
  }
}

/** Before a file is written over: what we can't read there may still be worth something. */
async function keepUnreadable(
  files: SeriesFiles,
  path: string,
  isReadable: (value: unknown) => boolean,
): Promise<void> {
  if (!(await files.exists(path))) return
  const before = await read(files, path)
  if (!isReadable(jsonOrNull(before))) await setAside(files, path, before)
}

async function save(files: SeriesFiles, userData: string, bible: SeriesBible): Promise<void> {
  const path = seriesFilePath(userData, bible.id)
  await files.mkdir(seriesDir(userData))
  await keepUnreadable(files, path, isBible)
  await keepUnreadable(files, seriesIndexPath(userData), isRecord)
  await write(files, path, bible)
  const { id, title, episodes, updatedAt, language } = bible
  const others = (await listSeries(files, userData)).filter((row) => row.id !== id)
  const row = {
    id,
    title: title ?? '',
    episodes: episodes.length,
    updatedAt: updatedAt || new Date().toISOString(),
    language,
    people: peopleOf(bible),
  }
  await write(files, seriesIndexPath(userData), { series: [row, ...others] })
}

const inTurn = createGate()

/** Changes a series as it is by now, and saves it with its line in the list; one at a time, since all share the list. */
export const changeSeries = (
  files: SeriesFiles | null | undefined,
  userData: string | null | undefined,
  known: SeriesBible,
  change: (latest: SeriesBible) => SeriesBible,
): Promise<{ series: SeriesBible; isSaved: boolean }> =>
  inTurn(async () => {
    const series = change((await loadSeriesBible(files, userData, known.id)) ?? known)
    if (!files || !userData || !series.id) return { series, isSaved: false }
    const saving = () => save(files, userData, series)
    const saved = await mayFail('[autovideo] could not save the series bible:', saving)
    return { series, isSaved: saved !== null }
  })

/** Saves a series over whatever is known of it. */
export const saveSeriesBible = async (
  files?: SeriesFiles | null,
  userData?: string | null,
  bible?: SeriesBible | null,
): Promise<boolean> => Boolean(bible && (await changeSeries(files, userData, bible, () => bible)).isSaved)

/** The series that a request means: by the words of its title, by its people, else the newest in the film's language. */
export function pickSeriesForPrompt(
  prompt: string,
  rows: readonly SeriesRow[],
  wordsOf: (text: string) => readonly string[],
  language?: string,
): { row: SeriesRow; chosenBy: 'title' | 'people' | 'newest' } | null {
  const isForeign = (row: SeriesRow) => Number(Boolean(language && row.language && row.language !== language))
  const known = rows.filter(({ id }) => id).toSorted((a, b) => isForeign(a) - isForeign(b))
  const said = searchable(prompt)
  /** "Die WG" has no word that says something by itself. */
  const isNamed = ({ title }: SeriesRow) =>
    title && wholeWords([searchable(title)]).test(said) ? title.length : 0
  const words = new Set(wordsOf(said))
  const inTitle = ({ title }: SeriesRow) =>
    new Set(wordsOf(searchable(title ?? '')).filter((word) => words.has(word))).size
  const inCast = ({ people = [] }: SeriesRow) =>
    spokenOf(
      prompt,
      people.map((name) => ({ id: name, name, kind: 'character' as const })),
    ).length
  for (const [chosenBy, countIn] of [
    ['title', isNamed] as const,
    ['title', inTitle] as const,
    ['people', inCast] as const,
  ]) {
    const counts = known.map(countIn)
    const most = Math.max(0, ...counts)
    if (most > 0) return { row: known[counts.indexOf(most)]!, chosenBy }
  }
  return known[0] ? { row: known[0], chosenBy: 'newest' } : null
}

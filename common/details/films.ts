import { isRecord } from '@/common/basics'

type At = readonly string[]

interface Change {
  at: At
  /** Absent where nothing was, or nothing is left. */
  was?: unknown
  is?: unknown
}

/** What one film has changed in a record that many films write into, so that it can be taken back with the film. */
export interface FilmNote {
  /** Who and what it shows, by their ids. */
  shows: readonly string[]
  changes: readonly Change[]
}

interface Chronicle {
  episodes: readonly { runId: string | null; note?: FilmNote | null }[]
  updatedAt: string
}

const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const keyOf = (entry: unknown) =>
  isRecord(entry) && typeof entry.id === 'string' ? entry.id : JSON.stringify(entry)

const partsOf = (value: unknown): ReadonlyMap<string, unknown> | null => {
  if (Array.isArray(value)) return new Map(value.map((entry) => [keyOf(entry), entry]))
  return isRecord(value) ? new Map(Object.entries(value)) : null
}

function changesBetween(before: unknown, after: unknown, at: At = []): Change[] {
  if (same(before, after)) return []
  const [old, now] = [partsOf(before), partsOf(after)]
  if (!old || !now) return [{ at, was: before, is: after }]
  return [...new Set([...old.keys(), ...now.keys()])].flatMap((key) =>
    changesBetween(old.get(key), now.get(key), [...at, key]),
  )
}

/** What others have written since stays. */
function undone(now: unknown, { was, is }: Change): unknown {
  if (same(now, is)) return was
  const isAddition = typeof was === 'string' && was !== '' && typeof is === 'string' && is.startsWith(was)
  const added = isAddition ? is.slice(was.length) : ''
  if (!added || typeof now !== 'string' || !now.includes(added)) return now
  const [before, ...after] = now.split(added)
  const rest = after.join(added)
  // The full stop was added with it.
  return before + (rest && added.startsWith('.') ? '.' : '') + rest
}

function withoutChange(value: unknown, change: Change, [key, ...rest]: At = change.at): unknown {
  if (key === undefined) return undone(value, change)
  const parts = partsOf(value)
  if (!parts) return value
  const part = withoutChange(parts.get(key), change, rest)
  if (Array.isArray(value)) {
    const others = value.flatMap((entry) =>
      keyOf(entry) !== key ? [entry] : part === undefined ? [] : [part],
    )
    return parts.has(key) || part === undefined ? others : [...others, part]
  }
  const { [key]: _, ...others } = value as Record<string, unknown>
  return part === undefined ? others : { ...(value as object), [key]: part }
}

export const noteOf = <Told extends Chronicle>(
  before: Told,
  after: Told,
  shows: FilmNote['shows'],
): FilmNote => {
  const { episodes, updatedAt } = after
  return { shows, changes: changesBetween({ ...before, episodes, updatedAt }, after) }
}

/** A record as if some films had never been made. Whom they brought and others show as well stays known. */
export function withoutFilms<Told extends Chronicle>(record: Told, runIds: readonly string[]): Told {
  const isGone = ({ runId }: Told['episodes'][number]) => runId !== null && runIds.includes(runId)
  const episodes = record.episodes.filter((film) => !isGone(film))
  const shown = new Set(episodes.flatMap(({ note }) => note?.shows ?? []))
  return record.episodes
    .filter(isGone)
    .flatMap(({ note }) => note?.changes ?? [])
    .filter(({ at, was }) => was !== undefined || !shown.has(at.at(-1)!))
    .reduceRight<Told>((known, change) => withoutChange(known, change) as Told, { ...record, episodes })
}

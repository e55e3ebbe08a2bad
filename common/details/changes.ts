import { isRecord } from '@/common/basics'

type At = readonly string[]

export interface Change {
  at: At
  /** Absent where nothing was, or nothing is left. */
  was?: unknown
  is?: unknown
}

/** What one film has changed in a record that many films write into, so that it can be taken back with the film. */
export interface FilmNote {
  writtenAt: string
  /** Who and what it shows, by their ids. */
  shows: readonly string[]
  changes: readonly Change[]
}

export const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const keyOf = (entry: unknown) =>
  isRecord(entry) && typeof entry.id === 'string' ? entry.id : JSON.stringify(entry)

const partsOf = (value: unknown): ReadonlyMap<string, unknown> | null => {
  if (Array.isArray(value)) return new Map(value.map((entry) => [keyOf(entry), entry]))
  return isRecord(value) ? new Map(Object.entries(value)) : null
}

export function changesBetween(before: unknown, after: unknown, at: At = []): Change[] {
  if (same(before, after)) return []
  const [old, now] = [partsOf(before), partsOf(after)]
  if (!old || !now) return [{ at, was: before, is: after }]
  return [...new Set([...old.keys(), ...now.keys()])].flatMap((key) =>
    changesBetween(old.get(key), now.get(key), [...at, key]),
  )
}

export const undoing = ({ at, was, is }: Change): Change => ({ at, was: is, is: was })

export const continued = (text: string, more: string): string =>
  `${text}${!text || !more || /[.!?…]$/.test(text) ? '' : '.'} ${more}`.trim()

const behind = (text: string, more: string) => continued(text, more.replace(/^[.\s]+/, ''))

/** What others have written since stays; `otherwise` holds where that leaves no room for the change. */
export function changed(now: unknown, { was, is }: Change, otherwise = now): unknown {
  if (same(now, was)) return is
  if (typeof now !== 'string' || typeof was !== 'string' || typeof is !== 'string' || !was) return otherwise
  if (now.startsWith(was)) return behind(is, now.slice(was.length))
  const gone = is && was.startsWith(is) ? was.slice(is.length) : ''
  const [before, ...after] = gone ? now.split(gone) : []
  return after.length > 0 ? behind(before!, after.join(gone)) : otherwise
}

/** A value of which one part is as `change` answers it. */
export function withPart(value: unknown, [key, ...rest]: At, change: (part: unknown) => unknown): unknown {
  if (key === undefined) return change(value)
  const parts = partsOf(value)
  if (!parts) return value
  const part = withPart(parts.get(key), rest, change)
  if (Array.isArray(value)) {
    const others = value.flatMap((entry) =>
      keyOf(entry) !== key ? [entry] : part === undefined ? [] : [part],
    )
    return parts.has(key) || part === undefined ? others : [...others, part]
  }
  const { [key]: _, ...others } = value as Record<string, unknown>
  return part === undefined ? others : { ...(value as object), [key]: part }
}

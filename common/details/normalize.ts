// Limits and defaults that every reader and writer of project details applies.

export type Loose = Record<string, unknown>

const TEXT = 4000
const ENTRY = 600
const ENTRIES = 40

export const asRecord = (value: unknown): Loose =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Loose) : {}

/** A model's list in the place of a text says several things, and a record what it means in its name or text. */
function plain(value: unknown): string {
  if (value === null || value === undefined) return ''
  if (typeof value !== 'object') return String(value)
  if (Array.isArray(value)) return value.map(plain).filter(Boolean).join(', ')
  const { name, text } = asRecord(value)
  const said = typeof name === 'string' && name.trim() ? name : text
  return typeof said === 'string' ? said : ''
}

export const text = (value: unknown, length = TEXT): string => plain(value).trim().slice(0, length)

const entriesOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : value ? [value] : [])

export const list = (value: unknown, most = ENTRIES): string[] =>
  entriesOf(value)
    .map((entry) => text(entry, ENTRY))
    .filter(Boolean)
    .slice(0, most)

export const records = <Entry>(value: unknown, normalize: (entry: Loose) => Entry | null): Entry[] =>
  (Array.isArray(value) ? value : []).flatMap((entry) => normalize(asRecord(entry)) ?? [])

export function number(value: unknown): number | null {
  if (value === '' || value === null || value === undefined || typeof value === 'boolean') return null
  const result = Number(value)
  return Number.isFinite(result) ? result : null
}

export function slugId(name: string): string {
  const slug = text(name, 120)
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9À-ɏ一-鿿]+/g, '-')
    .replace(/^-+|-+$/g, '')
  return slug || `id-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`
}

export const oneOf = <Word extends string>(words: readonly Word[], value: unknown, otherwise: Word): Word =>
  words.includes(value as Word) ? (value as Word) : otherwise

/** Names and texts are the same when they differ only in case and blanks around them. */
export const matchKey = (value: unknown): string => plain(value).trim().toLowerCase()

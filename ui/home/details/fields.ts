/*
 * Describes the details form as data: boxes with a title and fields, each field pointing to its
 * value by a dotted path. The form draws these boxes and lostBySaving goes through the same ones,
 * so a field added to a box is both shown and checked. withValue writes to such a path, and LINES
 * translates lists to text with one entry a line and back.
 */
import {
  CHARACTER_STATES,
  DETAILS_FIELDS,
  type DetailsField,
  normalizeDetailsCharacter,
  normalizeDetailsObject,
  normalizeDetailsPlace,
  type ProjectDetails,
  THING_STATES,
} from '@/common/details'

/** Short ones stand side by side before the others. */
const inForm = (fields: readonly DetailsField[]) =>
  fields.toSorted((one, other) => Number(one.kind !== 'line') - Number(other.kind !== 'line'))

export interface FieldBox {
  title: string
  fields: readonly DetailsField[]
}

const { overview, world, camera, characters, places, objects } = DETAILS_FIELDS

export const OVERVIEW: FieldBox = {
  title: '1. Überblick',
  fields: [{ path: 'title', label: 'Titel', kind: 'line' }, ...overview],
}
export const WORLD: FieldBox = {
  title: '2. Welt',
  fields: [
    ...inForm(world),
    { path: 'world.rules', label: 'Regeln dieser Welt (Physik, Gesetze)', kind: 'list' },
  ],
}
export const CAMERA: FieldBox = { title: '6. Kamera & Schnitt', fields: camera }

const NAME: DetailsField = { path: 'name', label: 'Name', kind: 'line' }
/** What every entry has beside the fields of its box. */
export const NOTE: DetailsField = { path: 'status.note', label: 'Notiz zum Status', kind: 'text' }

/**
 * These are also the names of the lists in ProjectDetails, which the form and lostBySaving read by
 * this key.
 */
type EntityKey = 'characters' | 'places' | 'objects'
export type Entity = ProjectDetails[EntityKey][number]

export interface EntityBox extends FieldBox {
  key: EntityKey
  add: string
  states: readonly string[]
  /**
   * Makes the entry that the add button appends. Its name is blank, which is why the form shows it
   * unfolded.
   */
  make: () => Entity
}

export const ENTITIES: readonly EntityBox[] = [
  {
    key: 'characters',
    title: '3. Figuren',
    add: 'Figur',
    states: CHARACTER_STATES,
    make: () => normalizeDetailsCharacter({}),
    fields: [NAME, ...inForm(characters)],
  },
  {
    key: 'places',
    title: '4. Orte',
    add: 'Ort',
    states: THING_STATES,
    make: () => normalizeDetailsPlace({}),
    fields: [NAME, ...places],
  },
  {
    key: 'objects',
    title: '5. Objekte',
    add: 'Objekt',
    states: THING_STATES,
    make: () => normalizeDetailsObject({}),
    fields: [NAME, ...objects],
  },
]

/** A copy with another value at the path; levels that are missing become empty records. */
export function withValue<Value extends object>(record: Value, path: string, value: unknown): Value {
  // For 'status.note' the name is 'status' and the rest 'note': status is copied with the new
  // note, then the record with the new status. The given record stays untouched. Paths may lead
  // through records only, as spreading would turn a list into a record.
  const [name, ...rest] = path.split('.')
  const inner = (record as Record<string, unknown>)[name!] as object | undefined
  return { ...record, [name!]: rest.length > 0 ? withValue(inner ?? {}, rest.join('.'), value) : value }
}

/**
 * Blank lines drop out and the others are trimmed, so an empty text gives an empty list and not
 * one empty entry.
 */
const linesOf = (entries: string): string[] =>
  entries
    .split('\n')
    .map((entry) => entry.trim())
    .filter(Boolean)

/** Fields that show one entry a line. */
export const LINES = {
  list: {
    hint: 'eine Zeile je Eintrag',
    read: linesOf,
    write: (entries: readonly string[]) => entries.join('\n'),
  },
  people: {
    hint: 'eine Zeile je Eintrag, etwa „Toni: Schwester“',
    // 'Bert: alter Freund' fits the first pattern, and 'Toni Schwester' the second, which takes
    // the first word as the name. 'Ida' fits neither: the whole line becomes the name and the
    // relation stays empty, which lostBySaving reports.
    read: (entries: string) =>
      linesOf(entries).map((entry) => {
        // "Toni: Schwester", also without its colon.
        const [, other = entry, relation = ''] =
          /^([^:]+):\s*(.+)$/.exec(entry) ?? /^([^\s:]+)\s+([^:]+)$/.exec(entry) ?? []
        // The first pattern takes in blanks before the colon, as in 'Toni : Schwester', so the
        // name is trimmed.
        return { with: other.trim(), relation }
      }),
    write: (entries: readonly { with: string; relation: string }[]) =>
      entries.map((other) => `${other.with}: ${other.relation}`).join('\n'),
  },
}

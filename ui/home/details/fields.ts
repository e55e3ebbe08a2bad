import {
  CHARACTER_STATES,
  normalizeDetailsCharacter,
  normalizeDetailsObject,
  normalizeDetailsPlace,
  type ProjectDetails,
  THING_STATES,
} from '@/common/details'

type FieldKind = 'line' | 'text' | 'list' | 'people'

/** A path into the record: "world.language.name". */
export interface DetailsField {
  path: string
  label: string
  kind: FieldKind
}

const line = (path: string, label: string): DetailsField => ({ path, label, kind: 'line' })
const text = (path: string, label: string): DetailsField => ({ path, label, kind: 'text' })
const list = (path: string, label: string): DetailsField => ({ path, label, kind: 'list' })

export interface FieldBox {
  title: string
  fields: readonly DetailsField[]
}

export const OVERVIEW: FieldBox = {
  title: '1. Überblick',
  fields: [
    line('title', 'Titel'),
    text('overview.premise', 'Prämisse'),
    line('overview.genre', 'Genre'),
    line('overview.tone', 'Ton'),
    line('overview.audience', 'Publikum'),
  ],
}

export const WORLD: FieldBox = {
  title: '2. Welt',
  fields: [
    line('world.period', 'Zeit / Epoche'),
    line('world.year', 'Jahr'),
    line('world.language.name', 'Sprache des Videos'),
    line('world.language.addressForms', 'Anreden'),
    text('world.place', 'Ort / Region'),
    text('world.technology', 'Technik'),
    text('world.society', 'Gesellschaft & Sitten'),
    text('world.language.register', 'Wie gesprochen wird'),
    list('world.language.idioms', 'Redewendungen'),
    list('world.rules', 'Regeln dieser Welt (Physik, Gesetze)'),
  ],
}

export const CAMERA: FieldBox = {
  title: '6. Kamera & Schnitt',
  fields: [
    text('cameraAndEditing.summary', 'Kurz'),
    text('cameraAndEditing.cameraMoves', 'Kamerabewegungen'),
    text('cameraAndEditing.shotLengths', 'Einstellungslängen'),
    text('cameraAndEditing.cutRhythm', 'Schnittrhythmus'),
    text('cameraAndEditing.transitions', 'Übergänge'),
    text('cameraAndEditing.framing', 'Bildausschnitt'),
    text('cameraAndEditing.colour', 'Farbe & Look'),
    text('cameraAndEditing.onScreenText', 'Text im Bild'),
    text('cameraAndEditing.music', 'Musik'),
  ],
}

type EntityKey = 'characters' | 'places' | 'objects'
export type Entity = ProjectDetails[EntityKey][number]

export interface EntityBox {
  key: EntityKey
  title: string
  add: string
  fields: readonly DetailsField[]
  states: readonly string[]
  make: () => Entity
}

export const ENTITIES: readonly EntityBox[] = [
  {
    key: 'characters',
    title: '3. Figuren',
    add: 'Figur',
    states: CHARACTER_STATES,
    make: () => normalizeDetailsCharacter({}),
    fields: [
      line('name', 'Name'),
      line('role', 'Rolle'),
      line('age', 'Alter'),
      text('appearance', 'Aussehen'),
      text('wardrobe', 'Kleidung'),
      text('background', 'Hintergrund'),
      text('personality', 'Persönlichkeit'),
      text('temper', 'Temperament'),
      text('knowledge', 'Wissen'),
      list('skills', 'Fähigkeiten'),
      text('fears', 'Ängste'),
      text('goals', 'Ziele'),
      text('speech', 'Sprechweise'),
      list('catchphrases', 'Typische Sätze'),
      line('voice.description', 'Stimme'),
      { path: 'relationships', label: 'Beziehungen, etwa „Toni: Schwester“', kind: 'people' },
    ],
  },
  {
    key: 'places',
    title: '4. Orte',
    add: 'Ort',
    states: THING_STATES,
    make: () => normalizeDetailsPlace({}),
    fields: [
      line('name', 'Name'),
      text('description', 'Beschreibung'),
      list('anchors', 'Feste Details'),
      text('light', 'Licht'),
      text('ambience', 'Atmosphäre'),
    ],
  },
  {
    key: 'objects',
    title: '5. Objekte',
    add: 'Objekt',
    states: THING_STATES,
    make: () => normalizeDetailsObject({}),
    fields: [line('name', 'Name'), text('description', 'Beschreibung'), line('owner', 'Besitzer')],
  },
]

type Level = Record<string, unknown>

export const valueAt = (record: object, path: string): unknown =>
  path.split('.').reduce<unknown>((level, name) => (level as Level | undefined)?.[name], record)

/** A copy with another value at the path; levels that are missing become empty records. */
export function withValue<Value extends object>(record: Value, path: string, value: unknown): Value {
  const [name, ...rest] = path.split('.')
  const inner = (record as Level)[name!] as object | undefined
  return { ...record, [name!]: rest.length > 0 ? withValue(inner ?? {}, rest.join('.'), value) : value }
}

const linesOf = (entries: string): string[] =>
  entries
    .split('\n')
    .map((entry) => entry.trim())
    .filter(Boolean)

interface Relationship {
  with: string
  relation: string
}

/** Fields that show one entry a line. */
export const LINES = {
  list: {
    read: linesOf,
    write: (entries: readonly string[]) => entries.join('\n'),
  },
  people: {
    read: (entries: string): Relationship[] =>
      linesOf(entries).flatMap((entry) => {
        // "Toni: Schwester", also without its colon.
        const [, other, relation] =
          /^([^:]+):\s*(.+)$/.exec(entry) ?? /^([^\s:]+)\s+([^:]+)$/.exec(entry) ?? []
        return other && relation ? [{ with: other.trim(), relation }] : []
      }),
    write: (entries: readonly Relationship[]) =>
      entries.map((other) => `${other.with}: ${other.relation}`).join('\n'),
  },
}

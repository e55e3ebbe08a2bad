/** What people write and films add, in the order in which it is read. */
export interface DetailsField {
  /** Into the record: "world.language.name". */
  path: string
  /**
   * The Markdown renderer sets this in bold before the value and drops the whole line when the
   * value is blank.
   */
  label: string
  /**
   * The Markdown renderer reads only `path` and `label`, so the kind does not change how a value
   * is written there. `people` stands for entries that pair a person with a relation.
   */
  kind: 'line' | 'text' | 'list' | 'people'
}

const line = (path: string, label: string): DetailsField => ({ path, label, kind: 'line' })
const text = (path: string, label: string): DetailsField => ({ path, label, kind: 'text' })
const list = (path: string, label: string): DetailsField => ({ path, label, kind: 'list' })

/**
 * Paths under `overview`, `world` and `camera` start at the whole record, those under
 * `characters`, `places` and `objects` at a single entry, so each list must be used with the
 * matching object. `path` is a plain string, and the compiler won't notice a misspelt one. Some
 * paths are also keys of `WRITTEN` in markdown.ts; rename them in both places, or the special
 * wording is lost. `satisfies` keeps the exact keys, which markdown.ts takes apart by name.
 */
export const DETAILS_FIELDS = {
  overview: [
    text('overview.premise', 'Prämisse'),
    line('overview.genre', 'Genre'),
    line('overview.tone', 'Ton'),
    line('overview.audience', 'Publikum'),
  ],
  world: [
    line('world.period', 'Zeit / Epoche'),
    line('world.year', 'Jahr'),
    text('world.place', 'Ort / Region'),
    text('world.technology', 'Technik'),
    text('world.society', 'Gesellschaft & Sitten'),
    line('world.language.name', 'Sprache des Videos'),
    text('world.language.register', 'Wie gesprochen wird'),
    line('world.language.addressForms', 'Anreden'),
    list('world.language.idioms', 'Redewendungen'),
  ],
  camera: [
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
  characters: [
    line('role', 'Rolle'),
    line('age', 'Alter'),
    text('appearance', 'Aussehen'),
    text('wardrobe', 'Kleidung'),
    line('voice.description', 'Stimme'),
    text('background', 'Hintergrund'),
    text('personality', 'Persönlichkeit'),
    text('temper', 'Temperament'),
    text('knowledge', 'Wissen'),
    list('skills', 'Fähigkeiten'),
    text('fears', 'Ängste'),
    text('goals', 'Ziele'),
    text('speech', 'Sprechweise'),
    list('catchphrases', 'Typische Sätze'),
    { path: 'relationships', label: 'Beziehungen', kind: 'people' },
  ],
  places: [
    text('description', 'Beschreibung'),
    list('anchors', 'Feste Details'),
    text('light', 'Licht'),
    text('ambience', 'Atmosphäre'),
  ],
  objects: [text('description', 'Beschreibung'), line('owner', 'Besitzer')],
} satisfies Record<string, readonly DetailsField[]>

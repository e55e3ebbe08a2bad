/*
 * Turns project details into German Markdown by collecting arrays of lines and joining them at the
 * end. The tables in `DETAILS_FIELDS` decide which facts appear and in what order, while `WRITTEN`
 * overrides the plain lookup for a few paths. The full text normalizes its input first, and the
 * prompt version shortens that text when it is too long. The digest of the latest events reuses
 * the same line builders but takes its record as it is, so it needs one already normalized.
 */
import { valueAtPath } from '@/common/project'
import { DETAILS_FIELDS, type DetailsField } from './fields'
import {
  DETAILS_KIND_LABELS,
  type DetailsCharacter,
  type DetailsObject,
  type DetailsPlace,
  normalizeProjectDetails,
  type ProjectDetails,
} from './record'

/**
 * Answers a list so that callers can spread it: a blank value adds no line at all. `fact('Genre',
 * ' Krimi ')` gives `- **Genre:** Krimi`, and `fact('Genre', ' ')` gives nothing.
 */
const fact = (label: string, value: string): string[] => {
  const trimmed = value.trim()
  return trimmed ? [`- **${label}:** ${trimmed}`] : []
}

/**
 * Empty parts go before joining, so no separator is left dangling: a voice with a provider but no
 * description starts with the provider, not with a dash.
 */
const joined = (separator: string, ...parts: string[]) => parts.filter(Boolean).join(separator)

type Entity = DetailsCharacter | DetailsPlace | DetailsObject

/** Texts of before a new name still say the old one. */
const identity = ({ id, formerNames, status: { state, since, note } }: Entity) => [
  ...fact('ID', id),
  ...fact('Hieß früher', formerNames.join(', ')),
  ...fact('Status', `${state}${since === null ? '' : ` (seit Folge ${since})`}${note && ` — ${note}`}`),
]

/** Where more than the words themselves belongs there. */
const WRITTEN: Readonly<Record<string, (record: never) => string>> = {
  'voice.description': ({ voice }: DetailsCharacter) =>
    joined(' — ', voice.description, voice.provider && joined(' · ', voice.provider, voice.voiceId)),
  // The quotes keep phrases apart, since a phrase may itself contain the comma that separates
  // them.
  catchphrases: ({ catchphrases }: DetailsCharacter) =>
    catchphrases.map((phrase) => `„${phrase}“`).join(', '),
  // These entries are objects, which the plain join in `factsOf` could not turn into readable
  // text.
  relationships: ({ relationships }: DetailsCharacter) =>
    relationships.map((other) => `${other.with}: ${other.relation}`).join('; '),
  'world.language.name': ({ world: { language } }: ProjectDetails) =>
    joined(' ', language.name, language.code && `(${language.code})`),
  'world.language.idioms': ({ world }: ProjectDetails) => world.language.idioms.join(', '),
}

/**
 * Only a path without an entry in `WRITTEN` falls through to the plain lookup; an empty string
 * from `WRITTEN` stands and yields no line. Wrapping and flattening lets texts and lists share one
 * join: `['a', 'b']` becomes "a; b". The cast to `never` switches off type checking, so the caller
 * must pair the record with its own fields.
 */
const factsOf = (record: object, fields: readonly DetailsField[]) =>
  fields.flatMap(({ path, label }) =>
    fact(label, WRITTEN[path]?.(record as never) ?? [valueAtPath(record, path)].flat().join('; ')),
  )

/**
 * Other states get no mark in the heading and show only in the status line.
 */
const MARKS: Readonly<Record<string, string>> = { tot: ' †', zerstört: ' (zerstört)' }

/**
 * The closing empty string separates this block from the next heading.
 */
const entityBlock = (entity: Entity, fields: readonly DetailsField[], withImages: boolean): string[] => [
  `### ${entity.name}${MARKS[entity.status.state] ?? ''}`,
  ...identity(entity),
  ...factsOf(entity, fields),
  ...fact('Zuerst in Folge', entity.firstEpisode ? String(entity.firstEpisode) : ''),
  ...fact('Bilder', withImages ? entity.images.join(', ') : ''),
  '',
]

const orElse = (lines: string[], none: string) => (lines.length > 0 ? lines : [none])

/**
 * Without a summary, `trimEnd` removes the blank left after the colon.
 */
const episodeLines = ({ episodes }: ProjectDetails) =>
  episodes.map(({ n, title, summary }) => `- **Folge ${n}${title && ` — ${title}`}:** ${summary}`.trimEnd())

const chronicleLines = ({ chronicle }: ProjectDetails) =>
  chronicle.map(
    ({ episode, what, subject, text }) =>
      `- ${episode === null ? '—' : `Folge ${episode}`} · **${what}**${subject && ` · ${subject}`}: ${text}`,
  )

/**
 * Threads that an episode has resolved are left out here, though the record keeps them.
 */
const threadLines = ({ openThreads }: ProjectDetails) =>
  openThreads
    .filter(({ resolvedIn }) => resolvedIn === null)
    .map(({ text, since }) => `- ${text}${since === null ? '' : ` (seit Folge ${since})`}`)

const { overview, world, camera, characters, places, objects } = DETAILS_FIELDS

/** The canon as people and language models read it. */
export function renderProjectDetailsMarkdown(value: unknown, { images = true } = {}): string {
  // Normalizing fills in whatever is absent, so a partial record such as `{ characters }` renders
  // too.
  const details = normalizeProjectDetails(value)
  const { rules } = details.world
  const blocks = (title: string, entries: readonly Entity[], fields: readonly DetailsField[]) => [
    title,
    '',
    ...orElse(
      entries.flatMap((entry) => entityBlock(entry, fields, images)),
      '_Noch keine._',
    ),
    '',
  ]
  // Blocks may leave several blank lines in a row, for example after the last entity. The final
  // replacement reduces three or more line breaks to two, also within the texts people wrote.
  return [
    `# ${details.title || 'Projekt'} — Projekt-Details`,
    '',
    `> ${DETAILS_KIND_LABELS[details.kind]}. Alles hier gilt für JEDES Video in diesem Ordner. Was hier steht, ist wahr; wer tot ist, bleibt tot, was zerstört ist, bleibt zerstört — außer die Chronik sagt etwas anderes.`,
    '',
    '## 1. Überblick',
    ...factsOf(details, overview),
    '',
    '## 2. Welt',
    ...factsOf(details, world),
    ...(rules.length > 0 ? ['', '**Regeln dieser Welt (Physik, Gesetze, Grenzen):**'] : []),
    ...rules.map((rule) => `- ${rule}`),
    '',
    ...blocks('## 3. Figuren', details.characters, characters),
    ...blocks('## 4. Orte', details.places, places),
    ...blocks('## 5. Objekte', details.objects, objects),
    '## 6. Kamera & Schnitt',
    ...factsOf(details, camera),
    ...fact('Quelle', details.cameraAndEditing.source),
    '',
    '## 7. Folgen',
    ...orElse(episodeLines(details), '_Noch keine._'),
    '',
    '## 8. Änderungen (Chronik)',
    ...orElse(chronicleLines(details), '_Noch nichts passiert._'),
    '',
    '## 9. Offene Fäden',
    ...orElse(threadLines(details), '_Keine._'),
    '',
  ]
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
}

export function projectDetailsForPrompt(details: unknown, { maxChars = 12_000 } = {}): string {
  const markdown = renderProjectDetailsMarkdown(details, { images: false })
  if (markdown.length <= maxChars) return markdown
  // The 200 characters held back leave room for the remark, so the result stays within the limit:
  // with 12,000 allowed, the first 11,800 are kept. `maxChars` must be at least 200, because
  // `slice` counts a negative end from the back.
  return `${markdown.slice(0, maxChars - 200)}\n\n_(gekürzt — die vollständige Fassung steht in PROJECT_DETAILS.md)_\n`
}

/** The latest that has happened, and what is still open: shortened details lose their end. */
export const latestProjectDetails = (details: ProjectDetails): string =>
  [
    ...episodeLines(details).slice(-5),
    ...chronicleLines(details).slice(-15),
    ...threadLines(details)
      .slice(-10)
      .map((line) => `${line} (offen)`),
  ].join('\n')

import {
  DETAILS_KIND_LABELS,
  type DetailsCharacter,
  type DetailsObject,
  type DetailsPlace,
  normalizeProjectDetails,
  type ProjectDetails,
} from './record'

const fact = (label: string, value: string): string[] => {
  const trimmed = value.trim()
  return trimmed ? [`- **${label}:** ${trimmed}`] : []
}

const joined = (separator: string, ...parts: string[]) => parts.filter(Boolean).join(separator)

type Entity = DetailsCharacter | DetailsPlace | DetailsObject

/** Texts of before a new name still say the old one. */
const identity = ({ id, formerNames, status: { state, since, note } }: Entity) => [
  ...fact('ID', id),
  ...fact('Hieß früher', formerNames.join(', ')),
  ...fact('Status', `${state}${since === null ? '' : ` (seit Folge ${since})`}${note && ` — ${note}`}`),
]

const appearance = ({ firstEpisode, images }: Entity, withImages: boolean) => [
  ...fact('Zuerst in Folge', firstEpisode ? String(firstEpisode) : ''),
  ...fact('Bilder', withImages ? images.join(', ') : ''),
  '',
]

function characterBlock(character: DetailsCharacter, withImages: boolean): string[] {
  const { voice, status } = character
  const speaker = voice.provider && joined(' · ', voice.provider, voice.voiceId)
  return [
    `### ${character.name}${status.state === 'tot' ? ' †' : ''}`,
    ...identity(character),
    ...fact('Rolle', character.role),
    ...fact('Alter', character.age),
    ...fact('Aussehen', character.appearance),
    ...fact('Kleidung', character.wardrobe),
    ...fact('Stimme', joined(' — ', voice.description, speaker)),
    ...fact('Hintergrund', character.background),
    ...fact('Persönlichkeit', character.personality),
    ...fact('Temperament', character.temper),
    ...fact('Wissen', character.knowledge),
    ...fact('Fähigkeiten', character.skills.join('; ')),
    ...fact('Ängste', character.fears),
    ...fact('Ziele', character.goals),
    ...fact('Sprechweise', character.speech),
    ...fact('Typische Sätze', character.catchphrases.map((phrase) => `„${phrase}“`).join(', ')),
    ...fact(
      'Beziehungen',
      character.relationships.map((other) => `${other.with}: ${other.relation}`).join('; '),
    ),
    ...appearance(character, withImages),
  ]
}

function thingBlock(thing: DetailsPlace | DetailsObject, withImages: boolean): string[] {
  const own =
    'owner' in thing
      ? fact('Besitzer', thing.owner)
      : [
          ...fact('Feste Details', thing.anchors.join('; ')),
          ...fact('Licht', thing.light),
          ...fact('Atmosphäre', thing.ambience),
        ]
  return [
    `### ${thing.name}${thing.status.state === 'zerstört' ? ' (zerstört)' : ''}`,
    ...identity(thing),
    ...fact('Beschreibung', thing.description),
    ...own,
    ...appearance(thing, withImages),
  ]
}

const blocks = <Item>(items: readonly Item[], block: (item: Item) => string[]) =>
  items.length > 0 ? items.flatMap(block) : ['_Noch keine._', '']

const orElse = (lines: string[], none: string) => (lines.length > 0 ? lines : [none])

function worldLines({ world }: ProjectDetails): string[] {
  const { language, rules } = world
  return [
    ...fact('Zeit / Epoche', world.period),
    ...fact('Jahr', world.year),
    ...fact('Ort / Region', world.place),
    ...fact('Technik', world.technology),
    ...fact('Gesellschaft & Sitten', world.society),
    ...fact('Sprache des Videos', joined(' ', language.name, language.code && `(${language.code})`)),
    ...fact('Wie gesprochen wird', language.register),
    ...fact('Anreden', language.addressForms),
    ...fact('Redewendungen', language.idioms.join(', ')),
    ...(rules.length > 0
      ? ['', '**Regeln dieser Welt (Physik, Gesetze, Grenzen):**', ...rules.map((rule) => `- ${rule}`)]
      : []),
  ]
}

const cameraLines = ({ cameraAndEditing: camera }: ProjectDetails): string[] => [
  ...fact('Kurz', camera.summary),
  ...fact('Kamerabewegungen', camera.cameraMoves),
  ...fact('Einstellungslängen', camera.shotLengths),
  ...fact('Schnittrhythmus', camera.cutRhythm),
  ...fact('Übergänge', camera.transitions),
  ...fact('Bildausschnitt', camera.framing),
  ...fact('Farbe & Look', camera.colour),
  ...fact('Text im Bild', camera.onScreenText),
  ...fact('Musik', camera.music),
  ...fact('Quelle', camera.source),
]

const episodeLines = ({ episodes }: ProjectDetails) =>
  episodes.map(({ n, title, summary }) => `- **Folge ${n}${title && ` — ${title}`}:** ${summary}`.trimEnd())

const chronicleLines = ({ chronicle }: ProjectDetails) =>
  chronicle.map(
    ({ episode, what, subject, text }) =>
      `- ${episode === null ? '—' : `Folge ${episode}`} · **${what}**${subject && ` · ${subject}`}: ${text}`,
  )

const threadLines = ({ openThreads }: ProjectDetails) =>
  openThreads
    .filter(({ resolvedIn }) => resolvedIn === null)
    .map(({ text, since }) => `- ${text}${since === null ? '' : ` (seit Folge ${since})`}`)

/** The canon as people and language models read it. */
export function renderProjectDetailsMarkdown(value: unknown, { images = true } = {}): string {
  const details = normalizeProjectDetails(value)
  const { overview } = details
  return [
    `# ${details.title || 'Projekt'} — Projekt-Details`,
    '',
    `> ${DETAILS_KIND_LABELS[details.kind]}. Alles hier gilt für JEDES Video in diesem Ordner. Was hier steht, ist wahr; wer tot ist, bleibt tot, was zerstört ist, bleibt zerstört — außer die Chronik sagt etwas anderes.`,
    '',
    '## 1. Überblick',
    ...fact('Prämisse', overview.premise),
    ...fact('Genre', overview.genre),
    ...fact('Ton', overview.tone),
    ...fact('Publikum', overview.audience),
    '',
    '## 2. Welt',
    ...worldLines(details),
    '',
    '## 3. Figuren',
    '',
    ...blocks(details.characters, (character) => characterBlock(character, images)),
    '## 4. Orte',
    '',
    ...blocks(details.places, (place) => thingBlock(place, images)),
    '## 5. Objekte',
    '',
    ...blocks(details.objects, (thing) => thingBlock(thing, images)),
    '## 6. Kamera & Schnitt',
    ...cameraLines(details),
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

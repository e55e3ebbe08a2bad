import { isRecord, listIn, textIn } from '@/common/basics'
import { type CraftOption, type CraftQuestion, NO_MUSIC } from '@/making/runs'
import type { CraftCatalog, CraftVoice } from './catalog'

export const CRAFT_KINDS = ['topic', 'voice', 'text_style', 'music'] as const
export type CraftDecision = (typeof CRAFT_KINDS)[number]
export type AskedQuestion = Partial<CraftQuestion> & { kind: CraftDecision }

const MOST_OPTIONS = 12
const GENDERS: Readonly<Record<string, string>> = { male: 'männlich', female: 'weiblich' }
/** Kinds of fonts, as the model calls them and as people do. */
const FONT_KINDS: Readonly<Record<string, string>> = {
  'sans-serif': 'ohne Serifen',
  serif: 'mit Serifen',
  display: 'für Titel',
  handwritten: 'Handschrift',
  monospace: 'feste Breite',
}
const USUAL_QUESTIONS: Readonly<Record<CraftDecision, string>> = {
  topic: 'Worum soll es im Video gehen?',
  voice: 'Welche Stimme soll sprechen?',
  text_style: 'Wie soll der Text im Video aussehen?',
  music: 'Welche Musik soll darunter laufen?',
}
/** Percent of the picture's height. */
const TEXT_SIZE_SLIDER = { min: 2, max: 14, step: 0.5, value: 5 }

/** The choices that a model gives, each as a record or as its words alone. */
export const optionsIn = (given: unknown): CraftOption[] =>
  listIn(given)
    .map((option, index) => ({
      id: `o${index + 1}`,
      label: textIn(isRecord(option) ? option.label : option),
      detail: textIn(isRecord(option) && option.detail),
    }))
    .filter(({ label }) => label !== '')

/** What the model has named, as far as it exists. */
function named<Entry extends { id: string }>(ids: unknown, entries: readonly Entry[]): Entry[] {
  const wanted = [...new Set(listIn(ids))]
  return wanted.flatMap((id) => entries.find((entry) => entry.id === id) ?? [])
}

const voiceOption = ({ id, name, gender, accent, languages, provider, voice }: CraftVoice): CraftOption => ({
  id,
  label: name,
  detail: [GENDERS[gender], accent, languages.join(', ')].filter(Boolean).join(' · '),
  sample: { provider, voice, voiceId: id },
})

type Plan = Record<string, unknown>

interface Shown {
  catalog: CraftCatalog
  /** A picture behind the text. */
  frame: string | null
}

const BUILDERS: Readonly<Record<CraftDecision, (plan: Plan, shown: Shown) => Partial<CraftQuestion>>> = {
  topic: ({ options }) => ({ options: optionsIn(options).slice(0, MOST_OPTIONS), freeText: true }),
  voice: ({ ids }, { catalog }) => ({ options: named(ids, catalog.voices).map(voiceOption) }),
  text_style: ({ ids, sample }, { catalog, frame }) => ({
    options: named(ids, catalog.fonts).map(({ id, name, group, family }) => ({
      id,
      label: name,
      detail: FONT_KINDS[group] ?? group,
      fontFamily: family,
    })),
    controls: [
      { id: 'size', type: 'slider', label: 'Größe', ...TEXT_SIZE_SLIDER },
      { id: 'bold', type: 'toggle', label: 'Fett', value: true },
      { id: 'outline', type: 'toggle', label: 'Kontur', value: true },
    ],
    preview: {
      type: 'text_on_scene',
      text: textIn(sample) || 'So sieht der Text aus',
      frame,
      position: { x: 0.5, y: 0.82 },
    },
  }),
  music({ options }) {
    const kinds = optionsIn(options)
      .slice(0, MOST_OPTIONS)
      .map((option) => ({ ...option, label: option.label.split(/\s+/)[0]! }))
    return { options: kinds.length > 0 ? [...kinds, NO_MUSIC] : [], freeText: true }
  },
}

/** A question for each decision that the model calls open and has choices for. */
export const buildCraftQuestions = (
  plan: object | null,
  asks: Readonly<Record<CraftDecision, boolean>>,
  shown: Shown,
): AskedQuestion[] =>
  CRAFT_KINDS.flatMap((kind) => {
    const part = (plan as Plan | null)?.[kind]
    if (!isRecord(part) || part.open !== true || !asks[kind]) return []
    const built = BUILDERS[kind](part, shown)
    const [first] = built.options ?? []
    if (!first) return []
    return [{ ...built, kind, question: textIn(part.question) || USUAL_QUESTIONS[kind], suggested: first.id }]
  })

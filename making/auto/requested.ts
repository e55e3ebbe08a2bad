import type { EditorState } from '@/common/project'
import { getLanguage, SCRIPT_LANGUAGES } from '@/common/speech'
import { wantsOtherVoice } from '@/common/voices'
import { type AutoBrief, DEFAULT_AUTO_BRIEF, SHORTEST_FILM_S } from './brief'
import { requestedKind } from './kind'
import { namedLength } from './length'
import { inOneLine } from './oneLine'
import { settledShape } from './shape'

const FILM =
  '[\\p{L}\\d-]*(?:clip|video|film|spot|reel|short|trailer|werbung|doku|vlog|tiktok|story|movie|ad)s?(?!\\p{L})'
const alone = (words: string) => `(?<![\\p{L}\\d:])(?:${words})(?![\\p{L}\\d:])`
/** "Doch wieder …", "Mach ihn …" */
const BEFORE =
  '(?:bitte|please|doch|lieber|jetzt|wieder|nur|und|and|zwar|dann|ach|nein|nee|no|kannst du|mache?|make|ihn|es|it|alles|das ganze|den film|das video)'
/** Between two marks, or where the request begins or ends. */
const clause = (words: string) =>
  `(?<=^|[.,;:!?(\\n–—]\\s*)(?:${BEFORE}\\s+)*(?:${words})(?=\\s*(?:$|[.,;!?)\\n–—]|(?:für|for|bitte|please|und|and|machen)(?!\\p{L})))`
/** What is ordered comes first; then the request says what it is about, and where that happens. */
const ORDERED =
  '(?<=^(?:(?!(?:über|about|von|of|auf|on|nach|zu|bei|in|der|die|wie)\\s)[\\p{L}\\d,-]+\\s+){0,6})'
const found = (...ways: string[]) => {
  const pattern = new RegExp(ways.join('|'), 'iu')
  return (request: string) => pattern.test(request)
}

/** What "vertikal" or "Reel" say of a film, and not of what happens in it. */
const SHAPES: readonly (readonly [string, (request: string) => boolean])[] = [
  [
    '9:16',
    found(
      alone('(?:im\\s+)?hochformat|hochkant(?:e[nrms]?)?|9:16'),
      `${alone('vertikale?[nrms]?|vertical|upright')}[\\s-]+${FILM}`,
      clause('vertikal|vertical|upright'),
      `${alone('(?:für|for)\\s+(?:tiktok|(?:insta(?:gram)?[\\s-])?reels?|(?:youtube[\\s-])?shorts)')}(?!-)`,
      `${alone('als\\s+(?:tiktok|(?:insta(?:gram)?[\\s-])?(?:reel|story)|(?:youtube[\\s-])?short)')}(?!-)`,
      // "Reise-Reel aus Lissabon", "Mach ein lustiges TikTok über Bananen"
      `${ORDERED}(?:[\\p{L}\\d]+-)*(?:reel|tiktok|(?:youtube|yt)[\\s-]short|insta(?:gram)?[\\s-]story)(?:-video|-clip)?(?![\\p{L}\\d-])`,
    ),
  ],
  [
    '16:9',
    found(
      alone('(?:im\\s+)?querformat|16:9'),
      `${alone('horizontale?[nrms]?')}[\\s-]+${FILM}`,
      clause('quer|horizontal|landscape'),
    ),
  ],
  [
    '1:1',
    found(
      `${alone('quadratische?[nrms]?|square')}[\\s-]+${FILM}`,
      clause('quadratisch|square|1:1'),
      alone('(?:im\\s+)?(?:format\\s+1:1|quadratischen format)'),
    ),
  ],
]

const SUBTITLES = 'untertiteln?|subtitles|captions'
const hasSubtitles = found(
  alone(`(?:mit|with|inklusive|inkl\\.)\\s+(?:\\p{L}+\\s+){0,4}(?:${SUBTITLES})`),
  clause(`(?:\\p{L}+e\\s+)?(?:${SUBTITLES})(?:\\s+dazu|:?\\s+ja)?`),
)
const hasNone = found(
  alone(`(?:ohne|keine|without|no)\\s+(?:${SUBTITLES})`),
  clause(`(?:${SUBTITLES}):?\\s+(?:nein|aus|no)`),
)

const IN_GERMAN: Readonly<Record<string, string>> = {
  de: 'deutsch',
  en: 'englisch',
  es: 'spanisch',
  fr: 'französisch',
  it: 'italienisch',
  pt: 'portugiesisch',
  nl: 'niederländisch',
  pl: 'polnisch',
  tr: 'türkisch',
}
/** "Rezept für Pfannkuchen auf Englisch", "Erkläre Magneten auf Englisch" */
const TOLD = `(?:${FILM}|\\p{L}*(?:rezept|tutorial|geschichte|märchen|serie|folge)(?!\\p{L})|^(?:erklär|erzähl|zeig)\\p{L}*)`
/** What else is said of a film, before its language and behind it. */
const BESIDE = '\\d+\\s*\\p{L}+|(?:im\\s+)?(?:hoch|quer)format|hochkant|vertikal|mit\\s+untertiteln'
const MORE = `(?=\\s*(?:$|[.,;:!?)\\n–—]|(?:${BESIDE}|über|about|bitte|please|mit|with|ohne|without|und|and|für|for|machen)(?!\\p{L})))`
const SPEAKER = 'sprecher(?:in)?|erzähler(?:in)?|stimme|sprache|ton'
const SAYS = '(?<=(?:^|[.,;:!?(–—])\\s*(?:(?:änder|stell|wechsl)\\p{L}*\\s+)?(?:(?:der|die|das)\\s+)?)'
/** "Die Mondlandung auf Englisch", but not "Lea singt auf Englisch" */
const TITLE =
  /^(?!(?:\p{L}+\s+)?(?:Untert|T)itel)(?:(?:[Dd](?:er|ie|as)|[Ee]ine?)\s+)?(?:\p{Lu}[\p{L}-]*\s+){1,3}$/u
const IDS = new Map(
  SCRIPT_LANGUAGES.flatMap(({ id, name }) => [[IN_GERMAN[id]!, id] as const, [name.toLowerCase(), id]]),
)
const LANGUAGE = `(?:${[...IDS.keys()].join('|')})`
const languageIn = (said: string) => IDS.get(new RegExp(LANGUAGE, 'iu').exec(said)![0].toLowerCase())!
const SPOKEN = `(?:(?:auf|in)\\s+${LANGUAGE}|in\\s+${LANGUAGE}er\\s+sprache|mit\\s+${LANGUAGE}e[mnr]\\s+(?:stimme|sprecher|ton)(?:in)?)`
const SAID = new RegExp(
  [
    `(?<=(?:^|[.,;:!?(\\n–—])\\s*(?:(?:${BEFORE}|${BESIDE})\\s+)*)(?:${SPOKEN}|(?:sprache|language):?\\s+${LANGUAGE})${MORE}`,
    // Not "ein Junge, der auf Englisch träumt".
    `(?<=(?<!\\p{L})${TOLD}[^.,;:!?\\n]*\\s)${SPOKEN}${MORE}`,
    `${ORDERED}${LANGUAGE}(?:sprachig)?e[nrms]?\\s+${FILM}`,
    // "Der Sprecher soll Englisch sprechen", "Englische Stimme bitte", "Es soll auf Englisch sein"
    `${SAYS}(?:${SPEAKER}):?\\s+(?:(?:soll|bitte|ist|auf)\\s+)*${LANGUAGE}(?:\\s+(?:sein|sprechen|reden))?${MORE}`,
    `${SAYS}${LANGUAGE}e[rs]?\\s+(?:${SPEAKER})${MORE}`,
    `${SAYS}(?:es|er|alles|video|film)\\s+soll\\s+auf\\s+${LANGUAGE}(?:\\s+sein)?${MORE}`,
  ].join('|'),
  'giu',
)
/** "Ein Film über Wale, Englisch, 1 Minute", but not "Werbung für mein Restaurant, italienisch, gemütlich" */
const AS_WORD = new RegExp(
  `(?:(?<=${TOLD}[^:]*[,.(]\\s*)${LANGUAGE}|(?<=^(?:\\p{L}+\\s+){0,2}\\p{L}+(?:,\\s*(?:${BESIDE}))*\\s*[,.(]\\s*)(?:englisch|english))(?=\\s*(?:$|[.,;)]))`,
  'giu',
)
const AT_END = new RegExp(`auf\\s+${LANGUAGE}(?=\\s*(?:$|[.,;!]))`, 'giu')

/** The only language that a request orders; who names several tells of them. */
function languageOf(request: string): string | undefined {
  const words = [...request.matchAll(AS_WORD)].map(([word]) => word)
  const titled = [...request.matchAll(AT_END)].filter(({ index }) => TITLE.test(request.slice(0, index)))
  const named = [
    ...[...request.matchAll(SAID), ...titled].map(([said]) => languageIn(said)),
    ...(new Set(words.map(languageIn)).size === 1 ? words : [])
      .filter((word) => languageIn(word) === 'en' || /^\p{Lu}/u.test(word))
      .map(languageIn),
  ]
  return new Set(named).size === 1 ? named[0] : undefined
}

/** "Make a video about whales": whoever orders a film in a language wants it told in that. */
const WRITTEN: readonly (readonly [string, (request: string) => boolean])[] = [
  [
    'en',
    found(
      '^(?:please\\s+)?(?:make|create|produce|generate|explain|tell|show|write)\\s+(?:(?:me|us)\\s+)?(?:an?|the|my|our|how|why|what)\\s',
      '^(?:(?:can|could)\\s+you|i\\s+(?:want|need|would\\s+like))\\s',
      '^an?\\s+(?:[a-z-]+\\s+){0,3}(?:video|film|movie|clip|story)\\s+(?:about|of|on|for|with)\\s',
    ),
  ],
  [
    'fr',
    found(
      '^(?:fais|faites|crée|créez|explique|raconte|montre)(?:-moi)?\\s+(?:une?|les?|la|comment|pourquoi)\\s',
    ),
  ],
  ['es', found('^(?:haz|hazme|explica|cuenta|muestra)\\s+(?:una?|los|las|la|el|cómo|por qué)\\s')],
  ['it', found('^(?:fai|fammi|spiega|racconta|mostra)\\s+(?:una?|gli|le|il|la|come|perché)\\s')],
]

/** The only one that a request names; who names several tells of them. */
const only = (
  list: readonly (readonly [string, (request: string) => boolean])[],
  request: string,
): string | undefined => {
  const [first, ...others] = list.filter(([, isSaid]) => isSaid(request))
  return others.length === 0 ? first?.[0] : undefined
}

/** "Nicht im Hochformat", "not in English" */
const REFUSED = /(?<!\p{L})(?:nicht|kein\p{L}*|not|no)\s+(?:(?:im|in|auf|als)\s+)?\S+/giu

/** What a request itself says of the order's fields. */
function requested(request: string): Partial<AutoBrief> {
  const seconds = namedLength(request)
  const listed = inOneLine(request)
  const wanted = listed.replace(REFUSED, ' ')
  const ratioId = only(SHAPES, wanted)
  const language = languageOf(wanted)
  const subtitles = hasNone(listed) ? false : hasSubtitles(listed) || undefined
  return {
    ...(seconds !== null && { targetSeconds: Math.max(seconds, SHORTEST_FILM_S) }),
    ...(ratioId && { ratioId }),
    ...(subtitles !== undefined && { subtitles }),
    ...(language && { language }),
  }
}

/**
 * The order as its request words it, for the project that it goes into. What was chosen in the form for this very
 * film stays.
 */
export function asRequested(brief: AutoBrief, request: string, project?: EditorState): AutoBrief {
  const { fields = [], request: ordered = request } = brief.chosen ?? {}
  const chosen = ordered === request ? fields : []
  // Who has set another shape than the usual one wants that, also beside other clips.
  const settled = brief.ratioId === DEFAULT_AUTO_BRIEF.ratioId ? settledShape(project) : {}
  const text = request.normalize('NFC')
  const language = brief.language === DEFAULT_AUTO_BRIEF.language && only(WRITTEN, text)
  const written = language ? { language } : {}
  const videoTypeId = requestedKind(text, brief)
  const kind = videoTypeId ? { videoTypeId } : {}
  const said = Object.entries({ ...written, ...kind, ...requested(text), ...settled }).filter(
    ([field]) => !chosen.includes(field as keyof AutoBrief),
  )
  const order: AutoBrief = { ...brief, ...Object.fromEntries(said) }
  // Videos that come along leave it so.
  order.chosen = { fields: [...chosen, ...said.map(([field]) => field as keyof AutoBrief)] }
  const isSpokenOtherwise =
    getLanguage(order.language) !== getLanguage(brief.language) || wantsOtherVoice(text)
  return isSpokenOtherwise && !chosen.includes('voiceId')
    ? { ...order, voiceId: null, voiceProvider: null }
    : order
}

import { inOneLine } from './oneLine'

/** Less is no length of a film. */
const SHORTEST_S = 5
const LONGEST_S = 600

const IN_WORDS: readonly (readonly [number, string])[] = [
  [0.5, 'halbe half'],
  [1, 'a an one ein eine einer einem eines'],
  [1.5, 'anderthalb eineinhalb'],
  [2, 'zwei two'],
  [2.5, 'zweieinhalb'],
  [3, 'drei three'],
  [4, 'vier four'],
  [5, 'fünf five'],
  [10, 'zehn ten'],
  [15, 'fünfzehn fifteen'],
  [20, 'zwanzig twenty'],
  [30, 'dreißig thirty'],
  [40, 'vierzig forty'],
  [45, 'fünfundvierzig'],
  [50, 'fünfzig fifty'],
  [60, 'sechzig sixty'],
  [90, 'neunzig ninety'],
]
const NUMBERS = new Map(IN_WORDS.flatMap(([number, words]) => words.split(' ').map((word) => [word, number])))
const NUMBER = `\\d+(?:[.,]\\d+)?|${[...NUMBERS.keys()].join('|')}`
const SECONDS = 's|sek\\.?|sekunden?|sekündig\\p{L}*|seconds?|secs?'
const MINUTES = 'min\\.?|minuten?|minütig\\p{L}*|minutes?|mins?'
const alone = (pattern: string) => new RegExp(`(?<![\\p{L}\\d]|\\d[.,:])${pattern}(?![\\p{L}\\d])`, 'giu')
/** "15-30 Sekunden": their middle is meant as well. */
const RANGE = alone(
  `(${NUMBER})\\s*(?:-|–|bis(?:\\s+zu)?|to)\\s*(${NUMBER})(?=[\\s-]*(?:${MINUTES}|${SECONDS})(?!\\p{L}))`,
)
/** "2 Minuten 30 Sekunden", "eine halbe Minute", "45-sekündig"; "1:30", but not the shape of a phone. */
const TIMES = alone(
  `(?:(?:eine[rn]?\\s+(?=halbe))?(${NUMBER})[\\s-]*(?:${MINUTES})(?:\\s+(?:und\\s+|and\\s+)?(${NUMBER})[\\s-]*(?:${SECONDS}))?|(${NUMBER})[\\s-]*(?:${SECONDS})|(?!9:16)(\\d{1,2}):([0-5]\\d)(?:\\s*(?:${MINUTES}))?)`,
)

const numberOf = (text = '0') => NUMBERS.get(text.toLowerCase()) ?? Number(text.replace(',', '.'))

/** The request with each time as "⟦seconds⟧"; one of minutes alone has an "m" before them. */
const withTimes = (request: string) =>
  inOneLine(
    request.replace(RANGE, (_, least: string, most: string) => `${(numberOf(least) + numberOf(most)) / 2}`),
  ).replace(
    TIMES,
    (_, minutes?: string, more?: string, seconds?: string, before?: string, after?: string) => {
      const total = 60 * numberOf(minutes ?? before) + numberOf(more ?? seconds ?? after)
      return `⟦${minutes && !more ? 'm' : ''}${Math.round(total)}⟧`
    },
  )

const TIME = '⟦m?(\\d+)⟧'
const ABOUT =
  '(?:(?:so|ca\\.?|circa|etwa|ungefähr|rund|genau|maximal|max\\.?|höchstens|about|around|exactly)\\s+){0,2}'
const STORY = '(?:geschichte|märchen|doku(?:mentation)?|documentary|(?<!\\p{L})(?:story|folge))'
const FILM = `\\p{L}*(?:clips?|videos?|films?|filme?|spots?|reels?|shorts?|trailers?|werbung|ads?|vlog|tutorial|serie|${STORY})(?![\\p{L}\\d]|\\s+\\d)`
const TELL =
  '(?:erklär|erzähl|zeig|stell|fass|beschreib|präsentier|explain|tell|show|describe|present|sum)\\p{L}*'
/** "Mach ihn …", "Lieber nur …", "… reichen auch" */
const SMALL = [
  '(?:bitte|please|doch|lieber|nur|only|wieder|jetzt|auf|mal|ca\\.?|etwa|ungefähr|maximal|höchstens|so|eher|auch|rather|just',
  'ich|will|möchte|er|es|ihn|it|kannst|du|mache?|machen|make|(?:ver)?kürzen?|verlängern?|shorten|to',
  'soll|sollte|schneide?|daraus|draus|lang|long|sein|dauern|gehen|reich(?:t|en)|genüg(?:t|en)|is|are|enough)(?![\\p{L}\\d])',
].join('|')
/** "Und nur …", "Länger, …" and "… wären besser", but not "… kürzer" */
const BEFORE = `(?:(?:${SMALL}|(?:und|aber|dann|okay|ok|gerne?|hätte|länger|kürzer|and|but|then)(?![\\p{L}\\d]))[\\s,:]+)`
const AFTER = `(?:\\s+(?:${SMALL}|(?:wäre|wären|besser|sind|genug|better)(?![\\p{L}\\d])))`
const LONG = '\\s+(?:lang|long|dauern|gehen)(?!\\p{L})'

/** "Die letzten 30 Sekunden" happen in a story. */
const NOT_LONG =
  'letzten|ersten|nächsten|alle|nach|für|seit|um|über|in|unter|von|vor|bis|zu|jede|last|first|next|for|after|every|within'

/** What else is said of a film. */
const BESIDE =
  '(?:auf\\s+\\p{L}+sch|(?:im\\s+)?(?:hoch|quer)format|hochkant|vertikal|(?:mit|ohne)\\s+(?:\\p{L}+\\s+)?(?:untertitel|musik|ton|sprecher)|für\\s+(?:insta|tiktok|youtube))'
const ENDS = `(?=\\s*(?:$|[.!,;–—]|bitte|${BESIDE}))`

/** The first clause, with its dates. */
const WITHIN = '(?:[^.,:;!?(–—⟦]|\\d\\.)*'

/** The ways in which a request says how long the film is to be; a time in its story is none. */
const WAYS = [
  `${TIME}[\\s-]+(?:(?:langer?s?|long)[\\s-]+)?(?:(?!(?:im|in|ins|vom|zum|der|des|the)\\s)\\p{L}+\\s+)?${FILM}`,
  `${FILM}\\s+(?:von|mit|of|with)\\s+${ABOUT}${TIME}`,
  `${FILM}(?:\\s+\\p{L}+){0,3}\\s+${ABOUT}${TIME}${LONG}`,
  `${TELL}(?:\\s+\\p{L}+){0,3}\\s+in\\s+${ABOUT}${TIME}`,
  `(?:länge|dauer|length|duration)\\s*(?::|von|of|auf)?\\s*${ABOUT}${TIME}`,
  `${FILM}\\s*\\(${ABOUT}${TIME}`,
  `in\\s+${ABOUT}${TIME}\\s+(?:erklärt|erzählt|explained|told)`,
  `(?<=^\\s*)${ABOUT}${TIME},?\\s+(?:über|about)\\s`,
  `${FILM}\\s+${ABOUT}${TIME}\\s+(?:für|über|for|about)\\s`,
  // "Ein Video über Wale, zwei Minuten"
  `(?<=^[^.⟦]*${FILM}(?:[^.:⟦]|:\\d)*[,;(–—]\\s*)${ABOUT}${TIME}(?=\\)?[.!]?\\s*$|,\\s*(?:mit|ohne|im|auf|für)\\s)`,
  // "Wie entsteht ein Gewitter? 1 Minute, für Kinder"
  `(?<=\\?\\s*)${ABOUT}${TIME}(?=\\s*(?:$|[.,;!)]))`,
  // "Ein Video über Wale, 2 Minuten, auf Englisch"
  `(?<=^${WITHIN}${FILM}${WITHIN}[.,;!(–—]\\s*)${ABOUT}${TIME}(?=\\s*(?:$|[.,;!)–—]))`,
  // "Die Mondlandung, auf Englisch, 2 Minuten"
  `(?<=^${WITHIN}(?:,\\s*${BESIDE})*,\\s*)${ABOUT}${TIME}(?=[.!]?\\s*$|,\\s*${BESIDE})`,
  `(?:nicht\\s+(?:länger|mehr)\\s+als|no\\s+longer\\s+than)\\s+${TIME}`,
  `(?<=^|[.,;:(–—]\\s*)${ABOUT}${TIME}\\s+(?:lang|long)(?=\\s*(?:$|[.,;!)–—]))`,
  // "… es soll 30 Sekunden dauern", "Ein Video über Wale, das 30 Sekunden geht", "… mit 30 Sekunden Länge"
  `(?:es|das|er)\\s+(?:soll|sollte|darf)\\s+(?:nur\\s+)?${ABOUT}${TIME}\\s+(?:lang\\s+)?(?:dauern|sein)(?!\\p{L})`,
  `(?<=(?:video|clip)[^.:⟦]*)das\\s+${ABOUT}${TIME}\\s+(?:dauert|geht|lang ist)(?!\\p{L})`,
  `${TIME}\\s+(?:(?:spiel|lauf)?(?:länge|dauer)|(?:spiel|lauf)zeit)(?!\\p{L})`,
  // "Mach einen Film über Wale in 90 Sekunden", "Kurzes Video über Wale 15 Sekunden"
  `(?<=^${WITHIN}(?:(?<!rezept-?|koch-?|back-?)(?:video|film|clip)|${STORY}|(?<!\\p{L})(?:erzähl|erklär|tell|explain)\\p{L}*\\s)${WITHIN}\\s)in\\s+${ABOUT}${TIME}${ENDS}`,
  `(?<=^${WITHIN}${FILM}${WITHIN}\\s)(?<!(?:${NOT_LONG})\\s+)⟦(\\d+)⟧${ENDS}`,
  // "Ein Video über Hunde 2min"
  `(?<=^${WITHIN}(?:video|film|clip|doku)\\s+(?:über|about)\\s${WITHIN}\\s)(?<!(?:${NOT_LONG}|die|meine|unsere|\\p{L}+sten)\\s+)${TIME}${ENDS}`,
  // What changes the order of a film that was stopped
  `(?:mach|make)\\s+(?:ihn|es|it)\\s+(?:(?:bitte|nur|doch|lieber|just|only)\\s+)*${ABOUT}${TIME}${LONG}`,
  `(?:kürz|verlänger)e?\\s+(?:(?:de[nr]|das|es|ihn|alles|ganze|bitte|film|video|clip|doch)\\s+){0,4}auf\\s+${TIME}`,
  `(?<=^|[.,;–—]\\s*|\\s(?:und|and)\\s+)(?:${SMALL}\\s+)*⟦(\\d+)⟧${ENDS}`,
  `(?<=^\\s*)${BEFORE}+${TIME}${AFTER}*(?=\\s*(?:$|[.,;!?–—]))`,
  `(?<=^\\s*)${TIME}${AFTER}*(?=[.!?]?\\s*$)`,
].map((way) => new RegExp(`(?<![\\p{L}\\d])${way}`, 'giu'))

/** How long a film is to be, in seconds, where its request says so; null for none, and for several. */
export function namedLength(request: string): number | null {
  const told = withTimes(request)
  if (!told.includes('⟦')) return null
  const named = WAYS.flatMap((way) => [...told.matchAll(way)].map(([, seconds]) => Number(seconds)))
  const [first, ...others] = new Set(named)
  return first && others.length === 0 && first >= SHORTEST_S && first <= LONGEST_S ? first : null
}

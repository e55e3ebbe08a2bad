import { DEFAULT_VIDEO_TYPE_ID, videoTypeById } from '@/common/generation'

const LEAD =
  '(?:(?:bitte|please|jetzt|und|and|doch|lieber|ja|nein|ok(?:ay)?|hallo|hi|kannst du|könntest du|can you|could you)[\\s,!]+)*'
const ORDERS =
  '(?:(?:mach|erstell|produzier|dreh|generier|erzeug|schreib|erzähl|zeig)(?:e|en|t)?|make|create|produce|write|tell|(?:ich|wir|i|we)\\s+(?:möchten?|wollen|will|brauchen?|bräuchten?|hätten?|want|need|would like))'
const ONE = '(?:eine?[nrms]?|mein\\p{L}*|unser\\p{L}*|an?|my|our)'
const NONE = 'ohne|kein\\p{L}*|nicht|no|not|without'
/** "Erstelle für meinen Salon in Köln einen", "Eine kurze, lustige", "15 Sekunden": none says what a film is about. */
const BEFORE = [
  `${ORDERS}\\s+(?:(?!(?:über|about|von|of|wie|how|der|dem|wo|where|that|who|${NONE})\\s)[^\\s.:;!?]+\\s+){0,8}?`,
  `(?:${ONE}\\s+)?(?:(?!(?:${ONE}|der|die|das|the|${NONE})\\s)(?:[\\p{L}\\d-]*(?:e[nrms]?|\\d|s)|short|funny),?\\s+){0,4}?`,
].join('|')

const FILM = '(?:video|film|clip|reel|spot|short|tiktok)'
const NAMES: readonly (readonly [videoTypeId: string, names: string])[] = [
  [
    'advert',
    `(?:fernseh|kino|tv-?|radio|online)?werbung|(?:werbe|image|promo)-?${FILM}|produkt(?:vorstellung|präsentation|-?${FILM})|(?:product\\s+)?(?:ad|advert|advertisement|commercial)`,
  ],
  ['explain', `erklär-?${FILM}|explainer(?:\\s+video)?`],
  [
    'lesson',
    `(?:koch|back|rezept|lern|lehr)-?${FILM}|(?:koch|back)?rezept|tutorial(?:-?${FILM})?|anleitung|(?:recipe|cooking|how-to)\\s+video`,
  ],
  ['naturedoc', `(?:natur|tier)(?:-?doku(?:mentation)?|-?${FILM})|(?:nature|wildlife)\\s+documentary`],
  ['doc', 'doku(?:mentation|mentarfilm)?|documentary'],
  ['vlog', `vlog(?:-?${FILM})?`],
  ['news', `nachrichten(?:beitrag|sendung|-?${FILM})?|news\\s+report`],
  ['travel', `(?:reise|urlaubs)-?${FILM}|travel\\s+(?:film|video|reel)`],
  ['story', '(?:kurz|gutenacht|gute-nacht-)?geschichte|märchen|kurzfilm|story|fairy\\s?tale'],
]
const NAMED = NAMES.map(([id, names]) => {
  const name = `(?:[\\p{L}\\d]+-)*(?:${names})(?![\\p{L}\\d-])`
  const asOne = `(?<!\\p{L})(?:als|as)\\s+(?:${ONE}\\s+)?${name}(?=\\s*(?:$|[.,;!?\\n–—]|(?:über|für|about|for)\\s))`
  return [id, new RegExp(`^${LEAD}(?:${BEFORE})${name}|${asOne}`, 'iu')] as const
})

/** They want to know something, and name no kind of film. */
const ASKED = [
  [
    'lesson',
    '(?:(?:zeig|erklär)\\p{L}*\\s[^.:;!?]*)?wie\\s+(?:\\p{L}+\\s+)?man\\s|(?:show\\s[^.:;!?]*)?how\\s+to\\s',
  ],
  [
    'explain',
    '(?:erklär\\p{L}*|explain)\\s+(?!(?:es|auch|noch|it)\\s)|(?:warum|wieso|weshalb|wie|why|how)\\s[^.!?]*\\?|[^.!?]*\\s(?:erklärt|explained)\\s*(?:$|[.:!])|(?:[^.!?]*\\s)?wie\\s(?:[^.!?]*\\s)?(?:funktionier|entsteh)t',
  ],
].map(([id, said]) => [id!, new RegExp(`^${LEAD}(?:${said})`, 'iu')] as const)

/** The kind of film that a request asks for, where another one was set; null where it leaves that. */
export function requestedKind(request: string, current: string): string | null {
  const idIn = (list: typeof NAMED) => list.find(([, pattern]) => pattern.test(request))?.[0]
  const id = idIn(NAMED) ?? (current === DEFAULT_VIDEO_TYPE_ID ? idIn(ASKED) : undefined)
  // A series tells a story, too.
  const isSaid = id === undefined || id === current || (id === 'story' && videoTypeById(current).dialogue)
  return isSaid ? null : id
}

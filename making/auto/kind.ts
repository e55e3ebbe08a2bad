import { DEFAULT_VIDEO_TYPE_ID, videoTypeById } from '@/common/generation'
import type { AutoBrief } from './brief'

const ASKS = '(?:kannst|könntest|würdest|can|could)\\s+(?:du|you)'
const ORDERS = `(?:(?:mach|erstell|produzier|dreh|generier|erzeug|schreib|erzähl|zeig)(?:e|en|t)?|make|create|produce|write|tell|${ASKS}|(?:ich|wir|i|we)\\s+(?:möchten?|wollen|will|würden?|brauchen?|bräuchten?|hätten?|want|need|would like))`
/** "Hallo, …", "Kannst du mir bitte …" */
const LEAD = `(?:(?:\\p{L}+\\s+)?\\p{L}+[,!]\\s+(?=${ORDERS}\\s))?(?:(?:bitte|please|jetzt|und|and|noch|doch|lieber|ja|nein|ok(?:ay)?|hallo|hi|hey|mal|mir|uns|me|us|${ASKS})[\\s,!]+){0,5}`
const ONE = '(?:eine?[nrms]?|mein\\p{L}*|unser\\p{L}*|an?|my|our)'
const NONE = 'ohne|kein\\p{L}*|nicht|no|not|without'
/** "Erstelle für meinen Salon in Köln einen", "Eine kurze, lustige", "15 Sekunden": none says what a film is about. */
const BEFORE = [
  `${ORDERS}\\s+(?:(?!(?:über|about|von|of|wie|how|der|dem|wo|where|that|who|${NONE})\\s)[^\\s.:;!?]+\\s+){0,8}?`,
  `(?:${ONE}\\s+)?(?:(?!(?:${ONE}|der|die|das|the|${NONE})\\s)(?:[\\p{L}\\d-]*(?:e[nrms]?|\\d|s)|sek\\.?|min\\.?|short|funny),?\\s+){0,4}?`,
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
  ['series', '(?:mini|web|krimi|comedy)?serie(?!\\s+(?:von|of)\\s)|sitcom'],
  ['story', '(?:kurz|gutenacht|gute-nacht-)?geschichte|märchen|kurzfilm|story|fairy\\s?tale'],
]
const NAMED = NAMES.map(([id, names]) => {
  // "Mach die Geschichte trauriger": the one that was ordered.
  const name = `(?<!(?:die|das|the)\\s)(?:[\\p{L}\\d]+-)*(?:${names})(?![\\p{L}\\d-])`
  const asOne = `(?<!\\p{L})(?:als|as)\\s+(?:${ONE}\\s+)?${name}(?=\\s*(?:$|[.,;!?\\n–—]|(?:über|für|about|for)\\s))`
  return [id, new RegExp(`^${LEAD}(?:${BEFORE})${name}|${asOne}`, 'iu')] as const
})

/** "Mach ein Video darüber, wie man …", but not "… über einen Vater, der zeigt, wie man …" */
const NO_STORY = '(?!(?<!\\p{L})(?:über|about|von|of)\\s|,\\s+(?:der|die|wo|who)\\s+(?!zeigt|erklärt))'

/** What people say without the name of a kind; whoever has set one may mean that just as well. */
const ASKED = [
  [
    'series',
    `(?:${ORDERS}\\s+(?:(?:mir|uns|bitte|jetzt|noch|me|us)\\s+)*)?(?:(?:die|the|${ONE})\\s+)?(?:(?:erste|zweite|dritte|nächste|neue|weitere|first|next|new|\\d+\\.)\\s+(?:folge|episode)|(?:folge|episode)(?:\\s+\\d+|\\s*(?:$|[.,:!])))(?![\\p{L}-])`,
  ],
  [
    'lesson',
    `(?:(?:${ORDERS}|erklär\\p{L}*|show|explain|(?:${BEFORE})(?:erklär-?)?${FILM})(?:${NO_STORY}[^.:;!?])*[\\s,])?(?:wie\\s+(?:\\p{L}+\\s+)?man|how\\s+to)\\s`,
  ],
  [
    'explain',
    '(?:erklär\\p{L}*|explain)\\s+(?!(?:es|auch|noch|it)\\s)|(?:warum|wieso|weshalb|wie|why|how)\\s[^.!?]*\\?|[^.!?]*\\s(?:erklärt|explained)\\s*(?:$|[.:!])|(?:[^.!?]{0,80}\\s)?wie\\s(?:[^.!?]{0,80}\\s)?(?:funktionier|entsteh)(?:t|en)',
  ],
].map(([id, said]) => [id!, new RegExp(`^${LEAD}(?:${said})`, 'iu')] as const)

/** The kind of film that a request asks for, where another one was set; null where it leaves that. */
export function requestedKind(
  request: string,
  { videoTypeId, projectFolder, prompt }: Pick<AutoBrief, 'videoTypeId' | 'projectFolder' | 'prompt'>,
): string | null {
  const idIn = (list: typeof NAMED) => list.find(([, pattern]) => pattern.test(request))?.[0]
  // The films of a folder are of one kind, and "Wie wäre es mit einer Katze?" changes the order of before.
  const isOpen = videoTypeId === DEFAULT_VIDEO_TYPE_ID && !projectFolder && !prompt
  const id = idIn(NAMED) ?? (isOpen ? idIn(ASKED) : undefined)
  // A series tells a story, too.
  const isSaid = id === videoTypeId || (id === 'story' && videoTypeById(videoTypeId).dialogue)
  return id === undefined || isSaid ? null : id
}

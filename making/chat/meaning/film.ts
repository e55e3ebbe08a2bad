import { asksForChange, editsVideos, laysClip } from './edit'
import {
  clausesOf,
  GOAL,
  MAKE,
  NOT,
  PLACE,
  pattern,
  type Said,
  SPOT,
  sentencesOf,
  THE_FILM,
  verbs,
  WANT,
  words,
} from './words'

const KIND =
  '[\\p{L}\\d-]*(?:video|film|clip|spot|trailer|reel|short|doku|dokumentation|vlog|geschichte|tutorial|werbung|movie|story)s?'
const LINKS = words(
  'über|zu|zum|zur|in|im|am|an|auf|mit|für|von|den|dem|der|die',
  'das|on|to|the|of|for|with',
)
const ONE = `(?:${words('eine?[nrms]?', '’?n(?:en?)?', 'an?', 'another', 'one more')}|${words('neue[nrs]?', 'weitere[nrs]?')})`
const one = (kind: string) => `${ONE}\\s+(?:(?!${LINKS})[\\p{L}\\d-]+,?\\s+){0,4}?${kind}(?![\\p{L}\\p{N}_-])`
const A_FILM = one(KIND)
/** Words that begin what a film is about. */
const ABOUT = `(?:[^.]{0,40}?\\s${words(
  'über|zu|zum|zur|von(?!\\s+\\d)|vom|für|mit|in dem|in der|wie|about|of',
  'on|for|with|where',
)}|\\s*:)`

/** "Kannst du für meine Oma …" */
const FOR = '(?:(?:für|for)\\s+(?:\\p{L}+\\s+){1,2}?)?'

const ORDERS = [
  `^${MAKE}\\s+(?:\\p{L}+\\s+){0,3}?${A_FILM}${ABOUT}`,
  `^${verbs('schreib')}\\s+(?:\\p{L}+\\s+){0,3}?${one('(?:\\p{L}*geschichte|märchen|story)')}${ABOUT}`,
  `^${WANT}\\s+(?:\\p{L}+\\s+){0,3}?${A_FILM}${ABOUT}`,
  `^${FOR}${A_FILM}${ABOUT}`,
  `^${KIND}(?:\\s+${words('über', 'zum', 'zur', 'zu', 'für', 'about', 'for')}|\\s*:)`,
].map((order) => pattern(order))

/** "Mach die nächste Folge", "Episode 2: Der Wal kommt zurück" */
const NEXT_EPISODE = pattern(
  `^(?:${MAKE}\\s+)?(?:${words('mir|uns|bitte|jetzt|noch|mal|please', 'die|den|eine?', 'the|an?')}\\s+)*(?:${words(
    '(?:nächste|neue|weitere|zweite|dritte|vierte|fünfte|next|another|second|third|\\d+\\.)\\s+(?:folge|episode)',
    '(?:folge|episode)\\s+\\d+',
    '(?:noch\\s+)?eine\\s+(?:folge|episode)',
    'fortsetzung|sequel',
  )})(?:\\s+${words('machen|erstellen|drehen|bitte|please')})*(?=\\s*(?:$|[.!?:,–—]|${words('über|mit|in der|wo|about|with')}))`,
)

/** "Ein Video über den Titel" lies over it. */
const OVERLAID = pattern(
  `^\\s*${words('den', 'die', 'das', 'the')}\\s+${words('titel', 'text', 'clip', 'spur', 'untertitel', 'track', 'title')}`,
)
const IS_NONE = pattern(NOT, PLACE)
/** "Mach daraus einen Clip für TikTok": of what is there. */
const OF_IT = pattern(words('daraus', 'draus', 'hieraus'), `${words('davon')}\\s*$`)
/** "Ein Video mit anderer Musik" is the same one, changed. */
const CHANGED = pattern(
  `${words('mit', 'with')}\\s+(?:${words('eine[rmn]?', 'an?')}\\s+)?${words(
    'ander\\p{L}*|besser\\p{L}*|mehr|weniger|größer\\p{L}*|kleiner\\p{L}*|lauter\\p{L}*|leiser\\p{L}*',
    'another|different|better|more|less|bigger|smaller',
  )}`,
  `${words('fehlt')}(?:\\s+${words('noch', 'mir', 'da', 'hier')})*[\\s.!]*$`,
)

const EXTRA = `(?:${words('de[nrm]|die|das|the')}\\s+)?(?:(?!${LINKS}|${words('und', 'and')})[\\p{L}-]+\\s+){0,2}${words(
  '\\p{L}*musik|ton|sound|(?:unter)?titeln?|text(?:en)?|logo|sprecher(?:in)?|\\p{L}*stimme|übergängen|effekten',
  '\\d+ ?(?:sekunden?|minuten?|szenen|p|mb|fps)|happy[ -]end|zeitlupe|zeitraffer|kapiteln',
  'schnitten|\\p{L}*highlights|stellen|szenen|momenten|intro|outro|abspann',
  'music|subtitles|captions|titles?|voice(?:over)?|effects|transitions',
)}`
const EQUIPPED = `${words('mit', 'with')}\\s+${EXTRA}(?:(?:,|\\s+${words('und', 'and', 'mit', 'with')})\\s+${EXTRA})*`
/** "Mach ein Reel für Instagram, 15 Sekunden, mit den besten Szenen" */
const HAS_NO_SUBJECT = pattern(
  `^\\s*${GOAL}(?:[\\s,]+(?:${EQUIPPED}|${words('aus', 'from')}\\s+${EXTRA}|${words(
    'bitte|please|(?:im )?(?:hoch|quer)format|hochkant|vertikal|in (?:4k|hd)|auf \\p{L}+sch',
    '(?:(?:von|in|mit|höchstens|maximal)\\s+)*\\d+[\\s-]*(?:s|sek|sekunden?|min|minuten?|seconds?|minutes?)',
  )}|(?:${words('und|and')}\\s+)?(?:${words('eine?[nrs]?|one')}\\s+)?${words('für|for')}\\s+${GOAL}))*[\\s.!?]*$`,
)
/** "Ein Video über Instagram" has that for its subject. */
const SAYS_ABOUT = pattern(`${words('über', 'about')}$`)
const IS_THE_FILM = pattern(`^\\s*${THE_FILM}[\\s.!?]*$`)
/** "Ein Video mit ruhiger Musik und Untertiteln" says nothing of what it is about. */
const IS_EQUIPPED = pattern(
  `^${EQUIPPED}(?:\\s+${words('bitte|please|dazu|drunter|drin|auf \\p{L}+sch', SPOT)})*[\\s.!?]*$`,
)
/** "Einen Clip von einem Hund für den Schluss": it goes into the film that is there. */
const IS_PLACED = pattern(
  `(?:${SPOT}(?:\\s+(?:und|and)\\s+\\d+)?|${words('(?:dazu|drin|rein)(?: haben| machen| nehmen)?')})[\\s.!?]*$`,
)

/** "Video zu dunkel", "Film: Titel größer", "Video für Oma speichern": the one that is there. */
const NAMED = pattern(`^${words('video', 'film', 'clip')}`)
const TOO = `${words('zu', 'too')}\\s+${words(
  'dunkel|hell|lang|kurz|laut|leise|schnell|langsam|groß|klein|blass|bunt|unscharf|langweilig',
  'dark|bright|long|short|loud|quiet|fast|slow|big|small|boring',
)}`
const isTooMuch = pattern(TOO)
/** "Ein Video über Wale habe ich schon", "Film über Wale exportieren", "Ein Video über Wale?", "Werbung für …: Preis falsch" */
const IS_THERE = pattern(
  `${words('hab(?:e|en)?\\s+(?:ich|wir)', 'gibt\\s+es')}\\s+(?:\\p{L}+\\s+)?${words('schon', 'bereits')}`,
  `^(?:${ONE}\\s+)?${KIND}\\s[^]*${words('ist', 'wäre', 'war')}\\s+(?:mir\\s+)?${words('schon', 'zu', 'besser', 'leider')}`,
  `^${KIND}\\s[^]*(?:${words(
    'löschen|entfernen|exportieren|speichern|umbenennen|öffnen|kürzen|wiederholen|abspielen|anschauen|ansehen|durchgehen',
    '(?:he)?runterladen|hochladen|verschicken|kürzer|länger|leiser|lauter|heller|dunkler|schneller|langsamer',
  )}|${TOO})[\\s.!]*$`,
  `^(?:${ONE}\\s+)?${KIND}\\s[^:]*\\?$`,
  `^${KIND}\\s[^:]*:\\s[^]*${words('falsch', 'falsch geschrieben')}[\\s.!]*$`,
)

const IS_ABOUT = pattern(words('über', 'about'))
/** "Danke, ein tolles Video über Wale!" */
const PRAISED = pattern(
  `^${ONE}\\s+${words('(?:toll|schön|super|klasse|wunderbar|gut|gelungen|cool)\\p{L}*', 'great|nice|lovely')}\\s`,
)
const IS_PRAISE = pattern(
  `^(?![^]*${words('bitte', 'please')})[^]*(?:!\\s*$|${words('danke|dank|gemacht|geworden|gelungen|thanks')})`,
)

const isOfThis = (text: string) =>
  CHANGED.test(text) || (NAMED.test(text) && (isTooMuch.test(text) || asksForChange(text)))

function orders({ text, isPolite }: Said, bringsVideos: boolean): boolean {
  const episode = NEXT_EPISODE.exec(text)?.[0]
  if (episode && (isPolite || !text.endsWith('?'))) return !asksForChange(text.slice(episode.length))
  if (!isPolite && IS_THERE.test(text)) return false
  if (!bringsVideos && editsVideos(text)) return false
  if ((isOfThis(text) || IS_PLACED.test(text)) && !IS_ABOUT.test(text)) return false
  return ORDERS.some((order) => {
    const found = order.exec(text)?.[0]
    if (found === undefined || IS_NONE.test(found)) return false
    const rest = text.slice(found.length)
    const isOpen =
      (SAYS_ABOUT.test(found) ? IS_THE_FILM : HAS_NO_SUBJECT).test(rest) ||
      IS_EQUIPPED.test(text.slice(found.search(/\S+$/)))
    return !OVERLAID.test(rest) && (bringsVideos || !isOpen)
  })
}

/** "Mach mir ein kurzes Video über Wale": a whole film, from nothing. */
export function asksForFilm(text: string, { bringsVideos = false } = {}): boolean {
  if (laysClip(text)) return false
  if (IS_PRAISE.test(text) && sentencesOf(text).some((sentence) => PRAISED.test(sentence.text))) return false
  return (
    (bringsVideos || !OF_IT.test(clausesOf(text)[0]?.text ?? '')) &&
    sentencesOf(text).some((sentence) => orders(sentence, bringsVideos))
  )
}

const GENERATED = pattern(
  '(?<!\\p{L})generier',
  words('(?:ki|ai)[- ]video', 'neue[sn]?\\s+(?:video)?material', 'neue aufnahmen', 'text[- ]to[- ]video'),
  words('from scratch', 'von grund auf'),
)
/** Whether somebody who has videos wants new pictures all the same. */
export const asksForGeneratedFootage = (text: string): boolean => GENERATED.test(text)

/** Alternatives that stand as words of their own. */
export const words = (...alternatives: string[]) =>
  `(?<![\\p{L}\\p{N}_])(?:${alternatives.join('|')})(?![\\p{L}\\p{N}_])`

/** The forms in which people ask: "leg", "lege", "legt", "legen". "Legende" is none of them. */
export const verbs = (...stems: string[]) => words(`(?:${stems.join('|')})(?:e|t|en|n|st)?`)

export const pattern = (...alternatives: string[]) => new RegExp(alternatives.join('|'), 'iu')

/** To make a picture or a film anew, and not to change one. */
export const MAKE = verbs(
  'mach|erstell|produzier|dreh|generier|erzeug|bau|render|zeichne?|erzähl',
  'make|create|produce|generate|render',
)

export const WANT = words(
  '(?:ich|wir|i|we)\\s+(?:möchten?|wollen|will|brauchen?|bräuchten?|hätten?|wünschen?|want|need|would like)',
)

export const NOT = words('nicht', 'nichts', 'kein\\p{L}*', 'nie', 'not', 'no', 'never', "don['’]?t")

/** What a film consists of for those who edit it. */
export const PART = words(
  'musik|ton|sound|lautstärke|titel|text|untertitel|schrift|stimme|sprecher',
  'übergang|übergänge|kontrast|helligkeit|sättigung|farben?|tempo|geschwindigkeit',
  'clips?|szenen?|schnitte?|spur|logo|effekte?|pausen?|hintergrundmusik|format',
  'music|titles?|subtitles?|captions?|volume|contrast|scenes?',
)

/** One clip of a film, as the chat counts them. */
export const NUMBERED = words('(?:clip|szene|bild|shot|scene)\\s*\\d+')

/** Where something goes that is put into a film. */
export const SPOT = words(
  '(?:am|ans|zum|an den|an das|für den|für das|fürs|at the|to the|for the)\\s+(?:ende|anfang|schluss|beginn|intro|outro|end|start|beginning)',
  '(?:an|bei|ab|nach|vor|at|after|before)\\s+(?:sekunde|minute|second)\\s+\\d+[\\d:,.]*',
  `(?:nach|vor|hinter|zwischen|after|before|between)\\s+${NUMBERED}`,
)

/** Somebody who names a place of the timeline wants something to change there. */
export const PLACE = words(
  SPOT,
  '\\p{L}*spur',
  'tracks?|hier|here|timeline|zeitleiste|an (?:dieser|der) stelle',
  '(?:bei|ab|nach|vor|um|at|after|before)\\s+\\d+[\\d:,.]*',
  '\\d+:\\d\\d',
)

const THIS = words(
  'de[nrms]|das|die|(?:vo|zu|i|a|bei)m|diese[nrms]?',
  'unser\\p{L}*|mein\\p{L}*|the|this|these|my',
)
/** The film that is there, or a part of it. */
export const THE_FILM = `${THIS}\\s+(?:\\p{L}+e[nr]?\\s+)?${words('films?', 'videos?', 'clips?', 'movie', 'projekts?', 'project')}`

const SITE = words('insta(?:gram)?', 'tiktok', 'youtube', 'whatsapp', 'facebook', 'linkedin')
/** "Für Instagram", "zum Film": where a film goes or what it is made of, and nothing that it is about. */
export const GOAL = `(?:${THE_FILM}|(?:${words('mein\\p{L}*|unser\\p{L}*|de[nr]|die|das', 'my|our|the')}\\s+)?(?:${SITE}[\\s-]+)?${words(
  ...['film', 'video', 'clip', 'reels?', 'shorts?', 'story', 'stories', 'status', 'download'],
  ...['kanal', 'profil', 'handy', 'web(?:seite|site)', 'homepage', 'channel', 'phone'],
)}|${SITE})`
export const NO_SUBJECT = `${GOAL}(?:\\s+${words('bitte', 'please')})?[\\s.!?]*$`

const POLITE = new RegExp(
  `^${words('kannst', 'könntest', 'könnt', 'könnten', 'würdest', 'magst', 'can', 'could', 'would')}\\s+${words('du', 'sie', 'ihr', 'wir', 'you', 'we')}\\s+(?:${words('bitte', 'mir', 'uns', 'mal', 'danach', 'jetzt', 'please')}\\s+)*`,
  'iu',
)
const LEAD = new RegExp(
  `^(?:${words(
    'bitte|please|jetzt|und|aber|dann|danach|nun|also|noch|okay|ok',
    'danke|super|toll|prima|gut|hallo|ja|nein|als nächstes|and|then|now',
    'ach|oh|hm+|äh+|moment|stopp?|sorry|doch|lieber|actually',
    'anschließend|hinterher|wenn\\s[^,]{1,40}\\sfertig(?:\\sist)?',
  )}[\\s,.!:–-]+)+`,
  'iu',
)

export interface Said {
  /** Without the words before what is wanted. */
  text: string
  /** "Kannst du …?" asks for the thing itself. */
  isPolite: boolean
}

function said(part: string): Said {
  const text = part.trim().replace(LEAD, '')
  return { text: text.replace(POLITE, '').replace(LEAD, ''), isPolite: POLITE.test(text) }
}

export const sentencesOf = (text: string): Said[] =>
  text
    .split(/(?<=[.!?])\s+|\n+/u)
    .filter((part) => part.trim())
    .map(said)

/** Verbs stand at the start of a clause, or at its end. */
export const clausesOf = (text: string): Said[] =>
  text
    .split(/[,;:!?\n–]+|\.(?=\s|$)|\s(?:und|and)\s/iu)
    .filter((part) => part.trim())
    .map(said)

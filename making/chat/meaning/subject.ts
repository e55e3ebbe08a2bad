import { isScript } from './edit'
import { NO_SUBJECT, PART, pattern, type Said, SPOT, sentencesOf, THE_FILM, words } from './words'

/** How people begin who say what a film is to be about. */
const TOPIC = pattern(
  `^${words('der|die|das|eine?|zwei|drei|vier|fünf|sieben|alle|mein\\p{L}*|unser\\p{L}*', 'the|an?|two|three|my|our')}\\s(?!${words('minuten?|sekunden?|minutes?|seconds?')})`,
  `^${words('es war einmal|es gibt|stell dir|stellt euch|thema', 'once upon|there (?:is|was)|imagine')}`,
  `^${words('erklär\\p{L}*|erzähl\\p{L}*|beschreib\\p{L}*', 'explain|tell|describe')}\\s`,
  `^${words('zeige?|show')}\\s[^]*${words('wie|warum|was', 'how|why|what')}\\s`,
  // "Rom an einem Tag", "Produktvorstellung für meine neue Kollektion"
  `^[\\p{L}-]+(?:\\s+(?:und|and)\\s+[\\p{L}-]+)?\\s+${words('an|in|aus|für|von|ohne|of|from|for|without')}\\s`,
)
/** "Wie Bienen Honig machen", but not "wie mache ich das" */
const TELLS_HOW = /^(?:[Ww]ie|[Ww]arum|[Ww]ieso)\s(?:man|eine?|\p{Lu}\p{L}+)\s/u

const PARTS = 'anfang|beginn|intro|ende|schluss'
const THERE = words(
  'der|die|das|es|alles|da|hier|ich|mir|mein\\p{L}*|unser\\p{L}*|irgend\\p{L}*|vorne|hinten',
  `(?:(?:am|beim|im)\\s+)?(?:${PARTS})|the|it|this|my|i`,
)
const SEEMS = words(
  'ist|sind|wirk(?:t|en)|sieht[^]*\\saus|sehen[^]*\\saus|kling(?:t|en)|pass(?:t|en)|stimm(?:t|en)',
  'gef[äa]ll(?:t|en)|finde(?:st)?|mag|fehl(?:t|en)|stör(?:t|en)|dauer[tn]|ruckel[tn]|wackel[tn]',
  'komm(?:t|en)\\s+zu|(?:könnt|sollt)en?|is|are|looks?|sounds?|feels?|like|love|could|should',
)
/** "Der Anfang gefällt mir nicht", "Die langweiligen Stellen raus", "Ein Logo unten rechts" */
const OF_CLIPS = pattern(
  `^${THERE}\\s+(?:[\\p{L}\\d]+\\s+){0,3}?${SEEMS}`,
  `${words('für|zum?|vom?|von|aus|mit|auf|for|of|from|with')}\\s+${NO_SUBJECT}`,
  words(
    'ein (?:bisschen|wenig|paar|tick)|das ganze|das beste|draus|soll|sollen|muss|zuerst|zuletzt',
    'clips?|aufnahmen?|stellen?|momente?n?|[\\p{L}-]*highlights?[\\p{L}-]*|ausschnitte?|bilder|fotos|abspann|vorspann|zeitlupe|emojis?|blende',
    'an? (?:bit|little)|footage|recordings?|shots?|photos|parts?|fade',
  ),
  `${SPOT}[\\s.!?]*$`,
  `^(?:${words('der|die|das|eine?')}\\s+)?(?:\\p{L}+e[rns]?\\s+)?${words('hintergrund|(?:unter)?titel|schriftzug|bauchbinde')}(?:\\s|[.!?]*$)`,
  `${words(
    'raus|weg|rein|dazu|drunter|drüber|drauf|dran|vorne|hinten|oben|unten|rechts|links|unscharf|schwarzweiß',
    '\\p{L}+(?:schneiden|fügen|blenden|setzen|legen|drehen)',
  )}[\\s.!]*$`,
)
/** "Das Rauschen entfernen", "Der Himmel blauer", "Die Katze schwarz" */
const CHANGED =
  /^(?:[Dd](?:er|ie|as)|[Mm]eine?|[Uu]nsere?)\s(?:(?:.*\s)?\p{Ll}+(?:en|er|eln|ern)|\p{Lu}\p{L}+\s\p{Ll}+(?<!t))[\s.!]*$/u
const THE = `(?:${words('der|die|das|eine?[nmrs]?|mein\\p{L}*|unser\\p{L}*', 'the|an?|my|our')}\\s+)?`
/** "Auf Englisch", "mit einer Männerstimme" */
const MADE_SO = words(
  '(?:auf|in) (?:deutsch|englisch|französisch|spanisch|italienisch|türkisch|polnisch|english|german)',
  'im (?:hoch|quer)format|in (?:4k|hd|farbe)|(?:von|in) \\S+ (?:sekunden?|minuten?)',
  'mit (?:\\S+ ){0,2}(?:\\p{L}*(?:stimme|musik)|humor|happy[ -]end)|bitte|please',
)
/** "Eine Männerstimme bitte", "Das billigste Modell", "Erzähl es lustiger": how a film is made and told. */
const OF_ITS_MAKING = pattern(
  `^${THE}(?:\\p{L}+(?:e[nrs]?|st|er)\\s+)?${words(
    '\\p{L}*(?:stimme|musik|modell|format)|(?:sprecher|erzähler)(?:in)?|(?:happy[ -])?end(?:e|ing)?|stil|look|anbieter',
    'voice|music|narrator|style|format|(?:cheaper|better|other|different) model',
    '(?:kurz|trick|zeichentrick|[\\d-]+(?:sekunden|minuten))?-?(?:film|video)',
  )}(?:\\s+${MADE_SO})*[\\s.!]*$`,
  `^${words('das gleiche|dasselbe|noch ?mal|eine? andere[nrs]?', 'the same')}`,
  `^${words('erzähl\\p{L}*|erklär\\p{L}*|beschreib\\p{L}*', 'explain|tell')}\\s+(?:${words('es|ihn|sie', 'it')}|${words('die geschichte')}\\s+(?!${words('von|vom|über|des|der|eine[rs]')}))`,
  `^${words('die', 'the')}\\s+${words('geschichte|handlung', 'story')}\\s+${words('spielt|endet|beginnt', 'ends|starts|begins')}`,
  `^${THE}[\\p{L}-]+\\s+heißt\\s+(?:${words('übrigens|aber|jetzt')}\\s+)?\\S+[\\s.!]*$`,
  `^${words('es gibt|there (?:is|are)|zeige?|show')}\\s+${words('auch|noch', 'also')}`,
  `${words('als\\s+(?:sprecher|erzähler)(?:in)?', 'auch', 'besser', 'weniger', 'mehr', 'reich(?:t|en)', 'genüg(?:t|en)', 'too')}[\\s.!]*$`,
)

const SHORT = 6
const NAMED = pattern(PART, THE_FILM)
const isBrief = (text: string) => text.split(/\s+/).length <= SHORT && NAMED.test(text)

const isOfClips = ({ text, isPolite }: Said): boolean =>
  isPolite || isBrief(text) || OF_CLIPS.test(text) || OF_ITS_MAKING.test(text) || CHANGED.test(text)

/** Whoever tells a story says as much. */
const STORY_SENTENCES = 3

/**
 * Whether a message says what a film could be about, where clips lie that it may mean just as well. The assistant
 * answers all others.
 */
export function namesSubject(text: string): boolean {
  const sentences = sentencesOf(text.normalize('NFC'))
  const [first] = sentences
  const isTopic = first && (TOPIC.test(first.text) || TELLS_HOW.test(first.text)) && !isOfClips(first)
  if (isScript(text) || isTopic) return true
  return sentences.filter((sentence) => !isOfClips(sentence)).length >= STORY_SENTENCES
}

/** "Doch lieber nicht" */
const NOT_NOW = `\\s+(?:${words('doch')}\\s+)?${words('nicht|später|morgen', 'not|later')}[\\s.!]*$`
const INSTEAD = pattern(
  `^(?:\\p{L}+[\\s,]+)?${words('lieber', 'stattdessen', 'instead', 'rather')}(?!${NOT_NOW})`,
  words('statt', 'anstatt', 'instead of'),
)
/** "Lieber eine Katze", "Ein Fuchs statt eines Hundes": of a film that was ordered before. */
export const isInstead = (text: string): boolean => INSTEAD.test(text.trim().split(/(?<=[.!?])\s/u)[0] ?? '')

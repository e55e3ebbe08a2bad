import { asksForChange } from './edit'
import { MAKE, NOT, PART, pattern, sentencesOf, words } from './words'

const KIND_WORDS = words(
  'danke|dank|vielen|dir|sehr|so|schön|toll|super|prima|klasse|perfekt',
  'wunderbar|genial|cool|stark|gut|gute|arbeit|gefällt|mir|das|es|ist|war',
  'wirklich|richtig|ganz|geworden|sieht|aus|passt|für|alles|und|der|film',
  'gemacht|hast|du|echt|voll|mega|top|klappt|freut|mich|lieb|von',
  'video|ja|nein|ok|okay|hallo|hi|hey|moin|guten (?:morgen|tag|abend)|stopp?|halt|warte|fertig',
  'ich|habe|eine|frage|brauche|hilf|test|los|servus|was|wie|kostet|teuer|geht|s|kann',
  'hilfe|abbrechen|abbruch|bitte|noch ?mal|neu|help|cancel|again|please',
  '(?:von|auf|ganz) (?:vorne?|anfang)|fang(?:e|en)?|anfangen|an|einmal|erneut|versuch(?:e|en)?|probier(?:e|en)?',
  'noch ein|wiederhol(?:e|en)?|(?:neuer|zweiter) versuch|retry|try|start over|once more',
  'wow|hammer|hm+|naja|schade|oje|langweilig|schrecklich|(?:schön|toll|gut)e[nrs]?|ein|musik|schnitt|anfang',
  'thanks|thank|you|great|nice|perfect|looks|it|is|the|love|i|yes|hello',
  "merci|c[’']est|beaucoup|gracias|muchas|grazie|mille|obrigad[oa]|bedankt|teşekkürler|dziękuję|спасибо",
)
const PRAISE = new RegExp(
  `^(?=[^])[\\s\\p{Extended_Pictographic}\\uFE0F]*(?:${KIND_WORDS}[\\s,.!?:)’'\\p{Extended_Pictographic}\\uFE0F]*)*$`,
  'iu',
)
const ASKED = words('warum|wieso|weshalb|wie|was|wer|wo|wann|woher|why|how|what|who')
const REFUSAL = pattern(
  `^${words('warte', 'vergiss', 'wait', 'forget', 'lass\\s+(?:mal|gut|(?:es|das)\\s+(?:mit|sein|bleiben|lieber))')}(?:\\s|$)`,
  `^(?!${ASKED})(?:(?:${MAKE}|${words('ich', 'wir', 'i')})\\s+)?(?:[\\p{L}\\d]+\\s+){0,3}?${NOT}`,
)
/** "Zwei Schwestern erben eine Bäckerei. Keine Musik.": how a film is to be, and no refusal of it. */
const MANNER = pattern(
  `^${words('kein\\p{L}*', 'no')}\\s+(?:\\p{L}+\\s+)?${PART}`,
  `^${words('nicht', 'not')}\\s+${words('zu', 'so', 'too')}\\s`,
)

/** A question of the world can be what a film is about; one with these words is meant for the assistant. */
const OF_HERE = words(
  'du|dir|dich|dein\\p{L}*|ich|mir|mich|wir|man|hier|das|es|you|i|it',
  'film\\p{L}*|videos?|clips?|szenen?|titel|untertitel|musik|projekt\\p{L}*|export\\p{L}*',
  'fertig|folgen?|episoden?|this|elevenlabs|jamendo|comfyui|gateway',
  // "Was ist passiert?", but not "Was ist 1989 in Berlin passiert?"
  '(?:ist|war)\\s+(?:(?:denn|da|jetzt)\\s+)*(?:passiert|los|schief\\p{L}+)(?=\\s*\\?)',
)
const isOfHere = pattern(OF_HERE)
const isSubject = pattern(`^${ASKED}`)

const PLAIN_ANSWER = pattern(`^${words('ja|nein|ok|okay|yes|no')}`)

/** Thanks, praise and questions are no answer to what somebody was asked; "Nein" and "Keine Musik" are. */
export function isAside(text: string): boolean {
  const said = text.trim()
  if (PRAISE.test(said)) return !PLAIN_ANSWER.test(said)
  return said.endsWith('?') && isTalk(said)
}

/** Thanks, praise, questions and "nicht": they are answered, and order nothing. */
export function isTalk(text: string): boolean {
  if (PRAISE.test(text.trim())) return true
  const sentences = sentencesOf(text)
  if (sentences.some(({ text: said }, index) => REFUSAL.test(said) && !(index > 0 && MANNER.test(said))))
    return true
  const last = sentences.at(-1)
  if (!last?.text.endsWith('?')) return false
  if (last.isPolite) return !asksForChange(text)
  return !isSubject.test(last.text) || isOfHere.test(last.text)
}

import { isOfHere } from './talk'
import {
  MAKE,
  NO_SUBJECT,
  PART,
  PLACE,
  pattern,
  type Said,
  SPOT,
  sentencesOf,
  THE_FILM,
  words,
} from './words'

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
const REMARK = pattern(
  `^(?:${words('leider|nur|auch|irgendwie')}\\s+)*${THERE}\\s+(?:[\\p{L}\\d]+\\s+){0,3}?${SEEMS}`,
  `^${words('(?:leider|nur|irgendwie|gefällt|gefallen|finde|mag|fehlt|looks|sounds)')}\\s`,
  `^${words('man')}\\s+${words('versteht|hört|sieht|erkennt')}`,
  `^(?:${words('viel|etwas|noch|much')}\\s+)*${words('zu|too')}\\s+\\p{L}+[\\s.!]*$`,
  `^(?:${words('mache?|etwas|noch|mal|viel|ein bisschen')}\\s+)+\\p{L}+er(?:\\s+bitte)?[\\s.!]*$`,
  `^${words('ist|sind|hast|geht|kann|passt|stimmt')}\\s+${words('du|man|das|es|die|der')}`,
  `^${PLACE}`,
  `^(?:${MAKE}|${words('ich|wir|für|for|thanks?|what an?|i')})\\s[^]*${THE_FILM}`,
  `^${words('thanks?', 'merci', 'gracias', 'grazie', 'what an?')}[\\s,]`,
  `${words('clips?|szenen?|aufnahmen?|videos?|films?')}\\s[^]*${SPOT}[\\s.!?]*$`,
  `${words('für|zum?|vom?|von|aus|mit|auf|for|of|from|with')}\\s+${NO_SUBJECT}`,
)
const ASKS = pattern(`^${words('wie|was|wo|wann|warum|how|what|why')}\\s+(?:\\p{L}+\\s+)?${SEEMS}`)
const namesPart = pattern(words(PARTS))

const SHORT = 6
/** "Fröhlichere Musik", "Baisse la musique", "Auf 15 Sekunden kürzen" */
const BRIEF = pattern(
  PART,
  THE_FILM,
  words(
    'kürzen|umwandeln|noch ?mal|neu machen|das ganze|soll|sollen|statt \\d+|mp4|gif',
    'musique|música|musica|muziek|muzyk\\p{L}*|müzi\\p{L}+|музык\\p{L}+|volumen|voix|voz|voce|голос',
    'sous-titres?|subtítulos?|sottotitoli|ondertitels?|napisy|altyazı\\p{L}*|субтитр\\p{L}*|titres?|títulos?|titol[oi]',
  ),
  `^(?:\\S+\\s+)?${words('hochformat|querformat|\\d+:\\d+')}(?:\\s+\\S+)?$`,
)
const isBrief = (text: string) => text.trim().split(/\s+/).length <= SHORT && BRIEF.test(text.trim())

const isOne = ({ text, isPolite }: Said): boolean =>
  isPolite || REMARK.test(text) || (ASKS.test(text) && (isOfHere.test(text) || namesPart.test(text)))

/** "Der Anfang gefällt mir nicht": said of clips that lie there. Where none do, it can be what a film is about. */
export function isRemark(text: string): boolean {
  const said = text.normalize('NFC')
  if (isBrief(said)) return true
  const sentences = sentencesOf(said)
  // Whoever tells a story says more.
  return sentences.length < 3 && sentences.some(isOne)
}

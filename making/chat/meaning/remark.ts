import { isOfHere } from './talk'
import { pattern, sentencesOf, words } from './words'

const THERE = words(
  'der|die|das|es|alles|da|hier|man|ich|mir|mein\\p{L}*|irgend\\p{L}*|vorne|hinten',
  '(?:(?:am|beim|im)\\s+)?(?:anfang|beginn|intro|ende|schluss)|the|it|this|my|i',
)
const SEEMS = words(
  'ist|sind|war|wirk(?:t|en)|sieht|sehen|kling(?:t|en)|pass(?:t|en)|stimm(?:t|en)|ruckel[tn]|wackel[tn]',
  'gef[äa]ll(?:t|en)|finde(?:st)?|mag|fehl(?:t|en)|stör(?:t|en)|dauer[tn]|komm(?:t|en)|versteht|hört',
  '(?:könnt|sollt)en?|is|are|looks?|sounds?|feels?|like|love|could|should',
)
const REMARK = pattern(
  `^${THERE}\\s+(?:[\\p{L}\\d]+\\s+){0,3}?${SEEMS}`,
  `^${words('gefällt|gefallen|finde|mag|fehlt|looks|sounds')}\\s`,
  `^(?:${words('viel|etwas|noch|leider|much')}\\s+)*${words('zu|too')}\\s+\\p{L}+[\\s.!]*$`,
  `^(?:${words('mache?|etwas|noch|mal|viel|ein bisschen')}\\s+)+\\p{L}+er(?:\\s+bitte)?[\\s.!]*$`,
)
const ASKS = pattern(`^${words('wie|was|wo|wann|warum|how|what|why')}\\s+(?:\\p{L}+\\s+)?${SEEMS}`)

/** "Der Anfang gefällt mir nicht": said of clips that lie there. Where none do, it can be what a film is about. */
export function isRemark(text: string): boolean {
  const [first, ...others] = sentencesOf(text.normalize('NFC'))
  if (!first || others.length > 1) return false
  return first.isPolite || REMARK.test(first.text) || (ASKS.test(first.text) && isOfHere.test(first.text))
}

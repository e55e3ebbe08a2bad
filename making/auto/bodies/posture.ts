import { isRecord, textIn } from '@/common/basics'
import { type BodyState, type Posture, wholeWords } from '@/making/script'

export const STANDING: BodyState = { posture: 'standing', near: '', holding: [], note: '' }

/** Models answer with the words that they were given, or nearly so: "lying on the back seat", "on her knees", "asleep". */
const POSTURE_WORDS: readonly (readonly [Posture, RegExp])[] = [
  ['kneeling', /\b(?:kneel|knelt|crouch|squat)|^on (?:\w+ )?knees/i],
  ['lying', /\b(?:lying|lies?|lay|prone|supine)\b/i],
  ['standing', /\b(?:stand|stood|upright)/i],
  ['sitting', /\b(?:sit|sat\b|seated|enthroned)|^(?:in|on) (?:\w+ ){0,2}(?:seat|chair)/i],
  ['lying', /\b(?:asleep|sleeping|unconscious|dead)\b|^in (?:\w+ )?bed|^(?:flat )?on the (?:floor|ground)/i],
]
/** "Swimming", "on tiptoe". */
const ELSE = /^(?:\w+ing|on|in)\b/i

export function normaliseBodyState(value: unknown): BodyState | null {
  if (!isRecord(value)) return null
  const posture = textIn(value.posture)
  const known = POSTURE_WORDS.find(([, words]) => words.test(posture))?.[0]
  return {
    posture: known ?? 'standing',
    ...(!known && ELSE.test(posture) && { doing: posture }),
    // "In bed" says where as well.
    near: textIn(value.near) || (known === 'lying' && /\b(?:in|on) .+/.exec(posture)?.[0]) || '',
    note: textIn(value.note),
    holding: Array.isArray(value.holding) ? value.holding.map(textIn).filter(Boolean) : [],
  }
}

/** What can mean nothing else, for shots of which the model says nothing. */
const CHANGES: readonly (readonly [Posture, string])[] = [
  ['standing', '(?:stands?|gets?) up(?! to)|(?:gets?|climbs?|rises?) to (?:his|her|their) feet'],
  ['sitting', 'sits? down|takes? a seat'],
  ['kneeling', 'kneels?|(?:falls?|drops?|sinks?) to (?:his|her|their) knees'],
  ['lying', 'lies? down|(?:falls?|collapses|drops?) (?:on|to) the (?:floor|ground)|collapses(?=\\W*$)'],
]

/** The posture that an action brings somebody into who begins it, such as "Anna walks in and sits down". */
export function postureAfter(action: string, name: string): Posture | null {
  const who = wholeWords([name, ...name.split(' '), 'he', 'she', 'they']).source
  const before = `^(?:${who}(?:.*(?:,| and| then))?\\s)?(?:\\p{L}+ly\\s)?`
  const found = CHANGES.find(([, said]) => new RegExp(`${before}(?:${said})(?!\\p{L})`, 'iu').test(action))
  return found?.[0] ?? null
}

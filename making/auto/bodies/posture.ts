import { isRecord, textIn } from '@/common/basics'
import {
  type BodyState,
  hasNothing,
  isNothing,
  isSameOutfit,
  outfitAfter,
  type Posture,
  wholeWords,
} from '@/making/script'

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

/** Small models repeat that something stays as it was, where it could be left out. */
const AS_BEFORE = /^(?:(?:the )?same|unchanged|as before)(?: as before)?$/i
export const changeIn = (value: unknown): string => {
  const text = textIn(value)
  return AS_BEFORE.test(text) || isNothing(text) ? '' : text
}

/** All items of a list; those of before where a model gives none. */
export function listAfter(value: unknown, before: readonly string[]): string[] {
  const items = Array.isArray(value) || textIn(value) ? [value].flat().map(textIn) : null
  const isTold = items && !items.some((item) => AS_BEFORE.test(item) || /^[.…]+$/.test(item))
  return isTold ? items.filter((item) => !isNothing(item)) : [...before]
}

/** What a model says of somebody who is described as wearing something; what it leaves out is as before. */
export function normaliseBodyState(value: unknown, before = STANDING, described = ''): BodyState | null {
  // "Is" tells of a body, and not of what it does.
  if (!isRecord(value) || Object.keys(value).every((told) => told === 'is')) return null
  const posture = changeIn(value.posture)
  const known = POSTURE_WORDS.find(([, words]) => words.test(posture))?.[0]
  const doing = !known && ELSE.test(posture) ? posture : ''
  const isAsBefore = !posture || (known === before.posture && !before.doing)
  const wears = outfitAfter(value, before.wears || described)
  return {
    posture: posture ? (known ?? 'standing') : before.posture,
    ...((doing || (!posture && before.doing)) && { doing: doing || before.doing }),
    near:
      changeIn(value.near) ||
      // "In bed" says where as well.
      (known === 'lying' && /\b(?:in|on) .+/.exec(posture)?.[0]) ||
      (isAsBefore ? before.near : ''),
    note: changeIn(value.note),
    holding: listAfter(value.holding, before.holding).filter((item) => !hasNothing(item)),
    ...(!isSameOutfit(wears, described) && { wears }),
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

import { isRecord, textIn } from '@/common/basics'
import { type BodyState, POSTURES, type Posture, wholeWords } from '@/making/script'

export const STANDING: BodyState = { posture: 'standing', near: '', holding: [], note: '' }

/** Other words for a posture; what somebody is asked for counts first. */
const OTHER_WORDS: readonly (readonly [RegExp, Posture])[] = [
  [wholeWords(['lie', 'lies', 'lay', 'floor', 'ground', 'prone', 'supine']), 'lying'],
  [wholeWords(['kneel', 'kneels', 'knees']), 'kneeling'],
  [wholeWords(['sit', 'sits', 'sat', 'seat', 'seated', 'throne', 'enthroned']), 'sitting'],
]

/** Empty only for an empty text. */
export function normalisePosture(text: string): Posture | '' {
  const asked = POSTURES.find((posture) => wholeWords([posture]).test(text))
  if (asked) return asked
  const other = OTHER_WORDS.find(([words]) => words.test(text))
  return other?.[1] ?? (text.trim() ? 'standing' : '')
}

export function normaliseBodyState(value: unknown): BodyState | null {
  if (!isRecord(value)) return null
  const { posture, near, note, holding } = value
  return {
    posture: normalisePosture(textIn(posture)) || 'standing',
    near: textIn(near),
    note: textIn(note),
    holding: Array.isArray(holding) ? holding.map(textIn).filter(Boolean) : [],
  }
}

export interface PostureChange {
  to: Posture
  /** The postures from which it can happen. */
  needs: readonly Posture[]
}

const THEIR = '(?:his|her|their)'
const THEMSELVES = '(?:himself|herself|themselves)'
const whole = (phrases: string) => new RegExp(`(?<![\\p{L}-])(?:${phrases})(?![\\p{L}-])`, 'iu')

/** Whoever sits or kneels already may be said to do so; whoever stands can't stand up. */
const CHANGES: readonly (PostureChange & { phrases: RegExp })[] = [
  {
    to: 'standing',
    needs: ['sitting', 'kneeling', 'lying'],
    phrases: whole(
      `stands? up|gets? up|rises?|rising|climbs? to ${THEIR} feet|gets? to ${THEIR} feet|stood up|got up|pushes ${THEMSELVES} up`,
    ),
  },
  {
    to: 'sitting',
    needs: ['standing', 'kneeling', 'sitting'],
    phrases: whole(
      `sits? down|takes? (?:a|${THEIR}) seat|sits? on|sinks? into|lowers ${THEMSELVES} onto|sat down`,
    ),
  },
  {
    to: 'kneeling',
    needs: ['standing', 'sitting', 'kneeling'],
    phrases: whole(`kneels?|drops? to ${THEIR} knees|falls? to ${THEIR} knees|knelt`),
  },
  {
    to: 'lying',
    needs: ['standing', 'sitting', 'kneeling'],
    phrases: whole(
      `falls?(?! (?:asleep|silent|quiet|behind|in love))|collapses?|is knocked down|tumbles?|lies down|lays? down(?! (?:${THEIR}|the|an?) )|fell|slumps? to the (?:floor|ground)|crumples`,
    ),
  },
]

const CLAUSE_ENDS = /[.,;:]|(?<!\p{L})(?:and|then|while|as|but|und|dann)(?!\p{L})/iu
const PRONOUNS = new Set(['he', 'she', 'they'])
const BESIDE_A_SUBJECT = /^(?:the|slowly|suddenly|finally|now|still|again|almost|\p{L}+ly)$/u

const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}-]+/gu) ?? []

/** Whether words before a verb name the acting person and nothing else; null when they name nobody. */
function isNamed(words: readonly string[], names: ReadonlySet<string>): boolean | null {
  const subject = words.filter((word) => !BESIDE_A_SUBJECT.test(word))
  return subject.length === 0 ? null : subject.every((word) => names.has(word) || PRONOUNS.has(word))
}

/** Whether it is the person who does it: rain falls too, and the sun rises. */
function isDoneBy(name: string, action: string, at: number): boolean {
  const names = new Set(wordsOf(name))
  const clauses = action.slice(0, at).split(CLAUSE_ENDS)
  const nearest = isNamed(wordsOf(clauses.at(-1) ?? ''), names)
  if (nearest !== null) return nearest
  // "Anna walks in and sits down": the subject stands at the beginning of a clause before.
  const first = wordsOf(clauses.find((clause) => wordsOf(clause).length > 0) ?? '')
  return first.length === 0 || names.has(first[0]!) || PRONOUNS.has(first[0]!)
}

/** What an action says of the posture of whoever acts. */
export function postureChangeIn(action: string, name = ''): PostureChange | null {
  for (const { phrases, to, needs } of CHANGES) {
    const found = phrases.exec(action)
    if (found && isDoneBy(name, action, found.index)) return { to, needs }
  }
  return null
}

import { inRuns } from '@/common/basics'

const BACKWARDS = /[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u
const FORWARDS = /[\p{L}\p{N}]/u

/** Whether a text is read from the right, as its first letter says. */
export const isRightToLeft = (text: string): boolean => BACKWARDS.test(/\p{L}/u.exec(text)?.[0] ?? '')

/** Letters from left to right as they are seen; null where that is as they are written. */
export function seenOrder(letters: readonly string[]): number[] | null {
  if (!letters.some((letter) => BACKWARDS.test(letter))) return null
  const isBackwards = isRightToLeft(letters.join(''))
  const ways = letters.map((letter) => (BACKWARDS.test(letter) ? true : FORWARDS.test(letter) ? false : null))
  // What has no way of its own, such as a blank, goes with both of its neighbours, or with the line.
  const known = ways.map((way, i) => {
    if (way !== null) return way
    const before = ways.slice(0, i).findLast((other) => other !== null) ?? isBackwards
    const after = ways.slice(i).find((other) => other !== null) ?? isBackwards
    return before === after ? before : isBackwards
  })
  const runs = inRuns([...known.keys()], ([first], next) => known[first!] === known[next])
  const seen = runs.map((run) => (known[run[0]!] ? run.toReversed() : run))
  return (isBackwards ? seen.reverse() : seen).flat()
}

const JOINER = '\u200d'
const ARABIC = /\p{Script=Arabic}/u
/** They never reach the letter behind them. */
const ENDS_ALONE =
  /^[\u0621-\u0625\u0627\u062f-\u0632\u0648\u0649\u0671-\u0677\u0688-\u0699\u06c0-\u06cf\u06d2-\u06d5]/

/** Letters of one Arabic word, which no tracking pulls apart. */
export const areOneWord = (letter = '', next = ''): boolean => ARABIC.test(letter) && ARABIC.test(next)

/** Letters that are drawn one by one, each still shaped for its neighbours. */
export const joinedLetters = (letters: readonly string[]): string[] =>
  letters.map((letter, i) => {
    if (!ARABIC.test(letter)) return letter
    const [before = '', after = ''] = [letters[i - 1], letters[i + 1]]
    const isReached = ARABIC.test(before.at(-1) ?? '') && !ENDS_ALONE.test(before)
    const reaches = ARABIC.test(after[0] ?? '') && !ENDS_ALONE.test(letter)
    return (isReached ? JOINER : '') + letter + (reaches ? JOINER : '')
  })

/** Letters that are drawn together again: they join by themselves, and some pairs only so become one sign. */
export const joinedAgain = (letters: readonly string[]): string =>
  letters.join('').replace(/(\p{Script=Arabic}\p{M}*)\u200d+(?=\p{Script=Arabic})/gu, '$1')

import { hundredths, inRuns } from '@/common/basics'

/** Written without blanks between words: Chinese, Japanese, Thai and their neighbours. */
const UNSPACED = String.raw`[\u3001-\u30ff\uff01-\uff9f\p{Script=Han}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]`
const IS_UNSPACED = new RegExp(UNSPACED, 'u')
const NEEDLESS_BLANK = new RegExp(`(?<=${UNSPACED}) (?=${UNSPACED})`, 'gu')
const OPENING = /^[\p{Ps}\p{Pi}]$/u
const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Words without blanks between them, each with its marks: no line begins with a full stop. */
const unspacedWords = (text: string) =>
  inRuns(
    [...segmenter.segment(text)],
    (word, { segment, isWordLike }) =>
      OPENING.test(word.at(-1)!.segment) || !(isWordLike || OPENING.test(segment)),
  ).map((word) => word.map(({ segment }) => segment).join(''))

/** Words and the white space between them, without empty parts. */
export function splitWords(text: string): string[] {
  const parts = text.split(/(\s+)/).filter(Boolean)
  // Most texts are told by one look at them.
  if (!IS_UNSPACED.test(text)) return parts
  return parts.flatMap((part) => (IS_UNSPACED.test(part) ? unspacedWords(part) : part))
}

export const wordsIn = (text?: string | null): string[] =>
  splitWords(text ?? '').filter((part) => /\S/.test(part))

/** Words as one text, with blanks where their script has them. */
export const joinWords = (words: readonly string[]): string => words.join(' ').replace(NEEDLESS_BLANK, '')

/** With another capital or comma it is still the same word. */
export const lettersIn = (word: string) => word.toLowerCase().replace(/[^\p{L}\d]/gu, '')

export const countWords = (text?: string | null): number => wordsIn(text).length

export const evenWordTimes = (count: number, step = 0.3): number[] =>
  Array.from({ length: Math.max(1, count) }, (_, word) => hundredths(word * step))

/** How many words two texts share at their beginning and at their end. */
export function sharedWords(
  before: readonly string[],
  after: readonly string[],
): [first: number, last: number] {
  const most = Math.min(before.length, after.length)
  let first = 0
  while (first < most && before[first] === after[first]) first++
  let last = 0
  while (last < most - first && before.at(-1 - last) === after.at(-1 - last)) last++
  return [first, last]
}

/** New words at the end follow at the pace of the others, and before the clip ends. */
function continued(times: readonly number[], count: number, duration: number, usual: number): number[] {
  const [first = 0, last = 0] = [times[0], times.at(-1)]
  const step = times.length > 1 ? (last - first) / (times.length - 1) : usual
  const all = [...times, ...Array.from({ length: count - times.length }, (_, i) => last + (i + 1) * step)]
  const end = all.at(-1)! + step
  const pace = duration > 0 && end > duration ? duration / end : 1
  return all.map((time) => hundredths(time * pace))
}

/**
 * The words' times after a text was changed: words that stay keep theirs, others come between them. Behind a single one
 * they have the `usual` pace.
 */
export function timesForText(
  times: readonly number[],
  [before, after]: [before: string, after: string],
  duration: number,
  usual = 0.3,
): readonly number[] {
  const [old, now] = [wordsIn(before).map(lettersIn), wordsIn(after).map(lettersIn)]
  if (now.length === 0 || now.length === times.length) return times
  const [first, last] = sharedWords(old, now)
  const isKnown = old.length === times.length && last > 0
  if (!isKnown)
    return now.length < times.length
      ? times.slice(0, now.length)
      : continued(times, now.length, duration, usual)
  const next = times[old.length - last]!
  const added = now.length - first - last
  const isInserted = first + last === old.length
  const from = isInserted ? (times[first - 1] ?? 0) : times[first]!
  const between = Array.from({ length: added }, (_, i) =>
    hundredths(from + ((next - from) * (isInserted ? i + 1 : i)) / (isInserted ? added + 1 : added)),
  )
  return [...times.slice(0, first), ...between, ...times.slice(old.length - last)]
}

export const formatTimesList = (times?: readonly number[] | null): string =>
  (times ?? []).map((time) => time.toFixed(2)).join(' ')

/** Seconds as people type them: a comma may stand for the decimal point, but not behind one. */
export const parseTimesList = (text: string): number[] =>
  text
    .split(/[,;]?\s+|;|(?<=\.\d+),/)
    .filter(Boolean)
    .map((piece) => Number(piece.replace(',', '.')))
    .filter(Number.isFinite)

import { thousandths } from '@/common/basics'
import { spreadWords } from '@/common/captions'
import { wordsIn } from '@/common/text'
import type { SpokenWord } from '@/making/pro/captions'

export interface TimedLine {
  text: string
  start_s: number
  end_s: number
}

/** When each word is about said: long ones take longer. */
export const wordsFromLines = (lines: readonly TimedLine[]): SpokenWord[] =>
  lines
    .filter(({ start_s: start, end_s: end }) => end > start && Number.isFinite(end - start))
    .flatMap(({ text, start_s, end_s }) => spreadWords(wordsIn(text), start_s, end_s))
    .map(({ text, start, end }) => ({ text, start: thousandths(start), end: thousandths(end) }))

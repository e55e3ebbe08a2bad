import { thousandths } from '@/common/basics'
import type { SpokenWord } from '@/making/pro/captions'

export interface TimedLine {
  text: string
  start_s: number
  end_s: number
}

/** When each word is about said: long ones take longer. */
export const wordsFromLines = (lines: readonly TimedLine[]): SpokenWord[] =>
  lines.flatMap(({ text, start_s: start, end_s: end }) => {
    const words = text.split(/\s+/).filter(Boolean)
    if (!(end > start) || !Number.isFinite(end - start)) return []
    const share = (end - start) / words.reduce((sum, word) => sum + word.length + 1, 0)
    let at = start
    return words.map((word) => {
      const from = at
      at += share * (word.length + 1)
      return { text: word, start: thousandths(from), end: thousandths(at) }
    })
  })

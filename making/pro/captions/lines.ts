import { inRuns } from '@/common/basics'
import { joinWords, wordsIn } from '@/common/text'

const lengthOf = (words: readonly string[]) => joinWords(words).length

const filled = (words: readonly string[], width: number): string[][] =>
  inRuns(words, (line, word) => lengthOf([...line, word]) <= width)

/** Spreads a caption over no more lines than it needs, all about as long. */
export function cueOverLines(
  text: string,
  wordsPerLine: number,
  lines: number,
  charsPerLine?: number,
): string {
  const words = wordsIn(text)
  const whole = lengthOf(words)
  const byLetters = charsPerLine && charsPerLine > 0 ? Math.ceil(whole / charsPerLine) : 1
  const needed = Math.max(1, Math.min(lines, Math.max(Math.ceil(words.length / wordsPerLine), byLetters)))
  let width = Math.ceil(whole / needed)
  while (width < whole && filled(words, width).length > needed) width++
  return filled(words, width).map(joinWords).join('\n')
}

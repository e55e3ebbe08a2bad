import type { CSSProperties, ReactNode } from 'react'
import { inRuns } from '@/common/basics'
import { isRightToLeft } from '@/common/graphics'
import type { AnimatedTextUnit } from '@/ui/render/text'

const PLAIN = { style: {}, transforms: {} }
export const isLineBreak = (text: string) => /^\s*\n\s*$/.test(text)

const letters = new Intl.Segmenter()
/** Where the letters begin, as people see them; null where each character is one. */
const letterStarts = (text: string): Set<number> | null =>
  /^[\n -\u02ff]*$/.test(text) ? null : new Set(Array.from(letters.segment(text), ({ index }) => index))

/** The pieces of an animated text with its line breaks, which hold in no piece's own box, and with whole emojis. */
export function wholePieces(text: string, units: readonly AnimatedTextUnit[]): AnimatedTextUnit[] {
  const starts = letterStarts(text)
  const whole: AnimatedTextUnit[] = []
  let at = 0
  for (const unit of units) {
    // Lines come without what parts them.
    if (text[at] === '\n' && !unit.text.startsWith('\n')) {
      whole.push({ text: '\n', ...PLAIN })
      at++
    }
    const last = whole.at(-1)
    if (last && unit.text && starts && !starts.has(at))
      whole[whole.length - 1] = { ...last, text: last.text + unit.text }
    else whole.push(isLineBreak(unit.text) ? { text: unit.text, ...PLAIN } : unit)
    at += unit.text.length
  }
  return whole
}

/** Whether letters, words or lines have boxes of their own. */
export const areBoxes = (units: readonly AnimatedTextUnit[] | null) =>
  Boolean(units?.some(({ style }) => style.display === 'inline-block'))

/** A line under or through the text ends at each box, so every piece draws its own part; blanks come with the letter before. */
export function lineThrough(units: readonly AnimatedTextUnit[], index: number, line: string): CSSProperties {
  const { text } = units[index]!
  if (!line || line === 'none' || text.includes('\n')) return {}
  const { opacity, color } = units[index - 1]?.style ?? {}
  return { textDecorationLine: line, ...(!/\S/.test(text) && { opacity, ...(color && { color }) }) }
}

/** Boxes of letters stand in the order in which their line is read. */
export const directionOf = (text: string) => (isRightToLeft(text) ? 'rtl' : undefined)

/** Lines may break between any two boxes: a word whose letters have their own gets one around them. */
export function heldInWords(
  units: readonly AnimatedTextUnit[],
  drawn: readonly ReactNode[],
  style?: CSSProperties,
): ReactNode[] {
  const isWord = (index: number) => /\S/.test(units[index]!.text)
  return inRuns([...units.keys()], (_, index) => isWord(index - 1) && isWord(index)).map((word) => {
    if (word.length === 1) return drawn[word[0]!]
    const direction = directionOf(word.map((index) => units[index]!.text).join(''))
    return (
      <span key={`word ${word[0]}`} style={{ display: 'inline-block', textIndent: 0, direction, ...style }}>
        {word.map((index) => drawn[index])}
      </span>
    )
  })
}

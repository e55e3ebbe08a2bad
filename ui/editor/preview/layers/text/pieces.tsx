import type { CSSProperties, ReactNode } from 'react'
import { isRightToLeft, splitGraphemes } from '@/common/graphics'
import type { AnimatedTextUnit } from '@/ui/render/text'

const PLAIN = { style: {}, transforms: {} }
export const isLineBreak = (text: string) => /^\s*\n\s*$/.test(text)

/** Where the letters begin, as people see them; null where each character is one. */
function letterStarts(text: string): Set<number> | null {
  if (/^[\n -\u02ff]*$/.test(text)) return null
  const starts = new Set<number>()
  let at = 0
  for (const letter of splitGraphemes(text)) {
    starts.add(at)
    at += letter.length
  }
  return starts
}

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
  const words: { text: string; letters: ReactNode[] }[] = []
  let isOpen = false
  units.forEach(({ text }, index) => {
    const isWord = /\S/.test(text)
    if (!isWord || !isOpen) words.push({ text: '', letters: [] })
    words.at(-1)!.text += text
    words.at(-1)!.letters.push(drawn[index])
    isOpen = isWord
  })
  return words.map((word, index) =>
    word.letters.length > 1 ? (
      <span
        key={`word ${index}`}
        style={{ display: 'inline-block', textIndent: 0, direction: directionOf(word.text), ...style }}
      >
        {word.letters}
      </span>
    ) : (
      word.letters[0]
    ),
  )
}

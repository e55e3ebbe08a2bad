import { getOrMake } from '@/common/basics'
import type { ClipProps } from '@/common/project'
import {
  applyTextTransform,
  defaultTextMeasure,
  fontGeneration,
  lettersOf,
  type TextMeasure,
} from '@/common/text'
import type { AnimatedTextUnit } from '@/ui/render/text'
import { areBoxes } from './pieces'

const MOST_PAIRS = 4096
const pairs = new Map<string, number>()
let generation = -1

/** By how much two letters stand closer than by their widths. */
function kerningOf(first: string, second: string, font: string, measure: TextMeasure): number {
  if (generation !== fontGeneration() || pairs.size >= MOST_PAIRS) {
    pairs.clear()
    generation = fontGeneration()
  }
  return getOrMake(
    pairs,
    `${font}\0${first}\0${second}`,
    () => measure(first + second, font) - measure(first, font) - measure(second, font),
  )
}

const isLetter = (text: string) => text !== '\n' && [...text].length === 1

/** A page would begin the word anew in each box, and write it in capitals. */
function capitalised(units: AnimatedTextUnit[]): AnimatedTextUnit[] {
  const text = applyTextTransform(units.map((unit) => unit.text).join(''), 'capitalize')
  let at = 0
  return units.map((unit) => {
    const start = at
    at += unit.text.length
    return { ...unit, text: text.slice(start, at), style: { ...unit.style, textTransform: 'none' } }
  })
}

/** Letters in boxes of their own look as in the plain text: as far from each other, and as large. */
export function asInOneLine(
  pieces: AnimatedTextUnit[],
  props: ClipProps,
  fontSize: number,
  measure: TextMeasure = defaultTextMeasure(),
): AnimatedTextUnit[] {
  if (!areBoxes(pieces)) return pieces
  const isCapitalised = props.textTransform === 'capitalize'
  const units = isCapitalised ? capitalised(pieces) : pieces
  const text = units.map((unit) => unit.text).join('')
  const { font, drawn } = lettersOf(
    isCapitalised ? { ...props, textTransform: 'none' } : props,
    text,
    fontSize,
  )
  return units.map((unit, index) => {
    const next = units[index + 1]?.text ?? ''
    if (unit.style.display !== 'inline-block' || !isLetter(unit.text) || !isLetter(next)) return unit
    const kerning = kerningOf(drawn(unit.text), drawn(next), font, measure)
    if (Math.abs(kerning) < 0.01) return unit
    const spacing = Number.parseFloat(String(unit.style.letterSpacing ?? props.letterSpacing ?? 0)) || 0
    return { ...unit, style: { ...unit.style, letterSpacing: `${spacing + kerning}px` } }
  })
}

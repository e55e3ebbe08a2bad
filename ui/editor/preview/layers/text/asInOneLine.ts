/*
 * Gives back the kerning that letters lose when each stands in a box of its own, by adding it to
 * their letter spacing. Measured pairs are kept in a map shared by all calls.
 */
import { getOrMake } from '@/common/basics'
import type { ClipProps } from '@/common/project'
import { defaultTextMeasure, fontGeneration, lettersOf, type TextMeasure } from '@/common/text'
import type { AnimatedTextUnit } from '@/ui/render/text'
import { areBoxes } from './pieces'

const MOST_PAIRS = 4096
const pairs = new Map<string, number>()
let generation = -1

/** By how much two letters stand closer than by their widths. */
function kerningOf(first: string, second: string, font: string, measure: TextMeasure): number {
  // Widths measured before the fonts changed are no longer right. A full map is emptied as a
  // whole.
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

/**
 * Counts code points, so an emoji made of several is no letter, nor is the empty text after the
 * last unit.
 */
const isLetter = (text: string) => text !== '\n' && [...text].length === 1

/** Letters in boxes of their own look as in the plain text: as far from each other, and as large. */
export function asInOneLine(
  units: AnimatedTextUnit[],
  props: ClipProps,
  fontSize: number,
  measure: TextMeasure = defaultTextMeasure(),
): AnimatedTextUnit[] {
  if (!areBoxes(units)) return units
  const text = units.map((unit) => unit.text).join('')
  const { font } = lettersOf(props, text, fontSize)
  return units.map((unit, index) => {
    const next = units[index + 1]?.text ?? ''
    if (unit.style.display !== 'inline-block' || !isLetter(unit.text) || !isLetter(next)) return unit
    const kerning = kerningOf(unit.text, next, font, measure)
    if (Math.abs(kerning) < 0.01) return unit
    // Spacing lies behind a letter, so the first of a pair carries the kerning: 1px of spacing and
    // a kerning of -2 give -1px.
    const spacing = Number.parseFloat(String(unit.style.letterSpacing ?? props.letterSpacing ?? 0)) || 0
    return { ...unit, style: { ...unit.style, letterSpacing: `${spacing + kerning}px` } }
  })
}

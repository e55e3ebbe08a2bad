/*
 * Narrows or widens the gap after a letter by its kerning with the next one, because letters in
 * inline-block boxes lose it. Pairs are measured as they are drawn, in the font that lettersOf
 * gives, and kept in a module-wide cache that all calls share.
 */
import type { ClipProps } from '@/common/project'
import {
  type AnimatedTextUnit,
  defaultTextMeasure,
  fontGeneration,
  lettersOf,
  type TextMeasure,
} from '@/ui/render/text'

const MOST_PAIRS = 4096
const pairs = new Map<string, number>()
let generation = -1

/** By how much two letters stand closer than by their widths. */
function kerningOf(first: string, second: string, font: string, measure: TextMeasure): number {
  // New fonts make the kept widths stale, and the limit stops the cache from growing with text.
  if (generation !== fontGeneration() || pairs.size >= MOST_PAIRS) {
    pairs.clear()
    generation = fontGeneration()
  }
  const key = `${font}\0${first}\0${second}`
  const known = pairs.get(key)
  if (known !== undefined) return known
  // With widths of 10 and 10 alone and 18 together, kerning is -2, and a spacing of 3px becomes
  // 1px.
  const kerning = measure(first + second, font) - measure(first, font) - measure(second, font)
  pairs.set(key, kerning)
  return kerning
}

const isLetter = (text: string) => text !== '\n' && [...text].length === 1

/** Letters in boxes of their own stand as far from each other as in the plain text. */
export function kerned(
  units: AnimatedTextUnit[],
  props: ClipProps,
  fontSize: number,
  measure: TextMeasure = defaultTextMeasure(),
): AnimatedTextUnit[] {
  const text = units.map((unit) => unit.text).join('')
  const { font, drawn } = lettersOf(props, text, fontSize)
  return units.map((unit, index) => {
    const next = units[index + 1]?.text ?? ''
    if (unit.style.display !== 'inline-block' || !isLetter(unit.text) || !isLetter(next)) return unit
    const kerning = kerningOf(drawn(unit.text), drawn(next), font, measure)
    if (Math.abs(kerning) < 0.01) return unit
    const spacing = Number.parseFloat(String(unit.style.letterSpacing ?? props.letterSpacing ?? 0)) || 0
    return { ...unit, style: { ...unit.style, letterSpacing: `${spacing + kerning}px` } }
  })
}

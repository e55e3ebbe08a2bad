/*
 * Cuts a text into the words and gaps that the layout places, each with its own size factor, slant
 * and weight. The style of the whole text comes from the clip, and styles for single words are
 * laid over it by counting words. Capitals are changed here already, so that the letters measured
 * are the ones shown.
 */
import { capitalParts, inCapitals } from '@/common/basics'
import type { ClipProps } from '@/common/project'
import { drawnWeight } from '../fonts'
import type { WordStyle } from '../words'
import { splitWords } from '../wordTimes'

export interface FitStyle {
  fontFamily?: string
  fontWeight?: string | number
  italic?: boolean
  letterSpacing?: number
  lineHeight?: number
  textTransform?: string
  language?: string
  wordStyles?: readonly WordStyle[] | null
  autoWrap?: boolean
}

export interface FitToken {
  /** White space between words. */
  gap: boolean
  text: string
  /** Place in the text's list of words and gaps. */
  part: number
  scale: number
  italic: boolean
  weight?: string | number
}

/**
 * Anything else, a missing value too, counts as upright.
 */
export const isItalic = (fontStyle: unknown) => fontStyle === 'italic' || fontStyle === 'oblique'

/** How the letters of a text are set. */
export const fitStyleOf = (props: ClipProps): FitStyle => ({
  fontWeight: drawnWeight(props),
  italic: isItalic(props.fontStyle),
  letterSpacing: Number(props.letterSpacing) || 0,
  lineHeight: Number(props.lineHeight) || undefined,
  textTransform: props.textTransform,
  language: props.language,
  wordStyles: props.wordStyles as WordStyle[] | undefined,
})

/** As pages find them. */
const WORD_STARTS = /(?<![\p{L}\p{M}\p{N}_]|\p{L}[·'’])\p{L}/gu

/** What follows a sign such as the "π" of "2πr" goes on with its word. */
const withWordStarts = (text: string) =>
  capitalParts(text)
    .map((part, i) => {
      // Odd parts stay as they are.
      if (i % 2) return part
      // The 'x' makes a later part begin inside a word, so its first letter isn't capitalised. It
      // is cut off again afterwards.
      const before = i ? 'x' : ''
      return (before + part).replace(WORD_STARTS, (start) => start.toUpperCase()).slice(before.length)
    })
    .join('')

export function applyTextTransform(
  text: string,
  { textTransform, language }: Pick<FitStyle, 'textTransform' | 'language'>,
): string {
  if (textTransform === 'uppercase') return inCapitals(text, language)
  if (textTransform === 'lowercase') return text.toLowerCase()
  return textTransform === 'capitalize' ? withWordStarts(text) : text
}

/**
 * Ranges include both ends, and without `to` they cover one word. Where ranges overlap, the later
 * one wins for each property that it sets: { from: 1, to: 3, scale: 2 } and then { from: 2, scale:
 * 3 } give word 2 a scale of 3.
 */
function wordStyleAt(styles: FitStyle['wordStyles'], index: number) {
  const found: { scale?: number; italic?: boolean; weight?: string | number } = {}
  for (const { from, to, scale, fontStyle, fontWeight } of Array.isArray(styles) ? styles : []) {
    const last = Number.isFinite(to) ? to! : from
    if (!Number.isFinite(from) || index < from || index > last) continue
    if (Number.isFinite(scale) && scale! > 0) found.scale = scale
    // 'normal' is a value as well and sets a word upright within a slanted text.
    if (fontStyle) found.italic = isItalic(fontStyle)
    if (fontWeight) found.weight = fontWeight
  }
  return found
}

/** The text as paragraphs of words and gaps. */
export function tokenizeFitText(text: string | null | undefined, style: FitStyle) {
  const parts = splitWords(text ?? '')
  // There is one paragraph from the start, so an empty text still yields a line with a height.
  const paragraphs: FitToken[][] = [[]]
  let word = 0
  for (const [part, content] of parts.entries()) {
    const common = { part, scale: 1, italic: Boolean(style.italic), weight: style.fontWeight }
    if (/\S/.test(content)) {
      // `word` counts words alone while `part` counts gaps too: in 'a b' the second word is word 1
      // but part 2.
      const {
        scale = 1,
        italic = common.italic,
        weight = common.weight,
      } = wordStyleAt(style.wordStyles, word++)
      const shown = applyTextTransform(content, style)
      paragraphs.at(-1)!.push({ gap: false, text: shown, part, scale, italic, weight })
      continue
    }
    const breaks = content.split('\n').length - 1
    // Each break opens a paragraph and the gap itself is dropped: 'a\n\nb' gives 'a', an empty
    // paragraph and 'b'.
    if (breaks) for (let i = 0; i < breaks; i++) paragraphs.push([])
    else paragraphs.at(-1)!.push({ ...common, gap: true, text: content })
  }
  return { parts, paragraphs }
}

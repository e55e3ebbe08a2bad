/*
 * Breaks a text into lines at a given size and, where asked to, searches for the largest size that
 * fits. The text is split into tokens once, the same tokens are laid out at each size that is
 * tried, and the last layout supplies lines, dimensions and the overflow flag. A cache around this
 * keeps results per measure function and per state of the fonts.
 */
import { getOrMake, Lru } from '@/common/basics'
import { codePointLength, fitFontString, fontGeneration, type TextMeasure } from './measure'
import { type FitStyle, type FitToken, tokenizeFitText } from './tokens'

/** Slanted letters lean over their box by this share of the font size. */
const ITALIC_OVERHANG = 0.2
/**
 * Sums of fractional widths can land just above the box that they fill exactly.
 */
const TOLERANCE = 1e-6
const SMALLEST_SIZE = 0.5
/**
 * An upper bound; usually CLOSE_ENOUGH ends the search sooner, from 120 px after 12 halvings.
 */
const MOST_STEPS = 24
const CLOSE_ENOUGH = 0.05

function layoutFitLines(
  paragraphs: readonly FitToken[][],
  size: number,
  style: FitStyle,
  measure: TextMeasure,
  maxWidth: number,
) {
  const spacing = style.letterSpacing || 0
  const lineHeight = Number(style.lineHeight) > 0 ? Number(style.lineHeight) : 1.2
  // Indices into the text's parts at which a line was wrapped; computeFitLayout puts its line
  // breaks there.
  const wraps = new Set<number>()
  const lines: { w: number; h: number; text: string }[] = []

  const widthOf = ({ text, italic, weight, scale }: FitToken) =>
    measure(text, fitFontString(italic, weight, size * scale, style.fontFamily)) +
    spacing * codePointLength(text)
  const finish = (tokens: FitToken[], width: number) => {
    // Gaps don't count, so an enlarged word alone raises its line. The floor of 1 gives empty
    // lines a height and keeps small words from lowering theirs.
    const scale = Math.max(1, ...tokens.filter(({ gap }) => !gap).map((token) => token.scale))
    const leans = tokens.some((token) => !token.gap && token.italic)
    lines.push({
      w: width + (leans ? ITALIC_OVERHANG * size * scale : 0),
      h: lineHeight * size * scale,
      text: tokens.map(({ text }) => text).join(''),
    })
  }

  for (const paragraph of paragraphs) {
    let line: FitToken[] = []
    let width = 0
    let pending: FitToken | null = null
    for (const token of paragraph) {
      if (token.gap) {
        // A gap is held back until a word follows on the same line, so none is measured at the
        // start or end of a line.
        pending = token
        continue
      }
      const wordWidth = widthOf(token)
      const gapWidth = pending && line.length ? widthOf(pending) : 0
      // Only tested against the width here, not added to it; `finish` adds the lean once per line.
      const overhang = token.italic ? ITALIC_OVERHANG * size * token.scale : 0
      // An empty line takes its word however wide it is, so words are never split and may
      // overflow.
      if (style.autoWrap && line.length && width + gapWidth + wordWidth + overhang > maxWidth) {
        // Without a gap, as between Chinese words, the break goes in front of the word itself.
        wraps.add((pending ?? token).part)
        finish(line, width)
        line = [token]
        width = wordWidth
      } else {
        if (pending && line.length) line.push(pending)
        line.push(token)
        width += gapWidth + wordWidth
      }
      pending = null
    }
    finish(line, width)
  }
  return {
    lines,
    widest: Math.max(0, ...lines.map(({ w }) => w)),
    height: lines.reduce((sum, { h }) => sum + h, 0),
    wraps,
  }
}

interface FitInput extends FitStyle {
  text: string
  fontSize: number
  /** Auto size may grow the text up to here. */
  maxFontSize?: number | null
  outlineWidth?: number
  padX?: number
  padY?: number
  /** Infinite where nothing bounds the text. */
  boxW: number
  boxH: number
  autoSize?: boolean
}

export interface FitLayout {
  fontSize: number
  /** With a line break at every place where the text was wrapped. */
  text: string
  lines: string[]
  overflow: boolean
  width: number
  height: number
}

export function computeFitLayout(input: FitInput, measure: TextMeasure): FitLayout {
  const { parts, paragraphs } = tokenizeFitText(input.text, input)
  const outline = Math.max(0, input.outlineWidth || 0)
  // Outline and padding take their share on both sides; an infinite box stays infinite.
  const innerWidth = input.boxW - 2 * outline - 2 * (input.padX || 0)
  const innerHeight = input.boxH - 2 * outline - 2 * (input.padY || 0)
  const layOut = (size: number) => layoutFitLines(paragraphs, size, input, measure, innerWidth)
  const fits = ({ widest, height }: ReturnType<typeof layOut>) =>
    widest <= innerWidth + TOLERANCE && height <= innerHeight + TOLERANCE

  let size = input.fontSize > 0 ? input.fontSize : 48
  // The search starts from the largest size, so a text that fits there needs one layout only.
  if (input.autoSize && Number(input.maxFontSize) > 0) size = Number(input.maxFontSize)
  let layout = layOut(size)
  if (input.autoSize && !fits(layout)) {
    let low = 0
    let high = size
    // `high` has been tried and failed, `low` fitted or is still 0. For 21 half-wide letters in
    // 100 px, starting at 48, this ends with `low` near 9.516, which becomes 9.51.
    for (let step = 0; step < MOST_STEPS && high - low > CLOSE_ENOUGH; step++) {
      const middle = (low + high) / 2
      if (fits(layOut(middle))) low = middle
      else high = middle
    }
    // Rounding down keeps the size on the fitting side. If nothing fitted, the smallest size is
    // used and `overflow` tells whether it is too large.
    size = low > 0 ? Math.floor(low * 100) / 100 : SMALLEST_SIZE
    layout = layOut(size)
  }
  // `text` is put together from the parts as they were written, while `lines` carry the changed
  // capitals. A wrapped gap trims to nothing, so 'eins  zwei' becomes 'eins\nzwei'.
  return {
    fontSize: size,
    text: parts.map((part, i) => (layout.wraps.has(i) ? `\n${part.trim()}` : part)).join(''),
    lines: layout.lines.map(({ text }) => text),
    overflow: !fits(layout),
    width: layout.widest + 2 * outline,
    height: layout.height + 2 * outline,
  }
}

/**
 * Widths depend on who measures, so each measure function has its own results, which go when it
 * does.
 */
const caches = new WeakMap<TextMeasure, Lru<FitLayout>>()

/** Searching a size measures the text many times; the same text is fitted once until fonts change. */
export function cachedFitLayout(input: FitInput, measure: TextMeasure): FitLayout {
  const cache = getOrMake(caches, measure, () => new Lru(512))
  // JSON would write Infinity as null, hence the strings. A new font generation changes the key,
  // so earlier results are no longer found.
  const key = JSON.stringify([
    fontGeneration(),
    { ...input, boxW: String(input.boxW), boxH: String(input.boxH) },
  ])
  return cache.get(key, () => computeFitLayout(input, measure))
}

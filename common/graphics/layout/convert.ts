import { finiteOr } from '../model/checks'
import type { TextAlign } from '../text/fields'
import type { TextStyle } from '../text/style'
import { layoutTextCached } from './cache'
import { isWhitespaceText, splitGraphemes } from './graphemes'
import type { TextLayout, TextMeasurer } from './types'

/** What turns a text into one with or without a frame, and keeps it where it is. */
export interface TextConversion {
  /** By how much the text would move otherwise. */
  centre: readonly [number, number]
  box?: { w: number; h: number }
  content?: string
  /** What its keys say, by their ids, where the text changes over time. */
  words?: Readonly<Record<string, string>>
  align?: TextAlign
}

/** Where lines are stretched, only the last one is as wide as without a frame. */
const between = (from: TextLayout, to: TextLayout): [number, number] => [
  (from.lines.at(-1)?.x ?? 0) - (to.lines.at(-1)?.x ?? 0),
  (from.lines[0]?.y ?? 0) - (to.lines[0]?.y ?? 0),
]

const breaksAlike = (a: TextLayout, b: TextLayout) =>
  a.glyphs.length === b.glyphs.length &&
  a.lines.length === b.lines.length &&
  a.lines.every((line, i) => line.glyphEnd === b.lines[i]!.glyphEnd)

const MOST_DOUBLINGS = 16

/** The smallest frame, with a little room, in which the text breaks as it does now. */
function fitBox(style: TextStyle, old: TextLayout, measurer: TextMeasurer): { w: number; h: number } {
  const lines = Math.max(1, old.lines.length)
  const number = (value: number) => finiteOr(value, 0)
  const width =
    number(old.bounds.w) +
    number(style.indentLeft) +
    number(style.indentRight) +
    Math.max(0, number(style.indentFirst))
  const height =
    lines * (old.lineHeight + number(style.spaceBefore) + number(style.spaceAfter)) +
    Math.max(0, old.middle - old.lineHeight / 2)
  let margin = Math.max(2, style.size * 0.05)
  for (let round = 0; ; round++, margin *= 2) {
    const box = { w: Math.max(1, width + margin), h: Math.max(1, height + margin) }
    const layout = layoutTextCached({ ...style, box }, measurer)
    if (breaksAlike(layout, old) || round === MOST_DOUBLINGS) return box
  }
}

/** How many drawn letters a letter makes: "ß" is two capitals. */
const glyphsOf = (grapheme: string, { caps }: TextStyle): number => {
  const upper = grapheme.toUpperCase()
  return caps === 'normal' || upper === grapheme ? 1 : splitGraphemes(upper).length
}

/** The text with a line feed wherever its frame broke it. */
function withBreaks(style: TextStyle, { lines }: TextLayout, trims: boolean): string {
  let line = 0
  const paragraphs = style.content.replaceAll('\r\n', '\n').split('\n')
  return paragraphs
    .map((paragraph) => {
      const graphemes = splitGraphemes(paragraph)
      if (graphemes.length === 0) {
        line++
        return ''
      }
      const pieces: string[][] = []
      let at = 0
      while (at < graphemes.length && line < lines.length) {
        const { glyphStart, glyphEnd } = lines[line++]!
        const piece: string[] = []
        for (let left = glyphEnd - glyphStart; left > 0 && at < graphemes.length; at++) {
          piece.push(graphemes[at]!)
          left -= glyphsOf(graphemes[at]!, style)
        }
        pieces.push(piece)
      }
      if (at < graphemes.length) pieces.push(graphemes.slice(at))
      return pieces
        .map((piece, i) => {
          if (trims && i < pieces.length - 1)
            while (piece.length && isWhitespaceText(piece.at(-1)!)) piece.pop()
          return piece.join('')
        })
        .join('\n')
    })
    .join('\n')
}

const IN_BOX: Partial<Record<TextAlign, TextAlign>> = {
  justifyCenter: 'justifyLeft',
  justifyRight: 'justifyLeft',
  justifyAll: 'justifyLeft',
}
const AS_POINT: Partial<Record<TextAlign, TextAlign>> = { justifyCenter: 'center', justifyRight: 'right' }

/** None when the text is of that kind already; its frame also holds the texts that it becomes. */
export function convertTextKind(
  style: TextStyle,
  to: 'box' | 'point',
  measurer: TextMeasurer,
  later: readonly TextStyle[] = [],
): TextConversion | null {
  if (Boolean(style.box) === (to === 'box')) return null
  const old = layoutTextCached(style, measurer)
  const align = (to === 'box' ? IN_BOX : AS_POINT)[style.align] ?? style.align
  const changed = align === style.align ? {} : { align }
  if (to === 'box') {
    const boxes = [style, ...later].map((one) =>
      fitBox({ ...one, align }, layoutTextCached(one, measurer), measurer),
    )
    const box = { w: Math.max(...boxes.map(({ w }) => w)), h: Math.max(...boxes.map(({ h }) => h)) }
    const layout = layoutTextCached({ ...style, align, box }, measurer)
    return { centre: between(old, layout), box, ...changed }
  }
  const content = withBreaks(style, old, align === 'center' || align === 'right')
  const { box: _, ...free } = style
  const layout = layoutTextCached({ ...free, align, content }, measurer)
  return { centre: between(old, layout), ...(content !== style.content && { content }), ...changed }
}

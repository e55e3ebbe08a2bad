/*
 * Sets a styled text as glyphs and lines around an origin: the middle of the frame or, without
 * one, x = 0 and the middle of the stack of lines. layoutText answers a size that isn't finite and
 * positive with an empty layout, and otherwise runs a Layouter once. That splits the content into
 * paragraphs, breaks them into lines if there is a frame, and adds line by line at the height of
 * its centre. Glyphs, lines, word count and ink grow along the way, so lines must be added in
 * reading order and the bounds taken last.
 */
import type { Lru } from '@/common/basics'
import { finiteOr } from '../model/checks'
import { TEXT_LINE_HEIGHT } from '../text/fields'
import type { TextStyle } from '../text/style'
import { Advances } from './advances'
import { glyphInkBox, unionBox } from './boxes'
import { breakLines, type LineRange } from './breaks'
import { cssFontString } from './font'
import { type TextItem, textItems } from './graphemes'
import { areOneWord, joinedLetters, seenOrder } from './rightToLeft'
import type { Box, TextLayout, TextLayoutGlyph, TextLayoutLine, TextMeasurer } from './types'

interface Paragraph {
  items: TextItem[]
  /**
   * Start and end within items, the end not included, as slice takes them.
   */
  lines: LineRange[]
}

/** The way a line is set: to a side, or stretched over the whole width. */
function alignOf({ align, box }: TextStyle, isLast: boolean): TextLayoutLine['hAlign'] {
  if (align === 'left' || align === 'center' || align === 'right') return align
  // Without a frame there is no width to stretch to, so the justified kinds fall back to the left.
  if (!box) return 'left'
  // The last line of a paragraph isn't stretched unless all are: of three lines, justifyRight
  // makes the first two 'justified' and the third 'right'.
  if (!isLast || align === 'justifyAll') return 'justified'
  return align === 'justifyCenter' ? 'center' : align === 'justifyRight' ? 'right' : 'left'
}

/** Ends of the spaces between the words of a line; what stands before or after all words is no gap. */
function gapsOf(items: readonly TextItem[]): Set<number> {
  const first = items.findIndex(({ isSpace }) => !isSpace)
  const last = items.findLastIndex(({ isSpace }) => !isSpace)
  const gaps = new Set<number>()
  // Of several spaces in a row only the last counts, as a letter must follow: "a", two spaces and
  // "b" give the single gap 2.
  for (let i = first + 1; i < last; i++) if (items[i]!.isSpace && !items[i + 1]!.isSpace) gaps.add(i)
  return gaps
}

/**
 * If all items are spaces, findLastIndex gives -1 and the slice is empty.
 */
const withoutTrailingSpaces = (items: readonly TextItem[]) =>
  items.slice(0, items.findLastIndex(({ isSpace }) => !isSpace) + 1)

/** Of letters as they are drawn one by one; each word is as wide as when it is written as a whole. */
function drawnWidths(items: readonly TextItem[], texts: readonly string[], advances: Advances): number[] {
  const positions = advances.positions(items)
  const widths = advances.widths(items.map((item, i) => ({ ...item, text: texts[i]! })))
  let start = 0
  for (let end = 1; end <= items.length; end++) {
    if (end < items.length && items[end]!.isSpace === items[start]!.isSpace) continue
    const sum = widths.slice(start, end).reduce((all, width) => all + width, 0)
    // A run of letters or of spaces is scaled as one: two letters of width 6 that measure 9
    // together get a share of 0.75 and become 4.5 each. A sum of 0 leaves the widths as they are.
    const share = sum > 0 ? (positions[end]! - positions[start]!) / sum : 1
    for (; start < end; start++) widths[start]! *= share
  }
  return widths
}

/** Where the letters of a line stand that is read from the right, at least in a part; null for all others. */
function seenFromLeft(
  items: readonly TextItem[],
  advances: Advances,
  between: (i: number) => number,
): { text: string; x: number; w: number }[] | null {
  const letters = items.map(({ text }) => text)
  const order = seenOrder(letters)
  if (!order) return null
  const joined = joinedLetters(letters)
  const widths = drawnWidths(items, joined, advances)
  const places: { text: string; x: number; w: number }[] = []
  let x = 0
  // x grows in the order seen, but places is filled by the index in the text, so that addLine can
  // look up a letter by its i.
  for (const i of order) {
    places[i] = { text: joined[i]!, x, w: widths[i]! }
    x += widths[i]! + between(i)
  }
  return places
}

/**
 * Holds the state of one layout. Its lists, word count and ink are never reset, so an instance
 * serves a single call of layout.
 */
class Layouter {
  private readonly glyphs: TextLayoutGlyph[] = []
  private readonly lines: TextLayoutLine[] = []
  private readonly font: string
  private readonly middle: number
  private readonly lineHeight: number
  private readonly tracking: number
  private readonly advances: Advances
  /**
   * Stands before the first word until addLine meets one; spaces ahead of all words are written
   * with wordIndex 0.
   */
  private word = -1
  private ink: Box | undefined

  constructor(
    private readonly style: TextStyle,
    private readonly measurer: TextMeasurer,
    prefixes: Lru<readonly number[]>,
  ) {
    this.font = cssFontString(style)
    const { ascent, descent, middle } = measurer.metrics(this.font)
    // If the measurer gives no middle, it is half of ascent less descent: 16 and 4 put the
    // baseline 6 below the middle of the line.
    this.middle = finiteOr(middle, (finiteOr(ascent, 0) - finiteOr(descent, 0)) / 2)
    this.lineHeight = style.leading === 'auto' ? style.size * TEXT_LINE_HEIGHT : style.leading
    // Tracking counts thousandths of the size: 50 at size 20 adds 1 pixel.
    this.tracking = (style.tracking / 1000) * style.size
    this.advances = new Advances(style, measurer, prefixes)
  }

  /**
   * Only for text in a frame, since box is taken for granted. Indents wider than the frame leave
   * 0, not a negative width.
   */
  private roomOf = (line: number) => {
    const { box, indentLeft, indentRight, indentFirst } = this.style
    return Math.max(0, box!.w - indentLeft - indentRight - (line === 0 ? indentFirst : 0))
  }

  private paragraphs(): Paragraph[] {
    const { content, caps, box } = this.style
    return (box ? content.replaceAll('\r\n', '\n') : content).split('\n').map((paragraph) => {
      const items = textItems(paragraph, caps)
      // Without a frame a paragraph stays one line, even an empty one, which so keeps its height
      // in the stack.
      const lines: LineRange[] = box
        ? breakLines(items, this.advances, this.tracking, this.roomOf)
        : [[0, items.length]]
      return { items, lines }
    })
  }

  private startOf(hAlign: TextLayoutLine['hAlign'], width: number, isFirst: boolean): number {
    const { box, indentLeft, indentRight, indentFirst } = this.style
    // The frame is centred on 0: with width 200 and a left indent of 10 a line starts at -90, or
    // at -70 if it is the first and indented by 20 more. Without a frame both edges are 0, so
    // right-aligned text ends there and centred text lies across it.
    const left = box ? -box.w / 2 + indentLeft + (isFirst ? indentFirst : 0) : 0
    const right = box ? box.w / 2 - indentRight : 0
    if (hAlign === 'right') return right - width
    return hAlign === 'center' ? (left + right - width) / 2 : left
  }

  private addLine({ items: all, lines }: Paragraph, index: number, centre: number) {
    const items = all.slice(...lines[index]!)
    // Spaces at the end of a framed line don't count for its width, or centred and right-aligned
    // lines would look shifted. They still become glyphs below.
    const measured = this.style.box ? withoutTrailingSpaces(items) : items
    const positions = this.advances.positions(items)
    const widths = this.advances.widths(items)
    const trackingAt = (i: number) => (areOneWord(items[i]?.text, items[i + 1]?.text) ? 0 : this.tracking)
    let width = positions[measured.length]!
    // Tracking stands only between letters, so n letters take it n - 1 times at most.
    for (let i = 0; i < measured.length - 1; i++) width += trackingAt(i)
    const hAlign = alignOf(this.style, index === lines.length - 1)
    const gaps = hAlign === 'justified' ? gapsOf(items) : null
    // The gaps share the room left over: 200 wide, 170 filled and 3 gaps give 10 each. A line of a
    // single word has no gap and keeps its width.
    const justify = gaps?.size ? (this.roomOf(index) - width) / gaps.size : 0
    width += justify * (gaps?.size ?? 0)

    const x = this.startOf(hAlign, width, index === 0)
    const mid = centre - this.style.baselineShift
    const y = mid + this.middle
    const glyphStart = this.glyphs.length
    const between = (i: number) => trackingAt(i) + (gaps?.has(i) ? justify : 0)
    // Covers only the measured letters. Spaces cut off at the end, and lines without letters read
    // from the right, take their places from positions below.
    const seen = seenFromLeft(measured, this.advances, between)
    let passed = 0
    for (const [i, { text, scale, isSpace }] of items.entries()) {
      if (
        !isSpace &&
        (i === 0 ? index === 0 || this.startsWord(all, lines[index]![0]) : items[i - 1]!.isSpace)
      )
        this.word++
      this.glyphs.push({
        text: seen?.[i]?.text ?? text,
        line: this.lines.length,
        index: this.glyphs.length,
        wordIndex: Math.max(0, this.word),
        // A letter ends where the next one begins; pairs that stand closer begin inside of each other.
        x: x + (seen?.[i]?.x ?? positions[i + 1]! - widths[i]! + i * this.tracking + passed),
        y,
        w: seen?.[i]?.w ?? widths[i]!,
        scale,
      })
      // Added after the glyph is placed, so the space itself stays and only what follows moves on.
      if (gaps?.has(i)) passed += justify
    }
    const text = items.map((item) => item.text).join('')
    // A line drawn as one text can't spread its letters or change size midway, so tracking,
    // stretching or a scaled letter rules it out.
    const plain = this.tracking === 0 && justify === 0 && items.every(({ scale }) => scale === 1)
    const ink = this.inkOf(text, x, y, plain, this.glyphs.slice(glyphStart))
    this.ink = unionBox(this.ink, ink)
    this.lines.push({
      text,
      x,
      y,
      w: width,
      glyphStart,
      glyphEnd: this.glyphs.length,
      justify,
      mid: { x: x + width / 2, y: mid },
      plain,
      hAlign,
      ...(ink && { ink }),
    })
  }

  /** A line that goes on with a word of the line before belongs to that word. */
  private startsWord = (items: readonly TextItem[], at: number) => at === 0 || items[at - 1]!.isSpace

  /**
   * A plain line is measured whole; for others the boxes of the glyphs are united, each measured
   * at its own size. The result is undefined if the measurer knows no ink or finds none.
   */
  private inkOf(text: string, x: number, y: number, plain: boolean, glyphs: readonly TextLayoutGlyph[]) {
    const { measurer, style } = this
    if (!measurer.ink || !text) return undefined
    if (plain) {
      const ink = measurer.ink(text, this.font)
      return ink ? glyphInkBox(ink, x, y) : undefined
    }
    let box: Box | undefined
    for (const glyph of glyphs) {
      if (!glyph.text.trim()) continue
      const ink = measurer.ink(glyph.text, cssFontString(style, style.size * glyph.scale))
      if (ink) box = unionBox(box, glyphInkBox(ink, glyph.x, glyph.y))
    }
    return box
  }

  /** Inside a frame, text that would begin below it is left out. */
  private placeInBox(paragraphs: readonly Paragraph[], { h }: { h: number }) {
    const { spaceBefore, spaceAfter } = this.style
    let pen = -h / 2
    for (const paragraph of paragraphs) {
      pen += spaceBefore
      for (const index of paragraph.lines.keys()) {
        const centre = pen + this.lineHeight / 2
        // The baseline decides, so a line whose lower part hangs out of the frame still shows.
        // Returning here drops all later paragraphs too.
        if (centre + this.middle > h / 2) return
        this.addLine(paragraph, index, centre)
        pen += this.lineHeight
      }
      pen += spaceAfter
    }
  }

  layout(): TextLayout {
    const { box, baselineShift } = this.style
    const paragraphs = this.paragraphs()
    // Without a frame the stack is centred on 0: three lines of height 20 have their centres at
    // -20, 0 and 20.
    if (box) this.placeInBox(paragraphs, box)
    else
      for (const [k, paragraph] of paragraphs.entries())
        this.addLine(paragraph, 0, (k - (paragraphs.length - 1) / 2) * this.lineHeight)

    const { lines, glyphs, lineHeight } = this
    let bounds = { x: 0, y: 0, w: 0, h: 0 }
    // Without glyphs the box stays zero; with no lines at all, Math.min would give Infinity.
    if (glyphs.length > 0) {
      const x = Math.min(...lines.map((line) => line.x))
      const w = Math.max(...lines.map((line) => line.x + line.w)) - x
      const centres = lines.map(({ mid }) => mid.y)
      // Space around paragraphs makes a framed text uneven, so its height comes from the outermost
      // centres, which already hold the baseline shift. An unframed stack is even, and the shift
      // is taken off here.
      const top = box
        ? Math.min(...centres) - lineHeight / 2
        : (-lineHeight * lines.length) / 2 - baselineShift
      const h = box ? Math.max(...centres) + lineHeight / 2 - top : lineHeight * lines.length
      bounds = { x, y: top, w, h }
    }
    return {
      glyphs,
      lines,
      bounds,
      font: this.font,
      lineHeight,
      middle: this.middle,
      ...(this.ink && { ink: this.ink }),
    }
  }
}

export function layoutText(
  style: TextStyle,
  measurer: TextMeasurer,
  prefixes: Lru<readonly number[]>,
): TextLayout {
  if (Number.isFinite(style.size) && style.size > 0) return new Layouter(style, measurer, prefixes).layout()
  const bounds = { x: 0, y: 0, w: 0, h: 0 }
  return { glyphs: [], lines: [], bounds, font: cssFontString(style), lineHeight: 0, middle: 0 }
}

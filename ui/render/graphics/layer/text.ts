/*
 * Draws a laid-out text on a canvas in one of three ways. Text with glyph transforms is drawn
 * letter by letter, simple centred text is left to the browser line by line, and the rest is
 * written from the left on the baseline, as whole lines, words or letters. Fill and stroke are
 * separate passes over the whole text, so their order holds between neighbouring letters too.
 */
import {
  cachedGlyphTransforms,
  cssFontString,
  type GlyphTransform,
  isWhitespaceText,
  joinedAgain,
  layoutTextCached,
  type TextLayerSource,
  type TextLayout,
  type TextLayoutGlyph,
  type TextLayoutLine,
  type TextMeasurer,
  type TextStyle,
} from '@/common/graphics'
import { type DrawContext, directionOf, PLACING } from '../canvas'

/**
 * Canvas ignores a line width that is zero, negative or not finite and would stroke with the one
 * before.
 */
const isStroked = (width: number) => width > 0 && Number.isFinite(width)

type Write = (text: string, x: number, y: number) => void

/** Setting a font costs, also the one that is set already. */
function fontSetter(context: DrawContext) {
  // Holds what this setter has set, not what the context has, so nothing else may change the font
  // while it is in use. Every line gets a new setter.
  let current = ''
  return (font: string) => {
    if (font !== current) context.font = current = font
  }
}

/**
 * A glyph with a scale of 0.8 in a text of size 100 gets a font of size 80.
 */
const fontOf = ({ scale }: TextLayoutGlyph, style: TextStyle, layout: TextLayout) =>
  scale === 1 ? layout.font : cssFontString(style, style.size * scale)

/** Letters of a justified line that follow each other without a gap. */
function drawRuns(glyphs: readonly TextLayoutGlyph[], write: Write) {
  // The loop runs one step past the end to write the last word too. For "ab cde" the runs are 0 to
  // 2 and 3 to 6; several spaces in a row give empty runs, which are not written.
  let start = 0
  for (let i = 0; i <= glyphs.length; i++) {
    if (i < glyphs.length && !isWhitespaceText(glyphs[i]!.text)) continue
    const run = glyphs.slice(start, i)
    // Of a word that is read from the right, the last letter stands first.
    const x = Math.min(...run.map((glyph) => glyph.x))
    if (run.length > 0) write(joinedAgain(run.map(({ text }) => text)), x, run[0]!.y)
    start = i + 1
  }
}

function drawLine(
  context: DrawContext,
  line: TextLayoutLine,
  layout: TextLayout,
  style: TextStyle,
  write: Write,
) {
  const setFont = fontSetter(context)
  setFont(layout.font)
  if (line.plain) return write(line.text, line.x, line.y)
  const glyphs = layout.glyphs.slice(line.glyphStart, line.glyphEnd)
  // Letters that reach for each other are drawn as one word: alone, each is wider than its place.
  const isWhole = style.tracking === 0 || glyphs.some(({ text }) => text.includes('\u200d'))
  // A run is written in a single font, so one scaled glyph sends the whole line to the letters
  // below.
  if (isWhole && glyphs.every(({ scale }) => scale === 1)) {
    // Tracking counts in thousandths of the size: 200 at size 100 is 20px. It is set back
    // afterwards because the next line may be written without it.
    context.letterSpacing = `${(style.tracking / 1000) * style.size}px`
    drawRuns(glyphs, write)
    context.letterSpacing = '0px'
    return
  }
  for (const glyph of glyphs) {
    if (isWhitespaceText(glyph.text)) continue
    setFont(fontOf(glyph, style, layout))
    write(glyph.text, glyph.x, glyph.y)
  }
}

/** Draws letter by letter, each as its animators want it. */
function drawAnimated(
  context: DrawContext,
  layout: TextLayout,
  style: TextStyle,
  transforms: readonly GlyphTransform[],
) {
  // Read once before any letter changes them: each letter multiplies its opacity into the outer
  // alpha and puts its blur behind the outer filter.
  const { globalAlpha, filter } = context
  const { a, b } = context.getTransform()
  // Canvas filters do not follow the transform, so the blur is scaled by hand: a blur of 3 on a
  // context scaled by 2 becomes 6px.
  const blurScale = Math.hypot(a, b) || 1
  const drawGlyph = (glyph: TextLayoutGlyph, isStroke: boolean) => {
    const transform = transforms[glyph.index]!
    const width = transform.strokeWidth ?? style.strokeWidth
    if (isWhitespaceText(glyph.text) || !(transform.opacity > 0) || (isStroke && !isStroked(width))) return
    context.save()
    // The origin moves to the middle of the letter, so that it turns and scales around that point.
    // A letter at x 100 with a width of 60 gets its origin at 130 and is written from -30. The
    // boxes in movedCell follow the same sums and must change together with these.
    context.translate(glyph.x + glyph.w / 2 + transform.trackingPx + transform.dx, glyph.y + transform.dy)
    if (transform.rot) context.rotate((transform.rot * Math.PI) / 180)
    context.scale(transform.sx, transform.sy)
    context.globalAlpha = globalAlpha * transform.opacity
    if (transform.blur > 0) {
      const blur = `blur(${transform.blur * blurScale}px)`
      context.filter = filter && filter !== 'none' ? `${filter} ${blur}` : blur
    }
    context.font = fontOf(glyph, style, layout)
    context.direction = directionOf(glyph.text)
    if (isStroke) {
      context.strokeStyle = transform.stroke ?? style.strokeColor
      context.lineWidth = width
      context.strokeText(glyph.text, -glyph.w / 2, 0)
    } else {
      context.fillStyle = transform.fill ?? style.color
      context.fillText(glyph.text, -glyph.w / 2, 0)
    }
    context.restore()
  }
  context.textAlign = 'left'
  context.textBaseline = 'alphabetic'
  context.lineJoin = 'round'
  // One kind is finished for all letters before the other starts; otherwise the stroke of a letter
  // could cover the fill of the one before.
  for (const isStroke of style.strokeOverFill ? [false, true] : [true, false])
    for (const glyph of layout.glyphs) drawGlyph(glyph, isStroke)
}

/**
 * Holds when nothing needs the places of single letters or an outline, so that a line can be
 * centred by canvas itself around its middle point.
 */
const isCentred = ({ box, align, tracking, baselineShift, caps, strokeWidth }: TextStyle) =>
  !box &&
  align === 'center' &&
  tracking === 0 &&
  baselineShift === 0 &&
  caps !== 'smallCaps' &&
  !isStroked(strokeWidth)

export function drawText(context: DrawContext, source: TextLayerSource, measurer: TextMeasurer): void {
  const { doc: style } = source
  const layout = layoutTextCached(style, measurer)
  if (layout.lines.length === 0) return
  context.save()
  context.textRendering = PLACING
  const transforms = cachedGlyphTransforms(source, layout)
  if (transforms) drawAnimated(context, layout, style, transforms)
  else if (isCentred(style)) {
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    context.font = layout.font
    context.fillStyle = style.color
    for (const { text, mid } of layout.lines) {
      context.direction = directionOf(text)
      context.fillText(text, mid.x, mid.y)
    }
  } else {
    context.textAlign = 'left'
    context.textBaseline = 'alphabetic'
    context.lineJoin = 'round'
    context.lineWidth = style.strokeWidth
    context.strokeStyle = style.strokeColor
    context.fillStyle = style.color
    // The direction is set for each piece of text, as one line can hold words of both directions.
    const written =
      (as: 'strokeText' | 'fillText'): Write =>
      (text, x, y) => {
        context.direction = directionOf(text)
        context[as](text, x, y)
      }
    // The stroke comes first by default, so the fill hides its inner half: of a width of 10, about
    // 5 stay visible outside the letter. Reversed, the whole width lies on top.
    const passes = [...(isStroked(style.strokeWidth) ? [written('strokeText')] : []), written('fillText')]
    for (const write of style.strokeOverFill ? passes.toReversed() : passes)
      for (const line of layout.lines) drawLine(context, line, layout, style, write)
  }
  context.restore()
}

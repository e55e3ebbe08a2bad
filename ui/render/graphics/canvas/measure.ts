import { Lru } from '@/common/basics'
import {
  type FontMetrics,
  fontSizeOf,
  type InkExtent,
  isRightToLeft,
  type TextMeasurer,
  textLayoutGeneration,
} from '@/common/graphics'
import { type CreateCanvas, context2d, createCanvas, type DrawContext } from './canvas'

const FONTS = 256

/** Letters stand between whole pixels on every screen: by itself a page does so on dense ones only, and in no film. */
export const PLACING = 'geometricPrecision'

/** Letters that are read from the right join only in a line that is, too. */
export const directionOf = (text: string) => (isRightToLeft(text) ? 'rtl' : 'ltr')

/** Measures with the fonts that the page really has. */
function createCanvasTextMeasurer(context: DrawContext): TextMeasurer {
  context.textRendering = PLACING
  const fonts = new Lru<FontMetrics>(FONTS)
  let generation = textLayoutGeneration()

  const measure = (text: string, font: string, baseline: CanvasTextBaseline = 'alphabetic') => {
    const { textAlign, textBaseline } = context
    context.font = font
    context.direction = directionOf(text)
    context.textAlign = 'left'
    context.textBaseline = baseline
    const measured = context.measureText(text)
    context.textAlign = textAlign
    context.textBaseline = textBaseline
    return measured
  }

  const metricsOf = (font: string): FontMetrics => {
    const size = fontSizeOf(font)
    const { fontBoundingBoxAscent, fontBoundingBoxDescent, actualBoundingBoxAscent } = measure('M', font)
    const middle = actualBoundingBoxAscent - measure('M', font, 'middle').actualBoundingBoxAscent
    return {
      ascent: fontBoundingBoxAscent ?? 0.8 * size,
      descent: fontBoundingBoxDescent ?? 0.2 * size,
      ...(Number.isFinite(middle) && { middle }),
    }
  }

  return {
    width: (text, font) => measure(text, font).width,
    metrics(font) {
      if (generation !== textLayoutGeneration()) {
        fonts.clear()
        generation = textLayoutGeneration()
      }
      return { ...fonts.get(font, () => metricsOf(font)) }
    },
    ink(text, font): InkExtent | null {
      const measured = measure(text, font)
      const ink = {
        left: measured.actualBoundingBoxLeft,
        right: measured.actualBoundingBoxRight,
        ascent: measured.actualBoundingBoxAscent,
        descent: measured.actualBoundingBoxDescent,
      }
      return Object.values(ink).every(Number.isFinite) ? ink : null
    },
  }
}

/** One for a whole compositor, made when the first text comes. */
export function lazyTextMeasurer(create: CreateCanvas): () => TextMeasurer {
  let measurer: TextMeasurer | undefined
  return () => (measurer ??= createCanvasTextMeasurer(context2d(create(1, 1))))
}

/** For whoever measures a text without drawing it. */
export const pageTextMeasurer = lazyTextMeasurer(createCanvas)

/*
 * Works out the box that a clip's text has to fill and hands it to the cached layout. Settings are
 * read from the clip first, then the box is taken from them or from the free room on the canvas,
 * and only texts that wrap or size themselves are measured at all. The neighbouring modules are
 * passed on from here, so callers have one place to import from.
 */
import type { ClipProps } from '@/common/project'
import { isFittedText } from '../fitted'
import { cachedFitLayout, type FitLayout } from './layout'
import { defaultTextMeasure, type TextMeasure } from './measure'
import { fitStyleOf } from './tokens'

export * from './layout'
export { lettersOf } from './letters'
export * from './measure'
export * from './tokens'

type TextFitSettings = Required<NonNullable<ClipProps['textFit']>>

/**
 * Zero, negative, infinite and unreadable values become null, so that a chain of `??` moves on to
 * the next source.
 */
const positive = (value: unknown) =>
  Number.isFinite(Number(value)) && Number(value) > 0 ? Number(value) : null

/**
 * Settings come in two forms. `textFit` counts when at least one of its switches is on; otherwise
 * a text box with 'shrink' is read as a fixed box that wraps and sizes itself. Its `maxFontSize`
 * is null, which later means the clip's own size, so such a text shrinks but never grows.
 */
function readTextFitSettings(props: ClipProps): TextFitSettings | null {
  const fit = props.textFit as Partial<Record<keyof TextFitSettings, unknown>> | null | undefined
  if (fit && isFittedText(props))
    return {
      fixed: Boolean(fit.fixed),
      w: positive(fit.w),
      h: positive(fit.h),
      autoWrap: Boolean(fit.autoWrap),
      autoSize: Boolean(fit.autoSize),
      maxFontSize: positive(fit.maxFontSize),
    }
  const width = positive(props.textBoxWidth)
  if (props.overflowBehavior !== 'shrink' || !width) return null
  const h = positive(props.textBoxHeight)
  return { fixed: true, w: width, h, autoWrap: true, autoSize: true, maxFontSize: null }
}

interface TextFitOptions {
  canvasW: number
  canvasH: number
  /** Centre of the text in canvas pixels. */
  cx: number
  cy: number
  /** Of the clip, 1 for 100 %. */
  scale?: number
  fontFamily?: string
  outlineWidth?: number
  padX?: number
  padY?: number
}

/**
 * `width` and `height` are missing where the text neither wraps nor sizes itself, since nothing
 * was measured then.
 */
export interface TextFitResult extends Omit<FitLayout, 'width' | 'height'> {
  width?: number
  height?: number
  fixed: boolean
  autoWrap: boolean
  autoSize: boolean
  /** Null where nothing bounds the text. */
  boxW: number | null
  boxH: number | null
}

/** The room around a centre that stays inside the canvas on both sides. */
function roomAround(centre: number, size: number): number {
  // A centre at 480 of 1920 leaves 960. On the edge or outside there would be no room, so the
  // whole size is taken instead.
  const room = 2 * Math.min(centre, size - centre)
  return room > 0 ? room : size
}

/** How a text fills its box: size, line breaks and whether it still overflows. Null for texts that don't fit themselves. */
export function resolveTextFit(
  props: ClipProps,
  text: string,
  options: TextFitOptions,
  measure: TextMeasure = defaultTextMeasure(),
): TextFitResult | null {
  const settings = readTextFitSettings(props)
  if (!settings) return null
  // The layout works in the clip's own pixels before scaling, so the room is divided by it. A
  // mirrored clip has a negative scale; 0 or none counts as 1.
  const scale = Math.abs(options.scale || 1)
  const freeW = roomAround(options.cx, options.canvasW) / scale
  const freeH = roomAround(options.cy, options.canvasH) / scale
  const { fixed, autoWrap, autoSize } = settings
  const setW = settings.w ?? positive(props.textBoxWidth) ?? positive(props.textWidth)
  const setH = settings.h ?? positive(props.textBoxHeight) ?? positive(props.textHeight)
  const boxW = fixed ? (setW ?? freeW) : freeW
  // A fixed box without a height has no lower bound, so only its width can make the text shrink.
  const boxH = fixed ? (setH ?? Number.POSITIVE_INFINITY) : freeH
  const fontSize = Number(props.fontSize) || 48

  const box = {
    fixed,
    autoWrap,
    autoSize,
    boxW: Number.isFinite(boxW) ? boxW : null,
    boxH: Number.isFinite(boxH) ? boxH : null,
  }
  // `overflow` is not examined here, merely reported as false; lines break just where the text has
  // breaks.
  if (!autoWrap && !autoSize) return { fontSize, text, lines: text.split('\n'), overflow: false, ...box }
  const layout = cachedFitLayout(
    {
      ...fitStyleOf(props),
      text,
      fontSize,
      maxFontSize: settings.maxFontSize ?? fontSize,
      fontFamily: options.fontFamily ?? props.fontFamily,
      outlineWidth: options.outlineWidth,
      padX: options.padX,
      padY: options.padY,
      boxW,
      boxH,
      autoWrap,
      autoSize,
    },
    measure,
  )
  return { ...layout, ...box }
}

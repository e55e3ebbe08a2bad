import type { CSSProperties } from 'react'
import { fontFamilyStack } from '@/common/fonts'
import type { Size } from '@/common/geometry'
import { type ClipProps, TEXT_LOOK, type TextLookName } from '@/common/project'
import { drawnWeight, getTextBoxStyle, hexToRgba, type TextFitResult, textStyleCss } from '@/common/text'
import { withOpacity } from './colours'

const px = (value: unknown) => (Number(value) > 0 ? Number(value) : undefined)

const paragraphBoxOf = (props: ClipProps) => {
  const box = props.paragraphMode ? (props.textBox as Partial<Size> | undefined) : undefined
  if (!box && !props.textBoxWidth) return null
  return {
    width: px(box?.width ?? props.textBoxWidth),
    height: px(box?.height ?? props.textBoxHeight),
  }
}

const SIDES: Record<string, string> = {
  left: 'flex-start',
  start: 'flex-start',
  right: 'flex-end',
  end: 'flex-end',
}
const sideOf = (align: unknown) => SIDES[String(align ?? '').toLowerCase()] ?? 'center'
const alignOf = (align: unknown) => (align === 'full' ? 'justify' : align) as CSSProperties['textAlign']

export function fontStyleOf(props: ClipProps, text: string): CSSProperties {
  const chosen = (name: TextLookName) => props[name] || TEXT_LOOK[name].initial
  return {
    fontSize: Number(props.fontSize) || TEXT_LOOK.fontSize.initial,
    fontWeight: drawnWeight(props),
    fontStyle: String(chosen('fontStyle')),
    fontFamily: fontFamilyStack(props.fontFamily, text),
    // The whole shorthand would take the colour of the line away whenever another one is chosen.
    textDecorationLine: String(chosen('textDecoration')),
    textTransform: chosen('textTransform') as CSSProperties['textTransform'],
    letterSpacing: props.letterSpacing ? `${props.letterSpacing}px` : 'normal',
    lineHeight: Number(props.lineHeight) || TEXT_LOOK.lineHeight.initial,
    color: withOpacity(String(chosen('color')), props.colorOpacity),
    textAlign: alignOf(chosen('textAlign')),
  }
}

/** The box of a text that is not fitted: a paragraph, a set width, or as large as its words. */
function boxStyleOf(props: ClipProps): CSSProperties {
  const paragraph = paragraphBoxOf(props)
  const indent = px(props.indent)
  const align = paragraph ? (props.justification ?? (props.textAlign || 'left')) : props.textAlign
  const base: CSSProperties = {
    display: 'flex',
    alignItems: 'center',
    justifyContent: sideOf(align),
    flexShrink: 0,
    whiteSpace: paragraph || (props.textWidth && props.wrapToWidth) ? 'pre-wrap' : 'pre',
    textIndent: indent && `${indent}px each-line`,
  }
  if (paragraph) {
    const columnCount = Number(props.columns)
    return {
      ...base,
      ...paragraph,
      overflow: 'hidden',
      // A text that is too long loses its end, not its beginning.
      alignItems: 'safe center',
      // In a narrow box the words would else be as wide as the longest of them, and lose both their ends.
      overflowWrap: 'anywhere',
      textAlign: alignOf(align),
      ...(columnCount > 1 && { columnCount, columnGap: 16 }),
    }
  }
  const width = px(props.textWidth)
  const height = px(props.textHeight)
  return {
    ...base,
    ...(width && (props.wrapToWidth ? { width, overflowWrap: 'anywhere' } : { minWidth: width })),
    ...(height && { height, overflow: 'hidden', alignItems: 'safe center' }),
  }
}

const EDGES: Record<string, string> = { top: 'flex-start', bottom: 'flex-end' }

/** Only the page can stretch lines, and only those that it breaks itself. */
export const isStretched = ({ textAlign }: ClipProps, fit: TextFitResult | null): boolean =>
  textAlign === 'justify' && Boolean(fit?.fixed && fit.autoWrap)

function fittedBoxStyle(props: ClipProps, fit: TextFitResult): CSSProperties {
  const base: CSSProperties = { display: 'flex', flexShrink: 0, whiteSpace: 'pre', fontSize: fit.fontSize }
  if (!fit.fixed) return { ...base, alignItems: 'center', justifyContent: 'center' }
  return {
    ...base,
    ...(isStretched(props, fit) && { whiteSpace: 'pre-wrap', overflowWrap: 'anywhere' }),
    width: fit.boxW ?? undefined,
    height: fit.boxH ?? undefined,
    overflow: fit.autoSize ? 'visible' : 'hidden',
    // What is cut off of a text that is too long is its end.
    alignItems: `${fit.autoSize ? '' : 'safe '}${EDGES[String(props.verticalAlign)] ?? 'center'}`,
    justifyContent: sideOf(props.justification ?? (props.textAlign || 'center')),
  }
}

/** A box around each line: its room, and its colour with the opacity of all boxes together. */
export interface LineBox {
  room: CSSProperties
  color: string
  opacity: number
}

/** The box behind a text, or behind each of its lines. */
function boxOf(props: ClipProps): LineBox | null {
  if (!props.bgBoxEnabled) return null
  const { bgBoxPaddingX: x = 24, bgBoxPaddingY: y = 12, bgBoxRadius = 12, bgBoxOpacity = 80 } = props
  // The space behind the last letter of a line belongs to nobody.
  const gap = props.bgBoxPerLine ? Number(props.letterSpacing) || 0 : 0
  return {
    room: {
      padding: `${y}px ${Math.max(0, Number(x) - gap)}px ${y}px ${x}px`,
      borderRadius: Number(bgBoxRadius),
      boxDecorationBreak: 'clone',
    },
    color: String(props.bgBoxColor || '#000000'),
    opacity: Number(bgBoxOpacity) / 100,
  }
}

const shapeOf = ({ backgroundShape }: ClipProps) =>
  backgroundShape && backgroundShape !== 'none' ? String(backgroundShape) : null

/** A shape that is chosen for a text takes the place of its box. */
export const backgroundBoxOf = (props: ClipProps) => (shapeOf(props) ? null : boxOf(props))

/** The colour and shape behind a text; a shape without a colour has that of the box, or is half black. */
function groundOf(props: ClipProps): CSSProperties {
  const shape = shapeOf(props)
  const colour =
    props.backgroundColor && props.backgroundColor !== 'transparent' ? String(props.backgroundColor) : null
  if (!shape && !colour) return {}
  const box = shape && boxOf(props)
  const ground = colour ?? (box ? hexToRgba(box.color, box.opacity) : 'rgba(0,0,0,0.5)')
  return {
    '--ground': ground,
    background: ground,
    ...(shape && getTextBoxStyle(shape).style),
  } as CSSProperties
}

export const textBoxStyle = (props: ClipProps, fit: TextFitResult | null): CSSProperties => ({
  ...(fit ? fittedBoxStyle(props, fit) : boxStyleOf(props)),
  // Along a path there is no box that a shape could fill.
  ...(!props.textPath?.pathData && groundOf(props)),
})

const HEX = /^#[0-9a-f]{6}$/i
/** Without the older name of the clip: when that goes, the page forgets the clip, too. */
const FILL_KEYS = ['backgroundImage', 'backgroundClip', 'WebkitTextFillColor', 'color']

function textGradientOf({ fillGradientEnabled, fillGradientTop, fillGradientBottom }: ClipProps) {
  const top = String(fillGradientTop || TEXT_LOOK.fillGradientTop.initial)
  const bottom = String(fillGradientBottom || TEXT_LOOK.fillGradientBottom.initial)
  return fillGradientEnabled && HEX.test(top) && HEX.test(bottom) ? { top, bottom } : null
}

/** What fills the glyphs besides a plain colour, and what else the text's effect brings. */
export function textPaintOf(props: ClipProps): { fill: CSSProperties | null; shadow?: unknown } {
  const effect = textStyleCss(props.textEffect as string | undefined) as Record<string, string | number>
  const gradient = textGradientOf(props)
  const clipped = { backgroundClip: 'text', WebkitTextFillColor: 'transparent' }
  if (gradient)
    return {
      fill: {
        backgroundImage: `linear-gradient(to bottom, ${gradient.top} 15%, ${gradient.bottom} 85%)`,
        ...clipped,
      },
      shadow: effect.textShadow,
    }
  const fill = Object.fromEntries(FILL_KEYS.flatMap((key) => (key in effect ? [[key, effect[key]]] : [])))
  return { fill: Object.keys(fill).length ? fill : null, shadow: effect.textShadow }
}

import { isAnimated } from '../keys/value'
import { findGroup, leavesOf } from '../model/tree'
import type { FrameRate, GraphicLayer, TextSource, Vec2 } from '../model/types'
import { TEXT_LINE_HEIGHT } from '../text/fields'
import { type TextStyle, textStyleAt } from '../text/style'
import { channelsOf, colourOf } from './codecs'
import { ALIGN_ORDER } from './modes'
import type { LottieFont, LottieLayer, LottieTextStyle } from './types'
import { framesOf } from './write'

/** How far a line's middle lies above its baseline, as a share of the size. */
const MIDDLE = 0.3

const lineHeightOf = ({ size, leading }: Pick<TextStyle, 'size' | 'leading'>) =>
  leading === 'auto' || !(leading > 0) ? size * TEXT_LINE_HEIGHT : leading

/** Texts stand on the baseline of their first line there, and around their middle here. */
export function baselineOf(style: Pick<TextStyle, 'size' | 'leading' | 'content' | 'box'>): Vec2 {
  if (style.box) return [0, 0]
  const lines = style.content.split('\n').length
  return [0, ((lines - 1) / 2) * lineHeightOf(style) - MIDDLE * style.size]
}

const fontName = ({ font, weight, italic }: TextStyle) =>
  `${font.split(',')[0]!.replaceAll(/["']/g, '').trim()}-${weight}${italic ? 'Italic' : ''}`

function writeStyle(style: TextStyle): LottieTextStyle {
  const { size, box, strokeWidth } = style
  return {
    t: style.content.replaceAll('\n', '\r'),
    s: size,
    f: fontName(style),
    fc: channelsOf(style.color),
    j: ALIGN_ORDER.indexOf(style.align),
    tr: style.tracking,
    lh: lineHeightOf(style),
    ls: style.baselineShift,
    ca: { normal: 0, allCaps: 1, smallCaps: 2 }[style.caps],
    ...(strokeWidth > 0 && { sc: channelsOf(style.strokeColor), sw: strokeWidth, of: style.strokeOverFill }),
    ...(box && { sz: [box.w, box.h], ps: [-box.w / 2, -box.h / 2] }),
  }
}

/** The text of a layer, with a new version of it wherever something in it changes. */
export function writeText(
  layer: GraphicLayer,
  fps: FrameRate,
  fonts: Map<string, LottieFont>,
): LottieLayer['t'] {
  const group = findGroup(layer.root, 'text')
  const keyed = group ? leavesOf(group).filter(isAnimated) : []
  const times = [...new Set([layer.inPoint, ...keyed.flatMap(({ keys }) => keys.map(({ t }) => t))])]
  const k = times
    .toSorted((a, b) => a - b)
    .map((t) => {
      const style = textStyleAt(layer, t)
      const { font, weight, italic } = style
      const fName = fontName(style)
      const fFamily = font.split(',')[0]!.trim()
      fonts.set(fName, { fName, fFamily, fWeight: String(weight), fStyle: italic ? 'Italic' : 'Regular' })
      return { s: writeStyle(style), t: keyed.length > 0 ? framesOf(t, fps) : 0 }
    })
  return { d: { k }, a: [] }
}

const WEIGHTS: readonly [RegExp, number][] = [
  [/thin/i, 100],
  [/extra ?light/i, 200],
  [/light/i, 300],
  [/medium/i, 500],
  [/semi ?bold|demi/i, 600],
  [/extra ?bold|black|heavy/i, 800],
  [/bold/i, 700],
]

const weightOf = ({ fWeight, fStyle = '' }: LottieFont) =>
  Number(fWeight) || WEIGHTS.find(([name]) => name.test(fStyle))?.[1] || 400

/** A soft break is written as a control character. */
const LINE_END = new RegExp(`\r\n?|${String.fromCharCode(3)}`)

export function readText(stored: LottieTextStyle, fonts: readonly LottieFont[]): TextSource {
  const font = fonts.find(({ fName }) => fName === stored.f) ?? { fFamily: stored.f }
  const size = Number(stored.s) || 72
  const leading = Number(stored.lh) || 0
  const [w, h] = stored.sz ?? []
  return {
    content: String(stored.t ?? '')
      .split(LINE_END)
      .join('\n'),
    font: font.fFamily || 'Inter',
    weight: weightOf(font),
    size,
    color: colourOf(stored.fc ?? [0, 0, 0]),
    align: ALIGN_ORDER[stored.j ?? 0] ?? 'left',
    ...(/italic|oblique/i.test(font.fStyle ?? '') && { italic: true }),
    ...(stored.tr && { tracking: stored.tr }),
    ...(leading > 0 && Math.abs(leading - size * TEXT_LINE_HEIGHT) > 0.01 && { leading }),
    ...(stored.ls && { baselineShift: stored.ls }),
    ...(stored.ca && { caps: stored.ca === 1 ? 'allCaps' : 'smallCaps' }),
    ...(stored.sc && stored.sw
      ? { strokeColor: colourOf(stored.sc), strokeWidth: stored.sw, strokeOverFill: Boolean(stored.of) }
      : {}),
    ...(w && h ? { box: { w, h } } : {}),
  }
}

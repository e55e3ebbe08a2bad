import { inCapitals } from '@/common/basics'
import { framesBetween } from '../keys/between'
import { segmentBezierHandles } from '../keys/easing'
import { isAnimated } from '../keys/value'
import { cssFontString } from '../layout/font'
import type { TextMeasurer } from '../layout/types'
import { findGroup, leavesOf } from '../model/tree'
import type { FrameRate, GraphicLayer, GraphicLeaf, TextSource, Vec2 } from '../model/types'
import { TEXT_LINE_HEIGHT } from '../text/fields'
import { STEPPED_FIELDS, type TextStyle, textStyleAt } from '../text/style'
import { channelsOf, colourOf } from './codecs'
import { ALIGN_ORDER } from './modes'
import type { LottieFont, LottieLayer, LottieTextStyle } from './types'
import { framesOf } from './write'

const lineHeightOf = ({ size, leading }: Pick<TextStyle, 'size' | 'leading'>) =>
  leading === 'auto' || !(leading > 0) ? size * TEXT_LINE_HEIGHT : leading

type Placed = Pick<TextStyle, 'font' | 'weight' | 'italic' | 'size' | 'leading' | 'content' | 'box'>

/** From the middle of a line down to its baseline, and how high the letters of a font reach above that. */
function lettersOf(style: Placed, measurer: TextMeasurer): { middle: number; ascent: number } {
  const { ascent, descent, middle = (ascent - descent) / 2 } = measurer.metrics(cssFontString(style))
  return { middle, ascent }
}

/**
 * Where the middle of a text lies, seen from its place there: the baseline of its first line. Texts in a frame begin at
 * its corner, from which their first baseline lies as far as the letters of the font reach.
 */
export function middleOf(
  style: Placed,
  measurer: TextMeasurer,
  corner?: readonly number[],
  ascent?: number,
): Vec2 {
  const { middle } = lettersOf(style, measurer)
  const { box, size, content } = style
  const lineHeight = lineHeightOf(style)
  if (!box) return [0, ((content.split('\n').length - 1) / 2) * lineHeight - middle]
  const [x = -box.w / 2, y = -box.h / 2] = corner ?? []
  const below = ascent === undefined ? 0 : (ascent * size) / 100 - lineHeight / 2 - middle
  return [x + box.w / 2, y + box.h / 2 + below]
}

const fontName = ({ font, weight, italic }: TextStyle) =>
  `${font.split(',')[0]!.replaceAll(/["']/g, '').trim()}-${weight}${italic ? 'Italic' : ''}`

function writeStyle(style: TextStyle, measurer: TextMeasurer): LottieTextStyle {
  const { size, box, strokeWidth, content, caps } = style
  return {
    // Few players know capitals by their mark alone.
    t: (caps === 'allCaps' ? inCapitals(content) : content).replaceAll('\n', '\r'),
    s: size,
    f: fontName(style),
    fc: channelsOf(style.color),
    j: ALIGN_ORDER.indexOf(style.align),
    tr: style.tracking,
    lh: lineHeightOf(style),
    ls: style.baselineShift,
    ca: { normal: 0, allCaps: 1, smallCaps: 2 }[caps],
    ...(strokeWidth > 0 && { sc: channelsOf(style.strokeColor), sw: strokeWidth, of: style.strokeOverFill }),
    ...(box && { sz: [box.w, box.h], ps: [...cornerOf(style, measurer)] }),
  }
}

/** The corner of a frame that has the first line where it is here. */
function cornerOf(style: TextStyle, measurer: TextMeasurer): Vec2 {
  const [x, y] = middleOf(style, measurer, undefined, ascentOf(style, measurer))
  return [-style.box!.w / 2 - x, -style.box!.h / 2 - y]
}

/** As fonts are described there: in hundredths of their size. */
const ascentOf = (style: TextStyle, measurer: TextMeasurer) =>
  (lettersOf(style, measurer).ascent / style.size) * 100

/** What goes over from key to key needs a version for each picture on the way. */
const timesOf = ({ matchName, keys }: GraphicLeaf, fps: FrameRate): number[] =>
  keys.flatMap((key, i) => {
    const next = keys[i + 1]
    const flows = next && !STEPPED_FIELDS.has(matchName) && segmentBezierHandles(key, next) !== 'hold'
    return flows ? [key.t, ...framesBetween(key.t, next.t, fps)] : [key.t]
  })

/** The text of a layer, with a new version of it wherever something in it changes. */
export function writeText(
  layer: GraphicLayer,
  fps: FrameRate,
  fonts: Map<string, LottieFont>,
  measurer: TextMeasurer,
): LottieLayer['t'] {
  const group = findGroup(layer.root, 'text')
  const keyed = group ? leavesOf(group).filter(isAnimated) : []
  const times = [...new Set([layer.inPoint, ...keyed.flatMap((leaf) => timesOf(leaf, fps))])]
  const middleAt = (t: number) => middleOf(textStyleAt(layer, t), measurer)[1]
  const k = times
    .toSorted((a, b) => a - b)
    .map((t) => {
      const style = textStyleAt(layer, t)
      const { font, weight, italic } = style
      const fName = fontName(style)
      const fFamily = font.split(',')[0]!.trim()
      fonts.set(fName, {
        fName,
        fFamily,
        fWeight: String(weight),
        fStyle: italic ? 'Italic' : 'Regular',
        ascent: ascentOf(style, measurer),
      })
      const written = writeStyle(style, measurer)
      // A text that grows does so around its middle, not above its first line.
      const raised = style.box ? 0 : middleAt(t) - middleAt(layer.inPoint)
      return { s: { ...written, ls: written.ls! + raised }, t: keyed.length > 0 ? framesOf(t, fps) : 0 }
    })
  // Players stop at a text that says nothing of how its letters are grouped and what path they follow.
  return { d: { k }, a: [], p: {}, m: { g: 1, a: { a: 0, k: [0, 0] } } }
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

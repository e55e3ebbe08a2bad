/*
 * Splits a text into units and works out how strongly each is animated, as an amount from 0 to 1.
 * The amount starts from the unit's position in a percent range moved by an offset, may pass
 * through an expression, and can then be combined with other selectors and wiggled. The offset
 * itself can come from eased keyframes. All of it is computed from the arguments, with no state
 * kept here.
 */
import { clamp01 } from '@/common/basics'
import { around } from '@/common/easing'
import { SELECTOR_MODES, SELECTOR_SHAPES } from '@/common/graphics'
import { splitWords } from '@/common/text'
import { type ExpressionContext, ExpressionEngine } from '@/ui/render/expressions'
import type { OffsetKeyframe, TextRangeSelector, TextUnit, UnitBase, WigglySelector } from './types'

export function splitTextUnits(text: string, basedOn: UnitBase | undefined): TextUnit[] {
  // Spreading goes by code points, so a surrogate pair stays one character. Lines lose their
  // breaks, whereas in a split by characters a break is a unit that does not count as a space.
  const parts = basedOn === 'words' ? splitWords(text) : basedOn === 'lines' ? text.split('\n') : [...text]
  const isSpace = (part: string) =>
    basedOn === 'words' ? /^\s+$/.test(part) : basedOn === 'lines' ? false : part === ' '
  return parts.map((part, index) => ({ text: part, index, isSpace: isSpace(part) }))
}

/** How much a unit is animated, by its place in the selector's range. */
export function rangeShapeAmount(index: number, count: number, selector: TextRangeSelector, offset: number) {
  // Five units stand at 0, 25, 50, 75 and 100 percent; a single one is put in the middle.
  const position = count > 1 ? (index / (count - 1)) * 100 : 50
  const low = (selector.start ?? 0) + offset
  const high = (selector.end ?? 100) + offset
  if (selector.uncovers) {
    // Testing the upper end first also covers a range without width, which would otherwise divide
    // by zero. Between the ends the amount follows a smoothstep: a quarter of the way gives about
    // 0.16.
    if (position >= high) return 1
    const f = position > low ? (position - low) / (high - low) : 0
    return f * f * (3 - 2 * f)
  }
  if (position < low || position > high || high <= low) return 0
  // The own-property check keeps inherited names such as "constructor" from passing as shapes;
  // unknown ones become square.
  const shape = Object.hasOwn(SELECTOR_SHAPES, selector.shape ?? '') ? selector.shape! : 'square'
  return SELECTOR_SHAPES[shape]((position - low) / (high - low))
}

export function rangeSelectorAmount(
  index: number,
  count: number,
  selector: TextRangeSelector,
  offset: number,
  context: Pick<ExpressionContext, 'time' | 'clipDuration' | 'thisLayer'> = {},
): number {
  const amount = rangeShapeAmount(index, count, selector, offset)
  if (selector.type !== 'expression' || !selector.expression) return amount
  // The expression can read the place and the count under two names each, and gets the amount of
  // the plain range to build on.
  const params = {
    __customCode: selector.expression,
    textIndex: index,
    unitIndex: index,
    textTotal: count,
    totalUnits: count,
    selectorValue: amount,
  }
  const { time = 0, clipDuration = 1 } = context
  return clamp01(
    ExpressionEngine('custom', params, time, amount, clipDuration, {
      ...context,
      thisProperty: 'rangeSelector',
    }),
  )
}

/**
 * Unknown modes add. The clamp applies at each step, so an excess is not carried into the next
 * selector.
 */
export const combineSelectorAmounts = (a: number, b: number, mode = '') =>
  clamp01((Object.hasOwn(SELECTOR_MODES, mode) ? SELECTOR_MODES[mode as 'add'] : SELECTOR_MODES.add)(a, b))

/**
 * Each curve runs from 0 to 1; ease-out is already at 0.875 halfway.
 */
export const EASINGS: Readonly<Record<string, (r: number) => number>> = {
  'ease-out': (r) => 1 - (1 - r) ** 3,
  'ease-in': (r) => r ** 3,
  'ease-in-out': (r) => (r < 0.5 ? 4 * r ** 3 : 1 - (2 - 2 * r) ** 3 / 2),
}

export const easeAmount = (easing: string | undefined, r: number) =>
  easing && Object.hasOwn(EASINGS, easing) ? EASINGS[easing]!(r) : r

/** The offset of a selector in percent; the later keyframe shapes the way to itself. */
export function offsetKeyframeValue(keyframes: readonly OffsetKeyframe[] | undefined, progress: number) {
  const found = around(keyframes ?? [], progress)
  if (!found) return 0
  const [from, to, share] = found
  return from.value + (to.value - from.value) * easeAmount(to.easing, share)
}

/** Shifts each unit's offset by up to 30 percent, always alike for the same seed. */
export function randomShift(index: number, seed = 0): number {
  // The fraction of a large sine serves as a hash, so a unit gets the same shift on every frame
  // without stored state. A fraction of 0.75 becomes 50 and then a shift of 15 percent.
  const hash = Math.sin(12.9898 * index + 78.233 * seed) * 43758.5453
  return 0.3 * ((hash - Math.floor(hash)) * 200 - 100)
}

export function wiggledAmount(amount: number, index: number, time: number, wiggly: WigglySelector): number {
  const { frequency, spatial, maxAmount } = wiggly
  // Spatial sets how alike neighbours move: at 100 all share one phase, at 50 each is half a turn
  // from the next. Frequency counts in radians per second.
  const phase = index * (1 - (spatial || 50) / 100) * 2 * Math.PI
  const wave = Math.sin(time * (frequency || 2) + phase)
  // A maximum of 100 swings the amount by 0.5 either way; what passes 0 or 1 is cut off.
  return clamp01(amount + (0.5 * wave * (maxAmount || 100)) / 100)
}

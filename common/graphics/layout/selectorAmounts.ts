/*
 * Works out how strongly an animator acts on each glyph of a layout. animatorAmounts takes the
 * selectors in order: glyphs are grouped into units, a range or wiggle gives each unit a value,
 * and the mode combines that value with the amount so far. The groups depend only on the layout
 * and on what is counted, so they can be cached between calls, but a cache must not be used with
 * another layout.
 */
import { clamp, clamp01, getOrMake } from '@/common/basics'
import { seededPermutation } from '@/common/random'
import { smoothstep, valueNoise1D } from '../operators/noise'
import type { RangeSelector, TextSelector, WigglySelector } from '../text/selectors'
import { isWhitespaceText } from './graphemes'
import type { TextLayout } from './types'

/** What a selector counts, and which of them each letter belongs to; -1 for none. */
interface SelectorUnits {
  count: number
  unitOf: readonly number[]
}

function selectorUnits({ glyphs }: TextLayout, basedOn: TextSelector['basedOn']): SelectorUnits {
  const places = new Map<number, number>()
  // Units are numbered as they first appear, so the numbers have no holes even where a wordIndex
  // or line is missing among the glyphs.
  const inOrder = (key: number) => getOrMake(places, key, () => places.size)
  const unitOf = glyphs.map(({ text, index, wordIndex, line }) => {
    if (basedOn === 'characters') return inOrder(index)
    if (basedOn === 'lines') return inOrder(line)
    // Spaces take no place in the count, and animatorAmounts gives them the value 0.
    return isWhitespaceText(text) ? -1 : inOrder(basedOn === 'words' ? wordIndex : index)
  })
  return { count: places.size, unitOf }
}

export const SELECTOR_SHAPES: Readonly<Record<RangeSelector['shape'], (x: number) => number>> = {
  square: () => 1,
  rampUp: (x) => x,
  rampDown: (x) => 1 - x,
  triangle: (x) => (x < 0.5 ? 2 * x : 2 * (1 - x)),
  round: (x) => Math.sin(Math.PI * x),
  smooth: (x) => 0.5 - 0.5 * Math.cos(2 * Math.PI * x),
}

function eased(value: number, { easeHigh, easeLow }: RangeSelector): number {
  // Mixes the value with its smoothstep, by easeHigh from 0.5 up and by easeLow below. An ease of
  // 0 changes nothing, and a negative one counts as 0.
  const v = clamp01(value)
  return clamp01(v + (smoothstep(v) - v) * clamp01((v >= 0.5 ? easeHigh : easeLow) / 100))
}

function rangeSelectorAmounts(selector: RangeSelector, count: number): number[] {
  const amounts = new Array<number>(count).fill(0)
  // Percentages become places among the units: of 10 units, 25 to 50 is 2.5 to 5. A square then
  // gives the third unit 0.5 and the next two 1. Ends in the wrong order are swapped below.
  const unit = selector.units === 'index' ? 1 : count / 100
  const ends = [selector.start, selector.end].map((end) => (end + selector.offset) * unit)
  const [start, end] = [Math.min(...ends), Math.max(...ends)]
  // An empty range selects nothing, and its length would be a divisor of 0 below.
  if (end === start) return amounts
  const order = selector.randomize ? seededPermutation(count, selector.seed) : null
  for (let i = 0; i < count; i++) {
    const centre = i + 0.5
    let value = 0
    // A range that ends inside of a letter takes a part of it.
    if (selector.shape === 'square') value = Math.max(0, Math.min(end, i + 1) - Math.max(start, i))
    else if (centre >= start && centre <= end)
      value = SELECTOR_SHAPES[selector.shape]((centre - start) / (end - start))
    // The shape runs along i; a random order only changes which unit receives the value.
    amounts[order ? order[i]! : i] = (eased(value, selector) * selector.amount) / 100
  }
  return amounts
}

function wigglyAmounts(selector: WigglySelector, count: number, seconds: number, channel: number): number[] {
  // How far apart neighbours read the noise: at correlation 100 it is 0 and all units move as one.
  const step = (1 - selector.correlation / 100) * (1 + selector.spatialPhase / 360)
  const base = seconds * selector.wigglesPerSecond + selector.temporalPhase / 360
  const [least, most] = [selector.minAmount / 100, selector.maxAmount / 100]
  return Array.from({ length: count }, (_, i) => {
    const noise = valueNoise1D(selector.seed, channel, base + i * step)
    // Spreads noise from -1 to 1 over the range: between -50 and 100 percent, a noise of 0 gives
    // 0.25.
    return least + ((noise + 1) / 2) * (most - least)
  })
}

/**
 * Doesn't cross 0 if both have the same sign: 0.3 less 0.5 gives 0, while 0.3 less -0.5 gives 0.8.
 */
function subtracted(all: number, value: number): number {
  const rest = all - value
  if (all >= 0 && value >= 0) return Math.max(0, rest)
  return all <= 0 && value <= 0 ? Math.min(0, rest) : rest
}

export const SELECTOR_MODES: Readonly<Record<TextSelector['mode'], (all: number, value: number) => number>> =
  {
    add: (all, value) => all + value,
    subtract: subtracted,
    intersect: (all, value) => all * value,
    min: Math.min,
    max: Math.max,
    difference: (all, value) => Math.abs(all - value),
  }

export type UnitsCache = Map<TextSelector['basedOn'], SelectorUnits>

/** How much an animator takes hold of each letter, from -1 to 1. */
export function animatorAmounts(
  layout: TextLayout,
  selectors: readonly TextSelector[],
  seconds: number,
  isSecondDimension: boolean,
  cache: UnitsCache = new Map(),
): number[] {
  const { length } = layout.glyphs
  const [first] = selectors
  if (!first) return new Array<number>(length).fill(1)
  // What takes away needs something to take from.
  const start = first.mode === 'add' || first.mode === 'max' ? 0 : 1
  let amounts = new Array<number>(length).fill(start)
  for (const selector of selectors) {
    const { basedOn } = selector
    const { count, unitOf } = getOrMake(cache, basedOn, () => selectorUnits(layout, basedOn))
    const values =
      selector.kind === 'range'
        ? rangeSelectorAmounts(selector, count)
        : wigglyAmounts(selector, count, seconds, isSecondDimension && !selector.lockDimensions ? 1 : 0)
    const combine = SELECTOR_MODES[selector.mode]
    // Clamped after each selector, not just at the end: adding 0.8 twice gives 1, and subtracting
    // 0.5 then leaves 0.5, not 1.1.
    amounts = amounts.map((all, glyph) => clamp(combine(all, values[unitOf[glyph]!] ?? 0), -1, 1))
  }
  return amounts
}

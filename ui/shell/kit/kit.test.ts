/*
 * Checks the parts of the kit that work without a drawn screen: reading and writing numbers,
 * placing popovers, finding menu entries, throttling, and reading the pointer and the wheel.
 * Tables pair an input with its exact result, so a changed rounding rule or margin shows up as one
 * failing row. Time and input are driven by hand: the throttle runs on fake timers, and the drag
 * gets a bare EventTarget as its window.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { formatBytes } from '@/common/basics'
import { formatElapsed } from './elapsed'
import { holdPointer, isPointerHeld, wheelZoom } from './events'
import { stepDecimals, typedNumber } from './form/numberText'
import { logSliderPosition, logSliderValue } from './form/sliderScale'
import { throttle } from './form/useThrottledCallback'
import { iconGlyphName } from './icons/names'
import { typedIndex } from './popover/menuKeys'
import { placePopover, popoverPosition } from './popover/placement'

describe('a number field', () => {
  // Typed values land on a step and inside the range: 12.75 lies halfway between 12.5 and 13 and
  // goes up, 20000 is cut to 10000. With both separators present, the last one marks the decimals.
  // 1:30 counts as 90 seconds, and text without a number gives null, not 0.
  const format = { min: 0, max: 10_000, step: 0.5 }
  it.each([
    ['12,75', 13],
    ['12.75', 13],
    ['1.200,5', 1200.5],
    ['1,200.5', 1200.5],
    ['20000', 10_000],
    ['-3', 0],
    ['1:30', 90],
    ['abc', null],
    ['−3 px', 0],
  ])('reads "%s" as %s', (text, value) => expect(typedNumber(text, format)).toBe(value))

  // With its own `decimals`, a field keeps finer values than its step: rounding to steps of 0.1
  // would lose the 0.25.
  it('takes a quarter of the speed where it shows two decimals', () =>
    expect(typedNumber('0,25', { min: 0.1, max: 10, step: 0.1, decimals: 2 })).toBe(0.25))

  it.each([
    [1, 0],
    [0.5, 1],
    [0.0001, 3],
    [1e-7, 3],
    [0, 0],
  ])('shows a step of %s with %s decimals', (step, decimals) => expect(stepDecimals(step)).toBe(decimals))
})

// Both halves are straight lines: 50 is half of the first 100 and sits at 250, while 550 is
// halfway from 100 to 1000 and sits at 750. Each pair is checked in both directions, so a value
// survives the trip to the slider and back.
it.each([
  [0, 0],
  [50, 250],
  [100, 500],
  [550, 750],
  [1000, 1000],
])('gives the first 100 of 1000 half of the slider (%s at %s)', (value, position) => {
  expect(logSliderPosition(value, 0, 1000)).toBe(position)
  expect(logSliderValue(position, 0, 1000)).toBe(value)
})

describe('a popover', () => {
  const page = { width: 1000, height: 700 }
  const trigger = (top: number, left = 500) => ({ top, bottom: top + 30, left, right: left + 100 })

  it('opens above a trigger near the lower edge and keeps a useful height', () => {
    // Counted from the lower edge, 700 - 650 plus a gap of 4 gives 54. The height is the 650 above
    // the trigger less that gap and a margin of 8.
    const low = popoverPosition(trigger(650), { width: 0, height: 240 }, 'left', page)
    expect(low).toMatchObject({ bottom: 54, maxHeight: 638 })
    // Neither side has 120 px here, with 60 above and 40 below, yet the height does not shrink
    // under that.
    const squeezed = popoverPosition(trigger(60), { width: 0, height: 240 }, 'left', {
      width: 1000,
      height: 130,
    })
    expect(squeezed.maxHeight).toBe(120)
  })

  it('stays inside of the window with its whole width', () => {
    // For a right-aligned popover `left` is the place of its right edge: a width of 300 plus the
    // margin of 8.
    expect(popoverPosition(trigger(10, 0), { width: 300, height: 100 }, 'right', page).left).toBe(308)
    expect(popoverPosition(trigger(10, 900), { width: 300, height: 100 }, 'left', page).left).toBe(692)
    expect(placePopover(trigger(10, 1200), 300, 100)).toMatchObject({ align: 'right', placement: 'below' })
  })
})

describe('letters typed in an open menu', () => {
  // A longer text may stay on the current entry, a repeated letter steps on to the next match, and
  // the search wraps: `k` from kreuz at 4 returns to kreis at 1.
  const labels = ['linie', 'kreis', 'pfeil', 'spirale', 'kreuz', 'stern', 'audio gain']
  it.each([
    ['k', -1, 'kreis'],
    ['kreis', 1, 'kreis'],
    ['kreu', 1, 'kreuz'],
    ['kk', 1, 'kreuz'],
    ['k', 4, 'kreis'],
    ['audio g', 6, 'audio gain'],
    ['kx', 1, undefined],
  ])('"%s" from entry %s leads to %s', (typed, current, label) =>
    expect(labels[typedIndex(labels, current, typed)]).toBe(label),
  )
})

describe('a throttled call', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  it('runs at once, then once a period with the newest arguments', () => {
    const seen: number[] = []
    const { throttled } = throttle((value: number) => void seen.push(value), 100)
    // Fifty calls 20 ms apart fill 1000 ms, so about ten periods of 100 ms plus the first and the
    // last run.
    for (let value = 0; value < 50; value++) {
      throttled(value)
      vi.advanceTimersByTime(20)
    }
    // Leaves time for the call still waiting, which has to bring the last value, 49.
    vi.advanceTimersByTime(200)
    expect(seen.length).toBeGreaterThanOrEqual(10)
    expect(seen.length).toBeLessThanOrEqual(12)
    expect([seen[0], seen.at(-1)]).toEqual([0, 49])
  })
})

// Rounds to the nearest second before splitting, so 59.5 s carries over into a full minute.
it.each([
  [59_499, '0:59'],
  [59_500, '1:00'],
  [3_725_000, '1:02:05'],
  [-1, ''],
  [Number.NaN, ''],
])('writes %s ms as "%s"', (milliseconds, text) => expect(formatElapsed(milliseconds)).toBe(text))

// TB is the largest unit, so larger sizes count on in it.
it.each([
  [0, '0 B'],
  [1536, '1,5 KB'],
  [1048576, '1 MB'],
  [3 * 1024 ** 5, '3072 TB'],
])('writes %s bytes as "%s"', (bytes, text) => expect(formatBytes(bytes)).toBe(text))

// An unknown id comes back unchanged. `constructor` is a name that every plain object inherits, so
// a careless table lookup would find a function there.
it.each([
  ['', 'help_outline'],
  ['rotate-ccw', 'rotate_left'],
  ['movie', 'movie'],
  ['constructor', 'constructor'],
])('draws the icon "%s" as %s', (id, glyph) => expect(iconGlyphName(id)).toBe(glyph))

it('a hand that trembles in a click drags nothing, and Escape puts back what is dragged', () => {
  vi.stubGlobal('window', new EventTarget())
  const element = Object.assign(new EventTarget(), { setPointerCapture() {} })
  const pressed = { currentTarget: element, pointerId: 1, clientX: 10, clientY: 10 }
  const moves: number[] = []
  const ends: boolean[] = []
  holdPointer(
    pressed as never,
    ({ clientX }) => moves.push(clientX),
    (isGivenUp) => ends.push(isGivenUp),
  )
  const move = (clientX: number) =>
    element.dispatchEvent(Object.assign(new Event('pointermove'), { clientX, clientY: 10 }))
  // 11 and 12 are too close to the start at 10 to count. Once 30 has begun the drag, even 11 is
  // reported.
  for (const clientX of [11, 12, 30, 11]) move(clientX)
  // What it lies in, such as a menu, stays open.
  expect(isPointerHeld()).toBe(true)
  const heard: string[] = []
  const press = (repeat: boolean) =>
    window.dispatchEvent(Object.assign(new Event('keydown'), { key: 'Escape', repeat }))
  press(false)
  expect(isPointerHeld()).toBe(false)
  // Added after the drag's own listeners, so it hears just what they let through.
  window.addEventListener('keydown', (event) => heard.push((event as KeyboardEvent).key))
  // Held on, it means nothing else; pressed again it does.
  press(true)
  expect(heard).toEqual([])
  window.dispatchEvent(new Event('keyup'))
  press(false)
  expect(heard).toEqual(['Escape'])
  // The drag is over: neither this move nor the lost capture may add anything. The final 10 in
  // `moves` is the start, reported again by Escape.
  move(40)
  window.dispatchEvent(new Event('lostpointercapture'))
  expect([moves, ends]).toEqual([[30, 11, 10], [true]])
})

// A notch counts as one step whether it arrives as 120, 100 or 50. Small turns zoom smoothly
// instead: twenty that add up to -100 · ln 2 multiply to 2.
it.each([
  ['a wheel that turns by one step', [-120], 1.15],
  ['three steps that come as one', [-300], 1.15 ** 3],
  ['a step back', [100], 1 / 1.15],
  ['a step back on a screen with twice the pixels', [50], 1 / 1.15],
  ['fingers that spread to twice their distance', Array(20).fill((-100 * Math.LN2) / 20), 2],
])('%s enlarges as far', (_, turns, factor) =>
  expect(turns.reduce((size, turn) => size * wheelZoom(turn), 1)).toBeCloseTo(factor),
)

/*
 * Holds the look and the timing of titles to exact numbers: scrolling, waiting, splitting into
 * units, shadows, gradients and alignment. The tests call the functions directly and compare
 * texts, numbers and style objects, so nothing is rendered. Clips are bare objects cast to their
 * type and carry just the fields that a case needs. Where widths of letters matter, a made-up
 * measure or a fixed share of the font size keeps the results independent of installed fonts.
 */
import type { CSSProperties } from 'react'
import { describe, expect, test } from 'vitest'
import type { ClipProps } from '@/common/project'
import { applyTextTransform } from '@/common/text'
import type { ActiveClip } from '@/common/timeline'
import type { Scene } from '../scene'
import { asInOneLine } from './asInOneLine'
import { groundsOf } from './grounds'
import { animationTime, textAt } from './moment'
import { lineThrough } from './pieces'
import { type TextRoom, textRoom } from './room'
import { movedSeconds, rollCrawlTransform, titleTransform } from './scroll'
import { textShadows } from './shadows'
import { textBoxStyle } from './typography'
import { textUnits } from './units'

describe('rolling titles', () => {
  test('pick up speed and stop without a jump', () => {
    // With two seconds to reach full speed, the first second covers 1² / (2 · 2) = 0.25 seconds'
    // worth of the way.
    expect(movedSeconds(1, 10, 2, 2)).toBe(0.25)
    const speedAt = (time: number) =>
      (movedSeconds(time + 0.01, 10, 2, 2) - movedSeconds(time, 10, 2, 2)) / 0.01
    // Going from 0 to 1 in two seconds changes the speed by 0.05 in each tenth, so 0.06 leaves
    // room for rounding but not for a jump.
    for (let time = 0; time < 9.9; time += 0.1)
      expect(Math.abs(speedAt(time + 0.1) - speedAt(time))).toBeLessThan(0.06)
    expect([speedAt(0), speedAt(5), speedAt(9.99)].map((speed) => Math.round(speed))).toEqual([0, 1, 0])
  })

  const room = { canvas: { width: 1920, height: 1080 }, middle: { x: 960, y: 540 }, scale: 1 }

  test('start at their own place if wanted', () => {
    // The plain pixels show that the length of the text plays no part here: after two seconds it
    // is 100 pixels to the left of its own place.
    expect(rollCrawlTransform({ type: 'crawl' }, 2, 10, room)).toBe('translateX(-100px)')
  })

  /** Where a text of a length has its first and last line, in pixels of the frame. */
  const edges = (transform: string, length: number, { middle, scale }: TextRoom, axis: 'x' | 'y') => {
    // The percentage counts the text's own length, as in any CSS translation. A transform without
    // this `calc` form matches nothing, and the destructuring throws.
    const [, share, way] = /calc\(([-\d.]+)% \+ ([-\d.]+)px\)/.exec(transform)!
    // The move is scaled together with the text. For a length of 200 at scale 1, `50% + 540px`
    // from the middle 540 gives 540 + 100 + 540 = 1180, so the first line is at 1080 and the last
    // at 1280.
    const place = middle[axis] + scale * ((Number(share) / 100) * length + Number(way))
    return [place - (scale * length) / 2, place + (scale * length) / 2].map(Math.round)
  }

  test.each<[string, Partial<TextRoom>, number]>([
    ['a few lines', {}, 200],
    ['more lines than the frame holds', {}, 3500],
    ['enlarged lines below the middle', { scale: 2, middle: { x: 960, y: 800 } }, 400],
  ])('come in at one edge and leave at the other: %s', (_, place, length) => {
    const own = { ...room, ...place }
    const at = (share: number, mode: 'roll' | 'crawl') => titleTransform(mode, share, own)
    // At share 0 the first line just touches the lower edge, at share 1 the last one has just
    // reached the upper edge; a crawl does the same from right to left.
    expect(edges(at(0, 'roll'), length, own, 'y')[0]).toBe(1080)
    expect(edges(at(1, 'roll'), length, own, 'y')[1]).toBe(0)
    expect(edges(at(0, 'crawl'), length, own, 'x')[0]).toBe(1920)
    expect(edges(at(1, 'crawl'), length, own, 'x')[1]).toBe(0)
    // At time 0 a text with a set speed must be just out of sight. Turned round, it waits beyond
    // the opposite edge, so there its end is what touches the frame.
    const steady = (type: 'roll' | 'crawl', direction?: 'down' | 'right') =>
      rollCrawlTransform({ type, direction, startOffscreen: true, speed: 100 }, 0, 10, own)
    expect(edges(steady('roll'), length, own, 'y')[0]).toBe(1080)
    expect(edges(steady('roll', 'down'), length, own, 'y')[1]).toBe(0)
    expect(edges(steady('crawl'), length, own, 'x')[0]).toBe(1920)
    expect(edges(steady('crawl', 'right'), length, own, 'x')[1]).toBe(0)
  })
})

test('a title that moves or grows keeps its lines and its size on the way', () => {
  const canvas = { width: 1920, height: 1080 }
  const keyframes = {
    posX: [-1500, 0, 700].map((value, time) => ({ time, value })),
    scale: [0, 150, 100].map((value, time) => ({ time, value })),
  }
  // The moments lie on the first keyframe, between two of them and on the last, where position and
  // scale differ each time.
  const rooms = [0, 0.7, 2].map((timelineClipTime) =>
    textRoom({ id: 't', duration: 3, keyframes, timelineClipTime, props: { posY: 90 } } as never, canvas, {
      x: 50,
      y: 50,
    }),
  )
  // The room stays the same throughout: scale 1.5 is the largest keyframe, 150 percent, and the
  // height is 540 + 90. A room that followed the movement would break the lines anew on the way.
  for (const room of rooms) expect(room).toEqual({ canvas, middle: { x: 960, y: 630 }, scale: 1.5 })
})

test('a responsive title waits between its way in and its way out', () => {
  const responsiveTime = { enabled: true, introDuration: 1, outroDuration: 1 }
  const at = (time: number) => animationTime(time, 10, { responsiveTime })
  // One second in and one second out make an animation of two seconds. From 1 to 9 it stands at 1,
  // then goes on: 9.5 lies 8 seconds of waiting later than 1.5.
  expect([0.5, 1, 5, 9, 9.5].map(at)).toEqual([0.5, 1, 1, 1, 1.5])
})

test('a responsive title that was copied for a longer name waits until that is written', () => {
  const writes = {
    property: 'opacity',
    baseValue: 0,
    targetValue: 100,
    rangeType: 'character',
    stagger: 0.08,
  }
  // Gives the pieces that are not fully transparent at second 5 of 8, in the middle of the wait,
  // where the animation's own clock stands at 1.
  const seen = (text: string, changes = {}, more: object[] = []) => {
    const textAnimators = [{ ...writes, ...changes }, ...more]
    const responsiveTime = { enabled: true, introDuration: 1, outroDuration: 1 }
    const props = { text, textAnimators, responsiveTime }
    const clip = { type: 'text', duration: 8, props } as unknown as ActiveClip
    const units = textUnits(clip, text, 5, animationTime(5, 8, props))!
    return units.filter(({ style }) => style.opacity !== 0).map((unit) => unit.text)
  }
  // Thirty characters at 0.08 seconds each need about 2.4 seconds, more than the one second of the
  // way in. By the held clock alone, only about the first dozen would have begun.
  const name = 'Prof. Dr. Maximilian Schneider'
  expect(seen(name).join('')).toBe(name)
  expect(seen(name, { offset: 50, randomOrder: true }).join('')).toBe(name)
  const out = { ...writes, baseValue: 100, targetValue: 0, offset: 100 }
  // A second animator that takes the letters away again must not hide them during the wait.
  expect(seen(name, {}, [out]).join('')).toBe(name)
})

test('a title says what its keyframes say, else its own text, else its name', () => {
  const sayAt = (time: number, clip: Partial<ActiveClip>) =>
    textAt({ title: 'Name', props: {}, ...clip } as ActiveClip, {} as Scene, time)
  const sourceTextKeyframes = [
    { time: 0, value: '' },
    { time: 2, value: 'zweitens' },
    { time: 3, value: '' },
  ]
  expect(sayAt(0, {})).toBe('Name')
  expect([1, 2, 3].map((time) => sayAt(time, { props: { text: 'erstens' }, sourceTextKeyframes }))).toEqual([
    'erstens',
    'zweitens',
    '',
  ])
})

test.each([
  ['character', 'Ab\nc', ['A', 'b', '\n', 'c']],
  ['character', 'I ❤️ 👩‍👧!', ['I', ' ', '❤️', ' ', '👩‍👧', '!']],
  ['word', 'Der See\nruht', ['Der', ' ', 'See', '\n', 'ruht']],
  ['line', 'eins\n\ndrei', ['eins', '\n', '', '\n', 'drei']],
])('a text animated by %s keeps its lines and its emojis: %j', (rangeType, text, pieces) => {
  const textAnimators = [{ property: 'opacity', baseValue: 0, targetValue: 100, rangeType }]
  const units = textUnits(
    { type: 'text', duration: 5, props: { textAnimators } } as unknown as ActiveClip,
    text,
    0,
    0,
  )!
  // Joined together, the pieces give the text back, so no space or break gets lost.
  expect(units.map((unit) => unit.text)).toEqual(pieces)
  // In a box of its own a break would start no line.
  for (const unit of units) if (unit.text === '\n') expect(unit.style).toEqual({})
})

test('a text that types itself goes on where it was cut', () => {
  const opacities = (duration: number, time: number, titleRun?: { headStart: number; length: number }) => {
    const props = { textAnimatorPresetId: 'typewriter', titleRun }
    const piece = { type: 'text', duration, props } as unknown as ActiveClip
    return textUnits(piece, 'Guten Tag', time, time)!.map(({ style }) => style.opacity)
  }
  const whole = opacities(10, 6)
  // Makes sure that second 6 falls in the midst of typing, with some letters shown and others
  // hidden; otherwise the comparisons below would prove little.
  expect(new Set(whole)).toEqual(new Set([0, 1, undefined]))
  // This piece begins at 5 of the whole title, so its second 1 is second 6 there. The next one is
  // cut at its end, and still types at the pace of 10 seconds.
  expect(opacities(5, 1, { headStart: 5, length: 10 })).toEqual(whole)
  expect(opacities(7, 6, { headStart: 0, length: 10 })).toEqual(whole)
})

test('letters in boxes of their own keep the distances of their font, also in a wide text', () => {
  // Each character is 10 wide, but "AV" is 18 instead of 20, as a font with kerning would have it.
  const measure = (text: string) => 10 * text.length - (text === 'AV' ? 2 : 0)
  const units = [...'AVA\nV'].map((text) => ({
    text,
    style: text === '\n' ? {} : { display: 'inline-block' },
    transforms: {},
  }))
  const spacings = (letterSpacing: number) =>
    asInOneLine(units, { letterSpacing }, 48, measure).map(
      ({ style }) => (style as CSSProperties).letterSpacing,
    )
  // Just the first A is followed by a V on the same line, so it alone gets the missing 2 pixels;
  // the last V stands behind a break. A letter spacing of 5 is added to that: 5 - 2 = 3.
  expect(spacings(0)).toEqual(['-2px', undefined, undefined, undefined, undefined])
  expect(spacings(5)[0]).toBe('3px')
})

test.each([
  ['am See', 'Am See'],
  ['5 µm spalt, σ und α-zerfall', '5 µm Spalt, σ Und α-Zerfall'],
  ['2πr (umfang)', '2πr (Umfang)'],
])('words of “%s” begin with capitals, also where each letter has a box of its own', (said, written) => {
  const text = applyTextTransform(said, { textTransform: 'capitalize' })
  expect(text).toBe(written)
  const units = Array.from(text, (letter) => ({
    text: letter,
    style: { display: 'inline-block' },
    transforms: {},
  }))
  const measured: string[] = []
  // `push` returns the new length of the list, which serves as a width. The pairs must be measured
  // as they are written, without a second change of case.
  asInOneLine(units, { textTransform: 'capitalize' }, 49, (pair) => measured.push(pair))
  expect(written).toContain(measured.find((pair) => pair.length === 2))
})

test('shadows: thrown to the lower left, glowing in three steps, as deep as wanted', () => {
  // A distance of 10 on a diagonal is 7.1 each way; opacity falls back to 50 percent and blur to
  // 0.
  expect(textShadows({ shadowEnabled: true, shadowDistance: 10 }, null, false).shadows).toEqual([
    '-7.1px 7.1px 0px rgba(0,0,0,0.5)',
  ])
  expect(textShadows({ shadowEnabled: true, shadowDistance: 10 }, null, true)).toMatchObject({
    shadows: [],
    thrown: 'drop-shadow(-7.1px 7.1px 0px rgba(0,0,0,0.5))',
  })
  // The default intensity of 50 halves each step: blurs of 10, 25 and 45 become 5, 12.5 and 22.5,
  // rounded up to 13 and 23, and 0.9 becomes 0.45.
  expect(textShadows({ glowEnabled: true, glowColor: '#ff0000' }, null, false).shadows).toEqual([
    '0 0 5px rgba(255,0,0,0.45)',
    '0 0 13px rgba(255,0,0,0.3)',
    '0 0 23px rgba(255,0,0,0.15)',
  ])
  // Without a bevel the last shadow is the deepest side: 0.7 · 10 across, 10 down, and darkened to
  // 1 - 0.4 = 60%.
  expect(textShadows({ extrusionDepth: 10 }, null, false).shadows.at(-1)).toMatch(/^7px 10px 0 .*60%/)
})

test('letters that move alone get their part of the gradient that the whole text has', () => {
  const piece = (text: string, style = {}) => ({ text, style, transforms: {} })
  const look = { props: { lineHeight: 1, textAlign: 'left' }, fontSize: 100, wraps: false }
  // Without a page each letter counts as 0.55 of its size.
  const units = [
    piece('a', { opacity: 0 }),
    piece('b', { opacity: 0.5 }),
    piece('\n'),
    piece('c', { opacity: 1 }),
  ]
  const grounds = groundsOf(units, { backgroundClip: 'text' }, look)!
  // Each letter is 55 wide and the gradient begins 20 to the left of the text and 10 above it, so
  // the second letter shows it from 20 + 55 = 75. The letter after the break starts again at 20,
  // one line of 100 lower.
  expect(grounds.map(({ backgroundPosition }) => backgroundPosition)).toEqual([
    '-20px -10px',
    '-75px -10px',
    '-130px -10px',
    '-20px -110px',
  ])
  // The longer line counts 110, its break not included: 110 + 2 · 20 = 150 wide, and two lines
  // give 200 + 2 · 10 = 220.
  expect(grounds[3]).toMatchObject({ backgroundClip: 'text', backgroundSize: '150px 220px' })
  expect(groundsOf([piece('a'), piece('b', { color: 'red' })], {}, look)).toBeNull()
})

test('the line under a text that is typed grows with its letters', () => {
  const units = textUnits(
    {
      type: 'text',
      duration: 5,
      props: { textAnimators: [{ baseValue: 0, stagger: 1, ease: 'linear' }] },
    } as never,
    'ab c',
    1,
    1,
  )!
  // Each piece draws its own part of the line, so the opacity that hides a letter hides the line
  // under it. At second 1 just the first letter has appeared.
  const lines = units.map((unit, i) => ({ ...lineThrough(units, i, 'underline'), ...unit.style }))
  expect(lines.map(({ textDecorationLine, opacity }) => [textDecorationLine, opacity])).toEqual([
    ['underline', 1],
    ['underline', 0],
    ['underline', 0],
    ['underline', 0],
  ])
})

test('words keep their own colours while letters move', () => {
  const textAnimators = [{ property: 'opacity', baseValue: 0, targetValue: 100 }]
  // Words count from 0, so this colours the second one, and each of its letters has to carry the
  // colour.
  const wordStyles = [{ from: 1, color: '#ff0000' }]
  const clip = { type: 'text', duration: 5, props: { textAnimators, wordStyles } }
  const units = textUnits(clip as unknown as ActiveClip, 'Ab cd', 0, 0)!
  expect(units.map(({ text, style }) => [text, style.color])).toEqual([
    ['A', undefined],
    ['b', undefined],
    [' ', undefined],
    ['c', '#ff0000'],
    ['d', '#ff0000'],
  ])
})

test.each<[string, ClipProps, string]>([
  ['a text box', { textBoxWidth: 800 }, 'flex-start'],
  ['a text box, centred', { textBoxWidth: 800, textAlign: 'center' }, 'center'],
  ['a title that was widened', { textWidth: 800, wrapToWidth: true }, 'center'],
  ['one on the right', { textWidth: 800, wrapToWidth: true, textAlign: 'right' }, 'flex-end'],
])('a short line stands at the side that its alignment names: %s', (_, props, side) => {
  // Without a fit the props alone decide. A `textBoxWidth` makes a paragraph, which starts at the
  // left unless told otherwise, while a mere `textWidth` leaves the line in the middle.
  expect(textBoxStyle(props, null).justifyContent).toBe(side)
})

/*
 * Checks how texts are split into units and what style and moves each unit has at a given time.
 * The first group covers word styles such as typewriters, marked words and pops; the second covers
 * animators and their presets. A last test covers the seeded order. Times are passed in as plain
 * numbers, so no test waits for a clock.
 */
import { describe, expect, test } from 'vitest'
import { seededPermutation } from '@/common/random'
import { expressionErrorsFor, loadExpressions } from '@/ui/render/expressions'
import type { AnimatedTextUnit, TextAnimator } from '.'
import {
  applyTextAnimationPreset,
  applyTextAnimators,
  TEXT_ANIMATOR_PRESETS,
  wordInStyle,
  wordLevelStyles,
} from '.'

/**
 * Counts units with visible characters, however faint they are; spaces never count.
 */
const seen = (units: AnimatedTextUnit[]) =>
  units.filter(({ text, style }) => /\S/.test(text) && style.opacity !== 0 && style.display !== 'none').length
const words = 'eins zwei drei vier'

describe('words', () => {
  // Each word gets a quarter of the second, and the first is there at once: the second word
  // appears at 0.25 but not yet at 0.24.
  test.each([
    [0, 1],
    [0.24, 1],
    [0.25, 2],
    [0.5, 3],
    [0.75, 4],
  ])('a typewriter of 1 s has written at %s s %s of four', (time, count) => {
    expect(seen(wordLevelStyles(words, time, {}, { presetId: 'typewriter-in' }))).toBe(count)
  })

  test('words with times of their own wait in their place, whatever writes them', () => {
    // At 1.5 s a typewriter of one second would be done, so a count of two shows that the words'
    // own times win.
    expect(
      seen(wordLevelStyles(words, 1.5, { wordTimes: [0, 1, 2, 3] }, { presetId: 'typewriter-in' })),
    ).toBe(2)
  })

  test.each([
    ['times of their own', { wordTimes: [0, 0.3, 0.6, 0.9] }, null],
    ['a typewriter', {}, { presetId: 'typewriter-in' }],
  ])('words that come by %s make the box grow', (_, times, typewriter) => {
    // With a box that follows the words, those still to come take no room at all.
    const props = { ...times, bgBoxEnabled: true, bgBoxFollowsWords: true }
    const there = wordLevelStyles(words, 0.4, props, typewriter).filter(
      ({ style }) => style.display !== 'none',
    )
    expect(there.map(({ text }) => text).join('')).toBe('eins zwei')
  })

  test('the spoken word is marked, also before the first and after the last', () => {
    // Words still to come take the colour for after, and those already spoken have none of their
    // own.
    const props = { wordActive: { color: 'red', after: 'grey', times: [1, 2, 3, 4] } }
    const colours = (time: number) =>
      wordLevelStyles(words, time, props).flatMap(({ text, style }) => (/\S/.test(text) ? [style.color] : []))
    expect(colours(0.5)).toEqual(['red', 'grey', 'grey', 'grey'])
    expect(colours(2)).toEqual([undefined, 'red', 'grey', 'grey'])
    expect(colours(10)).toEqual([undefined, undefined, undefined, 'red'])
  })

  test('later ranges of styles lie over earlier ones', () => {
    const wordStyles = [
      { from: 0, to: 3, color: 'red', scale: 2 },
      { from: 2, color: 'blue' },
    ]
    // Spaces are units too, so the third word has index 4. It lies in both ranges: the later
    // colour wins, while the scale of the earlier one stays.
    const third = wordLevelStyles(words, 0, { wordStyles })[4]!
    expect(third.style).toEqual({ color: 'blue', fontSize: '2em' })
  })

  test('a popping word overshoots, and a word without a way in is there at once', () => {
    expect(wordInStyle(0.06, { type: 'pop' })).toMatchObject({ opacity: 1 })
    expect(wordInStyle(0.09, { type: 'pop' }).transform).toBe('scale(1.026)')
    expect(wordInStyle(0, { durationS: 0 })).toEqual({})
  })
})

describe('animators', () => {
  const square = (properties: TextAnimator['properties'], extra = {}): TextAnimator => ({
    rangeSelector: { start: 0, end: 100, ...extra },
    properties,
  })

  test('move the pieces inside their range by its amount', () => {
    const ramp = applyTextAnimators('a bc', [square({ posX: 10 }, { shape: 'rampUp' })], 0, 5)!
    // The three letters spread over the ramp as 0, 0.5 and 1, times 10. The space is not moved.
    expect(ramp.map(({ transforms }) => transforms.translateX)).toEqual([0, undefined, 5, 10])
  })

  test('several of them add their moves and multiply scales and opacities', () => {
    const both = [square({ scaleX: 50, posX: 3, opacity: 50 }), square({ scaleX: 200, posX: 4, opacity: 50 })]
    // Scales give 0.5 * 2 = 1, moves 3 + 4 = 7 and opacities 0.5 * 0.5 = 0.25.
    expect(applyTextAnimators('a', both, 0, 5)![0]).toMatchObject({
      transforms: { scaleX: 1, translateX: 7 },
      style: { opacity: 0.25 },
    })
    expect(applyTextAnimators('a', [{ enabled: false }], 0, 5)).toBeNull()
  })

  test('a clip says what is wrong with their code', async () => {
    // Awaited first, so that the expression below can be evaluated.
    await loadExpressions()
    const coded = square({ posX: 10 }, { type: 'expression', expression: 'nobody + 1' })
    applyTextAnimators('ab', [coded], 0, 5, 'clip')
    // The error is filed under the id passed as the last argument, together with the part it came
    // from.
    expect([...expressionErrorsFor('clip')]).toEqual([['rangeSelector', '„nobody“ ist unbekannt']])
  })

  test('what moves a word moves all of its letters, whichever animator comes first', () => {
    const byWord = square({ posX: 10 }, { basedOn: 'words', shape: 'rampUp' })
    const byLetter = square({ posY: 8 }, { shape: 'rampUp' })
    for (const animators of [
      [byWord, byLetter],
      [byLetter, byWord],
    ]) {
      const units = applyTextAnimators('ab cd', animators, 0, 5)!
      expect(units.map(({ text }) => text).join('|')).toBe('a|b| |c|d')
      // Counted by words, both letters of a word share one amount, and the space between lies
      // halfway.
      expect(units.map(({ transforms }) => transforms.translateX)).toEqual([0, 0, 5, 10, 10])
      expect(units.at(-1)!.transforms.translateY).toBe(8)
    }
  })

  test('the short form changes one property', () => {
    const short: TextAnimator = { property: 'opacity', targetValue: 0, rangeStart: 50, rangeType: 'word' }
    // The range starts at half of the text, so only the second word becomes invisible.
    expect(seen(applyTextAnimators('eins zwei', [short], 0, 5)!)).toBe(1)
  })

  test('with a start and an end the pieces go one after the other', () => {
    const falling: TextAnimator = {
      property: 'posY',
      rangeType: 'word',
      baseValue: -40,
      targetValue: 0,
      stagger: 1,
      ease: 'linear',
    }
    const heights = (time: number, animator = falling) =>
      applyTextAnimators('eins zwei drei', [animator], time, 5)!.flatMap(({ text, transforms }) =>
        /\S/.test(text) ? [Math.round(transforms.translateY ?? 0)] : [],
      )
    // A head start of 1 s gives at 0.2 s what otherwise shows at 1.2 s.
    expect(heights(0.2, { ...falling, headStart: 1 })).toEqual(heights(1.2))
    // Starts lie 1 s apart. A word is halfway, at -20, 0.2 s after its own start: the first at 0.2
    // and the second at 1.2.
    expect([0, 0.2, 1.2, 5].map((time) => heights(time))).toEqual([
      [-40, -40, -40],
      [-20, -40, -40],
      [0, -20, -40],
      [0, 0, 0],
    ])
    // The first word lies before the range and rests at 0, while the others wait at their base
    // value.
    expect(heights(0, { ...falling, rangeStart: 50 })).toEqual([0, -40, -40])
  })

  test('every preset that uncovers a text starts without it and ends with all of it at rest', () => {
    const text = 'Ein Titel\nin zwei Zeilen'
    for (const { id, offsetKeyframes } of TEXT_ANIMATOR_PRESETS) {
      // Only presets with offset keyframes uncover the text; the others needn't start empty.
      if (!offsetKeyframes) continue
      expect(seen(applyTextAnimationPreset(text, id, 0, 4)!), id).toBe(0)
      for (const { transforms, style } of applyTextAnimationPreset(text, id, 4, 4)!) {
        expect(style.opacity ?? 1, id).toBe(1)
        // A missing move counts as rest. It also turns -0 into 0, which toBe would tell apart.
        expect(transforms.translateY || 0, id).toBe(0)
      }
    }
    // Half of the 4 s shows half of the eight letters.
    const halfway = seen(applyTextAnimationPreset('abcdefgh', 'typewriter', 2, 4)!)
    expect(halfway).toBe(4)
    // At 2.56 of 4 s every letter must be fully there, also the last in the random order.
    const early = applyTextAnimationPreset('abcdefgh', 'randomFade', 0.8 * 0.8 * 4, 4)!
    expect(early.every(({ style }) => style.opacity === 1)).toBe(true)
  })
})

test('a seeded order is an order, and the same again', () => {
  const order = seededPermutation(5, 42)
  // Sorting a copy leaves the order itself untouched for the comparison at the end.
  expect(order.toSorted()).toEqual([0, 1, 2, 3, 4])
  // Forty other seeds in between show that the result doesn't depend on earlier calls.
  for (let seed = 0; seed < 40; seed++) seededPermutation(5, seed)
  expect(seededPermutation(5, 42)).toEqual(order)
})

/*
 * Checks how selectors choose letters and what animators then do to them, using the fallback
 * measurer so that no real fonts are needed. Small helpers build a text layer, its style and
 * layout, and selectors from plain parameters; the tests compare amounts, transforms and mixed
 * colours.
 */
import { describe, expect, test } from 'vitest'
import { makeGraphicLayer } from '../layers/create'
import { makeProperty, makePropertyGroup, type TextSource } from '../model'
import { COMP } from '../testing'
import { type TextAnimatorValues, type TextSelector, textSelectorAt, textStyleAt } from '../text'
import { makeTextSelector } from '../text/create'
import { animatorAmounts, fallbackTextMeasurer, glyphTransforms, layoutTextCached, mixHexColors } from '.'

const setText = (text: TextSource) => {
  const style = textStyleAt(makeGraphicLayer('text', { comp: COMP, source: { text } }), 0)
  return { style, layout: layoutTextCached(style, fallbackTextMeasurer) }
}

/**
 * The parameters come after the default kind, so a test can replace "range" with another one.
 */
const selector = (params: Record<string, string | number>): TextSelector => {
  const leaves = Object.entries({ kind: 'range', ...params }).map(([name, value]) =>
    makeProperty(name, name, value),
  )
  return textSelectorAt(makePropertyGroup('ts', '', leaves), 0)!
}

describe('how much of each letter is selected', () => {
  // Amounts are listed letter by letter, spaces included. An end of 45 percent over ten letters is
  // 4.5 letters, so the fifth is half selected. The ramp is read at the middle of each letter: 0.5
  // / 4 = 0.125, then 0.375 and so on.
  test.each<[what: string, content: string, selectors: Record<string, string | number>[], amounts: string]>([
    ['half of ten letters', 'abcdefghij', [{ end: 50 }], '1 1 1 1 1 0 0 0 0 0'],
    ['a range that ends in a letter', 'abcdefghij', [{ end: 45 }], '1 1 1 1 0.5 0 0 0 0 0'],
    ['letters by their number', 'abcdef', [{ units: 'index', start: 2, end: 5 }], '0 0 1 1 1 0'],
    ['letters without spaces', 'a b', [{ basedOn: 'charactersExSpaces', end: 50 }], '1 0 0'],
    ['words', 'ab cd', [{ basedOn: 'words', start: 50 }], '0 0 0 1 1'],
    ['all but a range', 'abcd', [{ mode: 'subtract', end: 50 }], '0 0 1 1'],
    ['two ranges that overlap', 'abcd', [{ end: 75 }, { start: 25 }], '1 1 1 1'],
    ['a ramp', 'abcd', [{ shape: 'rampUp' }], '0.125 0.375 0.625 0.875'],
  ])('%s', (_, content, selectors, amounts) => {
    const { layout } = setText({ content })
    expect(animatorAmounts(layout, selectors.map(selector), 0, false).join(' ')).toBe(amounts)
  })
})

const animated = (text: TextSource, properties: TextAnimatorValues, ...selectors: TextSelector[]) => {
  const { style, layout } = setText(text)
  // A fixed time keeps wiggly selections the same from run to run.
  return glyphTransforms(layout, [{ properties, selectors, tSeconds: 0.4 }], style)
}

test('letters that move apart leave a centred line in the middle', () => {
  const glyphs = animated({ content: 'abcd', size: 10 }, { tracking: 100 })
  // Tracking 100 at size 10 is 100 / 1000 * 10 = 1 px per letter, which pushes the four by 0, 1, 2
  // and 3. Half of the last push, 1.5, is taken back to keep the line centred.
  expect(glyphs.map(({ trackingPx }) => trackingPx)).toEqual([-1.5, -0.5, 0.5, 1.5])
})

test('a new random selection moves each letter that a range has taken hold of', () => {
  const selectors = (['range', 'wiggly'] as const).map((kind) => textSelectorAt(makeTextSelector(kind), 0)!)
  const amounts = animatorAmounts(setText({ content: 'abcdef' }).layout, selectors, 0.9, false)
  // Six different amounts for six letters show that none is left at a value shared with another.
  expect(new Set(amounts).size).toBe(6)
})

test('a wiggling letter moves to each side by itself, unless both are locked', () => {
  const moved = (lockDimensions: number) =>
    animated({ content: 'ab' }, { position: [10, 10] }, selector({ kind: 'wiggly', lockDimensions }))
  // Both distances are 10, so dx and dy can differ only through the amounts of the two dimensions.
  expect(moved(1).every(({ dx, dy }) => dx === dy)).toBe(true)
  expect(moved(0).some(({ dx, dy }) => dx === dy)).toBe(false)
})

test.each([
  ['#000000', '#ffffff', 0.5, '#808080'],
  ['#000', '#ffffff80', 1, '#ffffff80'],
  ['#000000', '#ffffff80', 0.5, '#808080c0'],
  ['red', '#ffffff', 0.4, 'red'],
])('%s and %s mixed by %d', (a, b, share, mixed) => {
  // Short colours and colours with alpha can be mixed: halfway between ff and 80 is 191.5, rounded
  // to c0. A first colour that is not hexadecimal comes back as it was.
  expect(mixHexColors(a, b, share)).toBe(mixed)
})

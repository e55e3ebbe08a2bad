/*
 * Checks the text helpers: markup, fonts, boxes and effects, outlines, cut-off JSON and typed
 * lists of times. Most cases are tables whose rows feed one call each, and no state passes from
 * one test to the next. Two inputs are very long, so that a search that goes over them again and
 * again would be noticed by its time.
 */
import { expect, test } from 'vitest'
import {
  closedJson,
  drawnWeight,
  escapeMarkup,
  fontWeightsFor,
  getTextBoxStyle,
  hexToRgba,
  normalizeFontWeight,
  parseTimesList,
  resolveTextOutline,
  TEXT_BOX_STYLES,
  TEXT_EFFECT_PRESETS,
  textStyleCss,
  withoutMarkup,
} from '.'

// A mark holds no second opening sign, so the one in "3 < 4" meets the next before any end and
// stays. In the last row each try stops at the very next sign, which keeps the work in line with
// the length.
test.each([
  ['<b class="a">Meer</b> &amp; Wind', 'Meer &amp; Wind'],
  ['3 < 4, <i>sagt er</i>', '3 < 4, sagt er'],
  ['<'.repeat(400_000), '<'.repeat(400_000)],
])(
  'markup goes, and what only looks like it is read at once: %#',
  (text, plain) => {
    expect(withoutMarkup(text)).toBe(plain)
  },
  20_000,
)

test.each([
  ['Oswald, sans-serif', [400, 500, 600, 700]],
  ['Lobster', [400, 700]],
  ['"Inter", sans-serif', [400, 700]],
])('the font %s offers the weights %j', (family, weights) => {
  expect(fontWeightsFor(family)).toEqual(weights)
})

test.each([
  ['bold', 700],
  ['lighter', 400],
  [650, 700],
  [40, 100],
  [1000, 900],
  ['', 'none'],
  ['heavy', 'none'],
  [0, 'none'],
])('the weight %j counts as %s', (value, weight) => {
  expect(normalizeFontWeight(value, 'none')).toBe(weight)
})

test.each([
  [{}, 700],
  [{ fontFamily: 'Anton', fontWeight: 700 }, 400],
  [{ fontFamily: 'Playfair Display', fontWeight: 'normal' }, 400],
])('a text with %j is drawn in the weight %i, which its font has', (props, weight) => {
  expect(drawnWeight(props)).toBe(weight)
})

test("a text's own outline goes before the stroke of its effect", () => {
  expect(resolveTextOutline({ outlineWidth: 3, outlineOpacity: 50 })).toEqual({
    width: 3,
    color: 'rgba(0,0,0,0.5)',
    order: 'stroke fill',
  })
  // A width of 0 is no outline of its own, so the stroke of the effect is read instead.
  expect(resolveTextOutline({ outlineWidth: 0, textEffect: 'outline-white' })).toMatchObject({
    width: 2,
    color: '#ffffff',
  })
  expect(resolveTextOutline({})).toBeNull()
  expect(['#fff', 'red', 'blue'].map((color) => hexToRgba(color, 0.5))).toEqual([
    'rgba(255,255,255,0.5)',
    'red',
    'blue',
  ])
})

test('no shape fills the ground behind words with their own colour', () => {
  for (const { id, style } of TEXT_BOX_STYLES)
    expect(`${id} ${style.background}`).not.toContain('currentColor')
})

test('unknown ids fall back to plain text', () => {
  expect([getTextBoxStyle('x').id, textStyleCss('x')]).toEqual(['none', {}])
  const ids = Object.values(TEXT_EFFECT_PRESETS).flatMap((group) => group.map(({ id }) => id))
  expect(new Set(ids).size).toBe(ids.length)
})

test('markup shows a text as it was written', () => {
  const text = `<b title="Am 'Meer'">&amp;`
  expect(escapeMarkup(text)).toBe('&lt;b title=&quot;Am &apos;Meer&apos;&quot;&gt;&amp;amp;')
  expect(escapeMarkup(text, false)).toBe(`&lt;b title="Am 'Meer'"&gt;&amp;amp;`)
})

test('a cut off answer with a million blanks is closed at once', () => {
  const blanks = ' '.repeat(1e6)
  expect(closedJson(`{"a": [1,${blanks}2, `)).toBe(`{"a": [1,${blanks}2]}`)
})

// A comma before a blank parts two times, and one left inside a piece is a decimal point: "0, 0,5,
// 1,5" gives 0, then 0,5 and 1,5. Without blanks, a comma parts only behind digits that already
// have their point.
test.each(['0 0.5 1.5', '0; 0,5; 1,5', '0, 0,5, 1,5', '0, 0.5, 1.5', '0.00,0.50,1.50'])(
  '“%s” are three times',
  (typed) => {
    expect(parseTimesList(typed)).toEqual([0, 0.5, 1.5])
  },
)

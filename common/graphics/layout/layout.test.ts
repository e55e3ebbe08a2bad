/*
 * Checks whole layouts: where letters and lines lie, where lines break, how capitals and scripts
 * are handled, and when a layout is reused. Most tests go through the cached entry point with the
 * fallback measurer, whose equal widths make positions easy to work out by hand; two bring their
 * own widths to imitate pairs and joined letters.
 */
import { describe, expect, test } from 'vitest'
import { makeGraphicLayer } from '../layers/create'
import type { TextSource } from '../model'
import { COMP } from '../testing'
import { textStyleAt } from '../text'
import { cssFontString, fallbackTextMeasurer, invalidateTextLayouts, layoutTextCached } from '.'

/** Letters are 60 px wide. */
const layout = (text: TextSource) => {
  // The size of 100 gives way if a test brings its own.
  const layer = makeGraphicLayer('text', { comp: COMP, source: { text: { size: 100, ...text } } })
  return layoutTextCached(textStyleAt(layer, 0), fallbackTextMeasurer)
}
const lines = (text: TextSource) => layout(text).lines.map((line) => line.text)
const box = (w: number, h = 1000) => ({ w, h })

describe('point text', () => {
  test('lies around its origin, line by line', () => {
    const { lines, bounds, middle } = layout({ content: 'A\nB' })
    // Lines are 120 px apart and lie evenly around the origin, so their middles are at -60 and 60.
    // One letter of 60 px, centred, begins at -30.
    expect(lines.map(({ mid }) => mid.y)).toEqual([-60, 60])
    expect([bounds, middle]).toEqual([{ x: -30, y: -120, w: 60, h: 240 }, 30])
  })

  test.each<[what: string, text: TextSource, glyphs: string]>([
    ['ß has two capitals', { content: 'aß', caps: 'allCaps' }, 'A S S'],
    ['small capitals are only for small letters', { content: 'aB', caps: 'smallCaps' }, 'A* B'],
    ['a unit is no other one in capitals', { content: 'a5µm', caps: 'allCaps' }, 'A 5 µ m'],
    ['nor in small ones', { content: 'a μm', caps: 'smallCaps' }, 'A*   μ m'],
    ['nor is a sign of a formula', { content: 'η=5σ', caps: 'allCaps' }, 'η = 5 σ'],
    ['Greek words have Greek capitals', { content: 'ο μα', caps: 'allCaps' }, 'Ο   Μ Α'],
    ['what looks like one letter is one', { content: 'ä👩‍👧é' }, 'ä 👩‍👧 é'],
  ])('%s', (_, text, glyphs) => {
    // An asterisk marks a letter drawn at a reduced scale, as small capitals are.
    const drawn = layout(text).glyphs.map((glyph) => glyph.text + (glyph.scale < 1 ? '*' : ''))
    expect(drawn.join(' ')).toBe(glyphs)
  })
})

test('letters that are drawn one by one stand as close as in the whole line', () => {
  // Fonts bring a pair together by narrowing its first letter.
  const width = (text: string) => 60 * text.length - 8 * (text.match(/A(?=V)|V(?=A)/g)?.length ?? 0)
  const measurer = { ...fallbackTextMeasurer, width }
  const layer = makeGraphicLayer('text', { comp: COMP, source: { text: { size: 100, content: 'AVAT' } } })
  const { glyphs, lines } = layoutTextCached(textStyleAt(layer, 0), measurer)
  // The prefixes of "AVAT" measure 60, 112, 164 and 224. Less each letter's own 60 px, they give
  // the beginnings 0, 52, 104 and 164.
  expect(glyphs.map(({ x, w }) => [x - lines[0]!.x, w])).toEqual([
    [0, 60],
    [52, 60],
    [104, 60],
    [164, 60],
  ])
})

describe('text in a frame', () => {
  // At 60 px a letter, a width of 120 holds two and the spaces after them hang over. In 300 the
  // five letters of "ab cd" fit exactly, which also exercises the tolerance for rounding.
  test.each<[what: string, content: string, width: number, expected: string[]]>([
    ['breaks after spaces, which may hang over', 'ab cd  ef', 120, ['ab ', 'cd  ', 'ef']],
    ['keeps words on a line while they fit', 'ab cd ef', 300, ['ab cd ', 'ef']],
    ['breaks a long word between letters', 'abcde f', 130, ['ab', 'cd', 'e ', 'f']],
    ['puts at least one letter on a line', 'abc', 10, ['a', 'b', 'c']],
    ['never breaks at a no-break space', 'ab\u00a0cd ef', 310, ['ab\u00a0cd ', 'ef']],
    ['breaks Chinese between words, and before no full stop', 'ab今天天气。', 320, ['ab今天', '天气。']],
    ['breaks Thai between words', 'สวัสดีครับ', 400, ['สวัสดี', 'ครับ']],
    ['breaks after a hyphen', 'ab-cd', 200, ['ab-', 'cd']],
    ['keeps empty paragraphs', 'a\r\n\r\nb', 100, ['a', '', 'b']],
  ])('%s', (_, content, width, expected) => {
    expect(lines({ content, box: box(width) })).toEqual(expected)
  })

  test('leaves out what would begin below it', () => {
    // Two lines of 120 px take 240 of the 250; a third would reach 360.
    expect(lines({ content: 'a\nb\nc', box: box(100, 250) })).toEqual(['a', 'b'])
  })

  test('stretches all lines but the last to its width', () => {
    const { lines: set, glyphs } = layout({ content: 'a b c d', box: box(320), align: 'justifyLeft' })
    // Without its trailing space the first line measures 5 * 60 = 300. The missing 20 px are
    // shared by the two gaps between its letters, 10 for each.
    expect(set.map(({ text, w, justify }) => [text, w, justify])).toEqual([
      ['a b c ', 320, 10],
      ['d', 60, 0],
    ])
    // The frame's left edge is at -160; then come two letters of 60 px and one gap widened by 10.
    expect(glyphs[2]!.x).toBe(-160 + 120 + 10)
  })
})

test('the same text is set once, until fonts have come', () => {
  const first = layout({ content: 'x' })
  // Colour does not affect where letters lie and is not part of the cache key, so the very same
  // object is expected.
  expect(layout({ content: 'x', color: '#ff0000' })).toBe(first)
  invalidateTextLayouts()
  expect(layout({ content: 'x' })).not.toBe(first)
})

test('families are quoted, generic ones are not', () => {
  // Covers a name already in quotes, one with a digit inside it and a generic keyword, which must
  // stay bare.
  const style = { italic: true, weight: 700, size: 48, font: "'Baloo 2', M PLUS Rounded 1c, sans-serif" }
  expect(cssFontString(style)).toBe('italic 700 48px "Baloo 2", "M PLUS Rounded 1c", sans-serif')
  // Letters that a font lacks come from one of its kind.
  expect(cssFontString({ size: 48, font: 'Inter', content: 'λ' })).toBe('400 48px "Inter", sans-serif')
  expect(cssFontString({ size: 48, font: 'Lora', content: 'Мир' })).toBe('400 48px "Lora", "Rubik", serif')
})

test.each([
  ['Hebrew is read from the right', 'שלום רב', 'בר םולש'],
  ['a name in it from the left', 'שלום Anna רב', 'בר Anna םולש'],
  ['a word of it among others too', 'Das ist שלום!', 'Das ist םולש!'],
])('%s', (_, content, seen) => {
  // Sorting by x gives the order in which the eye meets the letters. It has to be a copy: cached
  // layouts are frozen, and sorting in place would throw.
  const letters = layout({ content }).glyphs.toSorted((a, b) => a.x - b.x)
  expect(letters.map(({ text }) => text).join('')).toBe(seen)
})

test('Arabic letters that are drawn one by one still reach for each other', () => {
  // The zero-width joiner is invisible, so it is shown as a hyphen on the side where a letter
  // connects. Alef does not connect to what follows, which is why the third letter stands alone.
  const letters = layout({ content: 'باب بيت' }).glyphs.map(({ text }) => text.replaceAll('\u200d', '-'))
  expect(letters).toEqual(['ب-', '-ا', 'ب', ' ', 'ب-', '-ي-', '-ت'])
})

test('letters of Arabic words lie side by side, though each is wider at a word’s end', () => {
  const count = (text: string, what: RegExp) => text.match(what)?.length ?? 0
  // Each letter is 30 px wide, and 20 more when neither a letter nor a joiner follows. Three
  // joined letters thus take 110 px and two take 80.
  const width = (text: string) => 30 * count(text, /\p{L}/gu) + 20 * count(text, /\p{L}(?![\p{L}\u200d])/gu)
  const text: TextSource = { size: 100, content: 'ببب بب', align: 'justifyAll', box: box(300) }
  const layer = makeGraphicLayer('text', { comp: COMP, source: { text } })
  const { glyphs } = layoutTextCached(textStyleAt(layer, 0), { ...fallbackTextMeasurer, width })
  const letters = glyphs.filter(({ text }) => text !== ' ')
  // The first word fills 40 to 150 from the right and the second -150 to -70. The space between
  // them is stretched to the 110 px left of 300, as this alignment stretches even a last line.
  expect(letters.map(({ x, w }) => [x, w])).toEqual([
    [120, 30],
    [90, 30],
    [40, 50],
    [-100, 30],
    [-150, 50],
  ])
})

/*
 * Checks how texts are sized, wrapped and measured, with a made-up measure in place of real fonts
 * so that expected widths can be worked out by hand. Most cases go through resolveTextFit as
 * callers do; the line metrics go straight to computeFitLayout. Subtitles are built by the real
 * caption code and then fitted, to see that both agree on the room there is.
 */
import { describe, expect, test } from 'vitest'
import { buildCaptionClips, CAPTION_POSITIONS } from '@/common/captions'
import { type ResponsivePlacement, responsiveAnchorPoint } from '@/common/frame'
import type { ClipProps } from '@/common/project'
import { computeFitLayout, estimateTextWidth, resolveTextFit, textWidthsChanged } from '.'

/** Every letter is half its size wide. */
const measure = (text: string, font: string) =>
  text.length * 0.5 * Number.parseFloat(/([\d.]+)px/.exec(font)![1]!)
/**
 * The centre is in the middle, so the free room is the whole canvas unless a test moves it.
 */
const canvas = { canvasW: 1920, canvasH: 1080, cx: 960, cy: 540 }
/**
 * The `!` is for the type checker alone; a null still comes through, which one test relies on.
 */
const fitted = (props: ClipProps, text: string, options = {}) =>
  resolveTextFit(props, text, { ...canvas, ...options }, measure)!

describe('a text in its box', () => {
  test('grows up to its largest size', () => {
    const textFit = { fixed: true, w: 1000, h: 600, autoSize: true, maxFontSize: 120 }
    // At 120 px the five letters are 300 wide and one line is 144 high, so the largest size fits
    // at once.
    expect(fitted({ textFit }, 'Hallo')).toMatchObject({ fontSize: 120, overflow: false })
  })

  test('shrinks until it fits, in hundredths', () => {
    const shrunk = fitted(
      { overflowBehavior: 'shrink', textBoxWidth: 100, fontSize: 48 },
      'Donaudampfschifffahrt',
    )
    // 21 letters at half their size are 10.5 times the size wide, so 100 px allow about 9.52; the
    // search may stop a little below.
    expect(shrunk.fontSize).toBeCloseTo(100 / (21 * 0.5), 1)
    expect(shrunk.fontSize).toBe(Math.floor(shrunk.fontSize * 100) / 100)
    expect(shrunk.overflow).toBe(false)
  })

  test('a word is never broken', () => {
    // At the default 48 px the word is 504 wide, more than 400, and still stays on one line.
    const textFit = { fixed: true, w: 400, autoWrap: true }
    expect(fitted({ textFit }, 'Donaudampfschifffahrt')).toMatchObject({
      lines: ['Donaudampfschifffahrt'],
      overflow: true,
    })
  })

  test.each([
    ['where the whole gap becomes the break', 'eins  zwei drei', ['eins', 'zwei', 'drei']],
    [
      'in Chinese, with no full stop at the start of a line',
      '今天天气很好。「我们」走',
      ['今天天气', '很好。', '「我们」走'],
    ],
    ['in Thai', 'สวัสดีครับ', ['สวัสดี', 'ครับ']],
  ])('wraps between words, %s', (_, text, lines) => {
    // At 40 px each letter is 20 wide, so a line holds six of them.
    const textFit = { fixed: true, w: 130, autoWrap: true }
    expect(fitted({ textFit, fontSize: 40 }, text)).toMatchObject({ text: lines.join('\n'), lines })
  })

  test('is broken anew when its font has come', () => {
    let letter = 0.5
    // With `letter` at 0.5 this equals `measure`, and at 1 it is twice as wide. The function stays
    // the same one, so both calls share a cache.
    const late = (text: string, font: string) => 2 * letter * measure(text, font)
    const lines = () =>
      resolveTextFit(
        { textFit: { fixed: true, w: 250, autoWrap: true }, fontSize: 40 },
        'eins zwei',
        canvas,
        late,
      )!.lines
    expect(lines()).toEqual(['eins zwei'])
    letter = 1
    // The text is 180 wide at first and 360 afterwards, in a box of 250. Without this call the
    // cached single line would be returned again.
    textWidthsChanged()
    expect(lines()).toEqual(['eins', 'zwei'])
  })

  test('without a box it has the room around its centre, as large as its clip draws it', () => {
    const textFit = { autoWrap: true }
    // Twice the 480 px to the nearer edge is 960, halved by the scale to 480; the height is 1080 /
    // 2.
    expect(fitted({ textFit }, 'x', { cx: 480, scale: 2 })).toMatchObject({ boxW: 480, boxH: 540 })
    expect(fitted({}, 'x')).toBeNull()
  })
})

test.each(CAPTION_POSITIONS)(
  'large subtitles of a square film that makes itself stay in it: $label',
  ({ id }) => {
    const text = 'Tausende Kilometer wandern Blauwale jeden Sommer'
    const [caption] = buildCaptionClips({
      lineResults: [{ lineId: 'l', text, durationS: 4 }],
      lineTimings: { l: { startS: 0 } },
      batchId: 'b',
      language: 'de',
      style: { fontSize: 96, position: id },
    })
    const props = caption!.props!
    const whole = { x: 0, y: 0, w: 1080, h: 1080 }
    const { x: cx, y: cy } = responsiveAnchorPoint(props.responsive as ResponsivePlacement, whole)
    const { height } = fitted(props, text, { canvasW: 1080, canvasH: 1080, cx, cy })
    // The text is centred on `cy`, so half its height must not exceed the way to the nearer edge.
    expect(height! / 2).toBeLessThanOrEqual(Math.min(cy, 1080 - cy))
  },
)

test('lines are as high as their largest word, and slanted words lean over their end', () => {
  const layout = (text: string, extra = {}) =>
    computeFitLayout({ text, fontSize: 100, boxW: 9999, boxH: 9999, ...extra }, measure)
  // The second word is set at 200 px: 'a' and the gap take 50 each, 'b' takes 100, and the line is
  // 1.2 * 200 high.
  expect(layout('a b', { wordStyles: [{ from: 1, scale: 2 }] })).toMatchObject({
    width: 50 + 50 + 100,
    height: 240,
  })
  // The empty first line counts with its full 120.
  expect(layout('\nab').height).toBe(240)
  expect(layout('ab', { italic: true }).width).toBe(120)
  // 100 for the letters, 3 of spacing after each of the two, and 5 of outline on either side.
  expect(layout('ab', { outlineWidth: 5, letterSpacing: 3 }).width).toBe(116)
})

test('widths can be estimated', () => {
  // 5 letters * 20 px * 0.55.
  expect(estimateTextWidth('Hallo', 'bold 20px Inter')).toBeCloseTo(55)
})

/*
 * Checks where words land when text is drawn, by recording the x of each fillText call on a fake
 * context that has hardly any other methods.
 */
import { expect, test } from 'vitest'
import { fallbackTextMeasurer, makeGraphicLayer, type TextStyle, textStyleAt } from '@/common/graphics'
import { COMP } from '@/common/graphics/testing'
import type { DrawContext } from '../canvas'
import { drawText } from './text'

function drawnWords(text: Partial<TextStyle>) {
  const doc = textStyleAt(
    makeGraphicLayer('text', { comp: COMP, source: { text: { size: 100, ...text } } }),
    0,
  )
  const drawn: Record<string, number> = {}
  const fillText = (word: string, x: number) => void (drawn[word] = x)
  const context = { save() {}, restore() {}, fillText } as unknown as DrawContext
  drawText(context, { kind: 'text', doc }, fallbackTextMeasurer)
  return drawn
}

/** Letters are 60 px wide. */
test.each([
  ['German', 'ab cde', { ab: -300, cde: 120 }],
  ['Hebrew', 'אב גדה', { אב: 180, גדה: -300 }],
  ['Arabic', 'لا باب', { لا: 180, باب: -300 }],
])('the words of a justified line in %s fill its frame', (_, content, places) => {
  // In a box from -300 to 300, "cde" takes 180 px and has to start at 120 to end at the right
  // edge. Read from the right, the first word of two letters starts at 180.
  expect(drawnWords({ content, align: 'justifyAll', box: { w: 600, h: 300 } })).toEqual(places)
})

// Tracking is 200 / 1000 * 100 = 20 px, and 280 is 4 * 60 + 2 * 20. Torn words would be recorded
// under single letters.
test('tracking moves Arabic words apart, and tears none of them', () =>
  expect(drawnWords({ content: 'باب دار', align: 'left', tracking: 200 })).toEqual({ باب: 280, دار: 0 }))

import { expect, test } from 'vitest'
import { fallbackTextMeasurer, makeGraphicLayer, textStyleAt } from '@/common/graphics'
import { COMP } from '@/common/graphics/testing'
import type { DrawContext } from '../canvas'
import { drawText } from './text'

/** Letters are 60 px wide. */
test.each([
  ['German', 'ab cde', { ab: -300, cde: 120 }],
  ['Hebrew', 'אב גדה', { אב: 180, גדה: -300 }],
  ['Arabic', 'لا باب', { لا: 180, باب: -300 }],
])('the words of a justified line in %s fill its frame', (_, content, places) => {
  const text = { content, size: 100, align: 'justifyAll', box: { w: 600, h: 300 } } as const
  const doc = textStyleAt(makeGraphicLayer('text', { comp: COMP, source: { text } }), 0)
  const drawn: Record<string, number> = {}
  const fillText = (word: string, x: number) => void (drawn[word] = x)
  const context = { save() {}, restore() {}, fillText } as unknown as DrawContext
  drawText(context, { kind: 'text', doc }, fallbackTextMeasurer)
  expect(drawn).toEqual(places)
})

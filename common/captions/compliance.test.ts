/*
 * Runs small sets of captions through the compliance check and compares the messages word for
 * word, then tests the summary and the SRT text. Each row expects the full list of messages, so it
 * also proves that the other rules keep quiet.
 */
import { expect, test } from 'vitest'
import { type CaptionStandard, checkCaptionCompliance, complianceSummary, generateSRTForEmbedding } from '.'

const caption = (start: number, duration: number, text: string) => ({
  id: `c${start}`,
  start,
  duration,
  captionData: { text },
})

// The hasty caption has 40 characters in 2 seconds, its line break not counted. The close pair is
// given in reverse, so the gap of 40ms is found only after sorting. Blanks alone are reported,
// while an empty text is skipped.
test.each<[string, CaptionStandard, ReturnType<typeof caption>[], string[]]>([
  ['good', 'cea608', [caption(0, 2, 'Hello\nWorld')], []],
  ['a long line', 'cea608', [caption(0, 3, 'x'.repeat(33))], ['Line 1: 33 chars (max 32)']],
  ['the same elsewhere', 'cea708', [caption(0, 3, 'x'.repeat(33))], []],
  ['many lines', 'broadcast', [caption(0, 2, 'a\nb\nc')], ['Too many lines: 3 (max 2)']],
  [
    'hasty',
    'cea608',
    [caption(0, 2, `${'x'.repeat(20)}\n${'x'.repeat(20)}`)],
    ['Reading rate too fast: 20.0 CPS (max 15)'],
  ],
  ['short', 'cea608', [caption(0, 0.5, 'Hi')], ['Duration too short: 0.50s (min 0.667s)']],
  ['long', 'cea608', [caption(0, 6.5, 'Hi')], ['Duration too long: 6.5s (max 6s)']],
  ['close', 'broadcast', [caption(2.04, 2, 'b'), caption(0, 2, 'a')], ['Gap too short: 40ms (min 83ms)']],
  ['close, unruled', 'youtube', [caption(0, 2, 'a'), caption(2.04, 2, 'b')], []],
  [
    'overlapping',
    'cea608',
    [caption(0, 2, 'a'), caption(1.8, 2, 'b')],
    ['Overlaps previous caption by 200ms'],
  ],
  ['blank and empty', 'cea608', [caption(0, 2, '   '), caption(5, 2, '')], ['Caption has no text content']],
])('captions that are %s', (_, standard, clips, messages) => {
  expect(checkCaptionCompliance(clips, standard).map(({ message }) => message)).toEqual(messages)
})

test('a summary counts by severity and rule', () => {
  // The first caption breaks two rules: three lines, and 32 characters in one second. The second
  // has too many lines only.
  const violations = checkCaptionCompliance(
    [caption(0, 1, `a\nb\n${'c'.repeat(30)}`), caption(2, 2, 'a\nb\nc')],
    'broadcast',
  )
  expect(complianceSummary(violations)).toEqual({
    total: 3,
    errors: 2,
    warnings: 1,
    byRule: { 'max-lines': 2, 'reading-rate': 1 },
  })
})

test('a caption stream starts with the earliest clip and rounds times to milliseconds', () => {
  // 59.9996 seconds must be rounded before it is split into minutes and seconds, or the carry to
  // 00:01:00,000 would be lost.
  const text = generateSRTForEmbedding([caption(59.9996, 2, 'spät'), caption(0, 1, 'früh')])
  expect(text).toBe('1\n00:00:00,000 --> 00:00:01,000\nfrüh\n\n2\n00:01:00,000 --> 00:01:02,000\nspät\n')
})

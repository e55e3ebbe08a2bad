/*
 * Feeds the typing watch with made-up key presses whose time stamps are set by hand, so no real
 * waiting is involved. Each case checks whether a burst of keys is taken for writing.
 */
import { expect, test } from 'vitest'
import { createTypingWatch } from './typing'

const pressed = (key: string, timeStamp: number) => ({
  key,
  timeStamp,
  code: '',
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
})

test.each([
  ['a sentence', 'Hallo Welt', 110, true],
  ['a short word', 'Neu', 110, true],
  ['another one', 'Weg', 180, true],
  ['tools with the capitals locked', 'VCB', 150, false],
  ['a slow writer who looks at the keys', 'hallo', 600, false],
  ['quick cuts with the same two keys', 'qqwqwqqw', 150, false],
  ['shuttling', 'jjklll', 120, false],
  ['tools, one after another', 'vcb', 150, false],
])('%s: "%s"', (_, text, pause, isWriting) => {
  // "Neu" at 110 ms begins with its third letter; "jjklll" has enough letters but only three
  // different ones.
  let time = 0
  const watch = createTypingWatch()
  const answers = [...text].map((key) => {
    time += pause
    return watch.press(pressed(key, time))
  })
  expect(answers.includes('begins')).toBe(isWriting)
  // 2000 ms is beyond the 900 ms rest, so even a recognised sentence is over.
  time += 2000
  expect(watch.press(pressed('q', time))).toBe('first')
})

test('what short words before a longer one did counts as written too', () => {
  let time = 0
  const watch = createTypingWatch()
  const answers = [...'Am Mar'].map((key) => {
    time += 110
    return watch.press(pressed(key, time))
  })
  // The space empties the letters but gives no second 'first', so the mark taken at "A" covers
  // both words.
  expect(answers).toEqual(['first', 'no', 'no', 'no', 'no', 'begins'])
})

/*
 * Checks the review's plain functions without drawing anything: reading typed times, turning marks
 * into flags and answers, summing an answer up in one line, and ordering media for the large view.
 * The three items below serve most of the cases and differ in what they leave out.
 */
import { expect, test } from 'vitest'
import type { ReviewItem } from '@/making/chat/messages'
import { approveAnswer, flagsFromMarks, parseMarkTime, redoAnswer, reviewAnswerSummary } from './answers'
import { entryIndex, reviewEntries } from './entries'

/**
 * Only 'anna' allows a time, and 'hafen' has no title, so the summary must fall back to its id.
 */
const ITEMS: ReviewItem[] = [
  { id: 'anna', title: 'Anna', allowTime: true },
  { id: 'boot', title: 'Boot' },
  { id: 'hafen' },
]
const mark = (note: string, time = '') => ({ note, time })

test.each([
  ['3,5', 3.5],
  [' 12 ', 12],
  ['0:12', 12],
  ['1:02,5', 62.5],
  ['3 s', 3],
  ['12,5 Sek.', 12.5],
  ['-1', null],
  ['bald', null],
  ['', null],
  [undefined, null],
])('the time %j is %s', (text, seconds) => {
  expect(parseMarkTime(text)).toBe(seconds)
})

test('a time goes along only where one is asked for', () => {
  // The marks stand in another order than the items, and the flags must follow the items. The time
  // '2' on 'boot' is dropped because that item doesn't allow one.
  const marks = { boot: mark(' rot ', '2'), anna: mark('älter', '3,5') }
  expect(flagsFromMarks(marks, ITEMS)).toEqual([
    { itemId: 'anna', note: 'älter', atS: 3.5 },
    { itemId: 'boot', note: 'rot' },
  ])
})

test('something is made again once every mark says what; what is deleted counts no more', () => {
  const marks = { anna: mark('älter'), boot: mark(' ') }
  expect(redoAnswer({}, ITEMS, [])).toBeNull()
  // The note ' ' trims to nothing, so the mark on 'boot' holds the answer back although the one on
  // 'anna' is complete.
  expect(redoAnswer(marks, ITEMS, [])).toBeNull()
  expect(redoAnswer(marks, ITEMS, ['boot'])).toEqual({
    approved: false,
    flags: [{ itemId: 'anna', note: 'älter' }],
    deleted: ['boot'],
  })
  // With both marked items deleted no flag remains, and deletions alone don't make a request to
  // redo.
  expect(redoAnswer(marks, ITEMS, ['anna', 'boot'])).toBeNull()
})

test.each([
  [approveAnswer([]), 'Freigegeben'],
  [approveAnswer(['boot', 'hafen']), 'Freigegeben · gelöscht: Boot, hafen'],
  [
    { approved: false, flags: [{ itemId: 'anna', note: 'älter', atS: 3.5 }] },
    '1 Markierung gesendet: Anna (3.5 s): älter',
  ],
])('what was answered: %o', (answer, text) => {
  expect(reviewAnswerSummary(answer, ITEMS)).toBe(text)
})

test('the large view pages through clips, pictures and voices, item by item', () => {
  const items: ReviewItem[] = [
    {
      id: 'a',
      title: 'Anna',
      images: [{ url: '/a1.png', label: 'vorn' }, { url: '' }],
      audio: { url: '/a.wav' },
    },
    { id: 'b', title: 'Boot', text: 'Es fährt.', video: { url: '/b.mp4' } },
  ]
  // The second image has an empty address and yields no entry, so three remain.
  const entries = reviewEntries(items)
  expect(entries.map(({ kind, group, label }) => [kind, group, label])).toEqual([
    ['image', 'Anna', 'vorn'],
    ['audio', 'Anna', 'Hörprobe'],
    ['video', 'Boot', 'Es fährt.'],
  ])
  expect(entryIndex(entries, 'a', entries[1]!.address)).toBe(1)
  // No entry has this address, so the first one of 'b' is taken, at 2 after the two of 'a'.
  expect(entryIndex(entries, 'b', 'gone')).toBe(2)
})

/*
 * Feeds the parsers answers in the various shapes a model may write, among them rows, objects,
 * cut-off JSON and plain prose, and checks that they end up as the same looks, boxes and orders.
 */
import { expect, test } from 'vitest'
import { parseRank } from '../rank'
import type { ClipCandidate } from '../types'
import { lookFields, parseCloseLook, parseLook, parseLooks, parseMarks } from './parse'

test('rows of looks are read, also when the answer was cut off or is written otherwise', () => {
  // Values stand in the order of lookFields: shows, fit, matches_subject, talking, repeats, named,
  // text_words, watermark.
  const whole = '{"c1": ["a dog", 7, 9, 0, 2, 1, 3, 1], "c2": ["a cat", 12, 5, 1, 0, 0, 0, 0]}'
  const looks = parseLooks(whole, ['c1', 'c2'])
  expect(looks.get('c1')).toEqual({
    shows: 'a dog',
    fit: 7,
    matchesSubject: 9,
    repeats: 2,
    textWords: 3,
    talking: false,
    named: true,
    watermark: true,
  })
  expect(looks.get('c2')).toMatchObject({ fit: 10, talking: true })
  // Fields lost by the cut stay unset instead of turning into false or 0.
  expect(parseLooks('{"c1": ["a dog", 7', ['c1']).get('c1')).toEqual({ shows: 'a dog', fit: 7 })
  expect(parseLooks('[{"id": "c2", "fit": "4", "named": "ja"}]', ['c1', 'c2'])).toEqual(
    new Map([['c2', { fit: 4, shows: '', named: true }]]),
  )
  // For a list slot shows_item comes eighth and moves the watermark to the ninth place.
  const item = parseLooks('{"c1": ["Rome", 8, 5, 0, 0, 1, 0, 1, 0]}', ['c1'], lookFields(true)).get('c1')
  expect(item).toMatchObject({ showsItem: true, watermark: false })
  expect(parseLook('I would say 8')).toEqual({ fit: 8, shows: '' })
})

test('places come in thousandths, per cent or shares', () => {
  // A close look names edges, so 100 to 500 becomes left 0.1 and width 0.4. The empty text box
  // sets no field.
  expect(
    parseCloseLook('{"subject_box": [100, 200, 500, 900], "marks": [[0, 0, 100, 50]], "text_box": []}', 'c1'),
  ).toEqual({ fit: null, shows: '', subjectBox: [0.1, 0.2, 0.4, 0.7], marks: [[0, 0, 0.1, 0.05]] })
  // Here the last two numbers are width and height: 0.9 from 0.5 on is cut to 0.5. Rows that are
  // too short or not numeric drop out.
  expect(
    parseMarks([
      [10, 20, 30, 40],
      [0.5, 0.5, 0.9, 0.9],
      [1, 2],
      ['a', 1, 2, 3],
      { left: 0.1, top: 0, width: 0.2, height: 0.3 },
    ]),
  ).toEqual([
    [0.1, 0.2, 0.3, 0.4],
    [0.5, 0.5, 0.5, 0.5],
    [0.1, 0, 0.2, 0.3],
  ])
})

const candidates = ['c1', 'c2', 'c3', 'c4', 'c5'].map((key) => ({ key }) as ClipCandidate)

// Repeated and unknown keys are left out, and a bare 2 means c2.
test.each([
  ['{"order": "c3 c1 c3 c9", "why": "clear"}', ['c3', 'c1'], 'clear'],
  [{ order: [2, 'c4', 'x'] }, ['c2', 'c4'], ''],
  ['3, then c5', ['c3', 'c5'], ''],
])('the order %j names %j', (answer, keys, why) => {
  const ranked = parseRank(answer, candidates)
  expect([ranked.named.map(({ key }) => key), ranked.why]).toEqual([keys, why])
})

/*
 * Pins down when a stopped run may be taken up again and where it goes on. The tests follow a
 * record's way: its key must match the request, the record must be valid, and its phase together
 * with the project's existence decides the resume point and the notice. The hash values are fixed
 * on purpose, because a changed hash would no longer find records that were kept under the old
 * keys.
 */
import { expect, test } from 'vitest'
import { checkpointHash, checkpointKey } from './key'
import { resumeNotice, resumePointOf } from './resume'
import { validCheckpoint } from './store'
import type { ProCheckpoint } from './types'

test('a request on the same videos is known again', () => {
  expect(checkpointHash('abc')).toBe('1a47e90b5d4dbc66')
  // The prompt has white space around it, which the key trims, so it counts as "abc".
  const request = { prompt: ' abc\n', reference: 'r.mp4', targets: ['t.mp4'] }
  expect(checkpointKey(request)).toBe('b7fc4adbaf05c316')
  expect(checkpointKey({ ...request, prompt: 'abd' })).not.toBe('b7fc4adbaf05c316')
  expect(checkpointKey({ prompt: 'abc', reference: null, targets: [] })).toBeNull()
})

const DAY = 24 * 60 * 60 * 1000
const record = { v: 1, key: 'k', phase: 'built', savedAt: 100 * DAY } as const
// The age limit includes its last moment: saved on day 100, a record still holds at day 107
// exactly and fails one millisecond later.
test.each([
  ['a week old', record, 107 * DAY, true],
  ['older', record, 107 * DAY + 1, false],
  ['of another request', { ...record, key: 'other' }, 101 * DAY, false],
  ['done', { ...record, phase: 'done' }, 101 * DAY, false],
  ['without a time', { ...record, savedAt: undefined }, 101 * DAY, false],
  ['no record', 'broken', 101 * DAY, false],
])('a run that is %s', (_, found, now, isValid) => {
  expect(validCheckpoint(found, 'k', now) !== null).toBe(isValid)
})

const built = { projectPath: '/p' } as ProCheckpoint['built']
const anew = { from: 'plan', wave: 1, built: null, replan: true }
// Each row gives the fields of the record, whether its project still exists, the expected point
// and the expected notice. A first wave that was merely planned goes on without a project, while a
// third one has to be planned anew.
test.each<[Partial<ProCheckpoint>, boolean, object, RegExp]>([
  [{ phase: 'finishing', built }, true, { from: 'finish' }, /fehlt nur noch das Video/],
  [{ phase: 'finishing', built }, false, { from: 'start' }, /^$/],
  [{ phase: 'built', waveNo: 2, built }, true, { from: 'review', wave: 2 }, /Welle 2 ist schon im Projekt/],
  [{ phase: 'built', waveNo: 2, built }, false, anew, /wird neu geplant/],
  [
    { phase: 'planned', waveNo: 3, built },
    true,
    { from: 'plan', wave: 3, replan: false },
    /Welle 3 wird geplant/,
  ],
  [{ phase: 'planned', waveNo: 3, built }, false, anew, /wird neu geplant/],
  [{ phase: 'planned', waveNo: 1, built: null }, false, { from: 'plan', wave: 1, replan: false }, /Welle 1/],
])('%o with its project there: %s', (fields, isThere, point, notice) => {
  const stood = { ...record, directorState: {}, ...fields } as unknown as ProCheckpoint
  const found = resumePointOf(stood, isThere)
  expect(found).toMatchObject(point)
  expect(resumeNotice(found)).toMatch(notice)
})

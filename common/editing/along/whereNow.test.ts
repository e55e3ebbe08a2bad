import { expect, test } from 'vitest'
import type { EditorState } from '@/common/project'
import { blackStretches, endOfPictures } from '../ops/black'
import type { EditorAction } from '../reducer/table'
import { clip, project, run, track } from '../testing'
import { whereNow } from './whereNow'

const film = (): EditorState =>
  project([
    track('titles', [clip('Abspann', 19, 5, { type: 'text' })], { type: 'text' }),
    track('t1', [clip('A', 0, 4), clip('B', 4, 4), clip('C', 8, 4), clip('D', 14, 4)]),
    track('a1', [clip('Musik', 0, 30, { type: 'audio' })], { type: 'audio' }),
  ])

test.each<[string, EditorAction, Record<number, number | [cut: number]>]>([
  [
    'is deleted',
    { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } },
    { 1: 1, 4: [4], 7: [4], 8: 4, 11: 7, 13: [9], 15: 11, 20: [16] },
  ],
  [
    'leaves a gap',
    { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: false } },
    { 3: 3, 5: [5], 9: 9 },
  ],
  ['loses its head', { type: 'TRIM_AWAY_BEFORE', payload: { clipId: 'B', time: 6 } }, { 5: [4], 7: 5, 9: 7 }],
  [
    'gets faster',
    { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'B', speed: { mode: 'standard', rate: 2 } } },
    { 2: 2, 6: 5, 9: 7 },
  ],
  [
    'goes to the front',
    { type: 'MOVE_CLIP', payload: { clipId: 'B', newStart: 0, beforeClipId: 'A' } },
    { 1: 5, 5: 1, 9: 9 },
  ],
  ['is cut', { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 6 } }, { 5: 5, 6: 6, 7: 7 }],
])('a moment of the film is found again when a clip %s', (_, edit, wanted) => {
  const before = film()
  const now = whereNow(before, run(before, edit))
  for (const [time, place] of Object.entries(wanted)) {
    const [cut] = Array.isArray(place) ? place : []
    const { time: at, isThere } = now(Number(time))
    expect([at, isThere], `${time} s`).toEqual([expect.closeTo(cut ?? (place as number)), cut === undefined])
  }
})

test('black that somebody has laid something over is told from a hole', () => {
  const before = film()
  expect([endOfPictures(before), blackStretches(before)]).toEqual([
    18,
    [{ start: 12, end: 14, isEmpty: true }],
  ])
  const title = clip('Ein Jahr später', 12.2, 1.5, { type: 'text' })
  const titled = run(before, { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'titles', clip: title } })
  expect(blackStretches(titled)).toEqual([{ start: 12, end: 14, isEmpty: false }])
})

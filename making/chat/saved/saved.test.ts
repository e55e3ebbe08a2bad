import { expect, test } from 'vitest'
import { chipsForItem, type SavedItem, savedReferenceFor, styleDataWithoutWords } from '.'

const item = (fields: Partial<SavedItem>): SavedItem =>
  ({ id: 'x', name: 'Hafen', thumbnail: 'data:', files: [], ...fields }) as SavedItem

const PLAN = item({
  kind: 'editing_plan',
  files: [
    { role: 'edited_video', path: '/e.mp4' },
    { role: 'target_video', path: '/a.mp4', fileName: 'A.mp4' },
    { role: 'reference_video', path: '/r.mp4' },
    { role: 'target_video', path: '/b.mp4' },
  ],
})

test('a plan brings its example and its videos, in their order', () => {
  expect(chipsForItem(PLAN).map(({ slot, fileName, saved }) => [slot, fileName, saved.index])).toEqual([
    ['reference', 'r.mp4', undefined],
    ['target', 'A.mp4', 1],
    ['target', 'b.mp4', 2],
  ])
  expect(savedReferenceFor(PLAN)).toMatchObject({ sourcePath: '/r.mp4', saved: { kind: 'editing_plan' } })
})

test('a style needs no video, an analysis without one brings nothing', () => {
  const style = item({ kind: 'editing_style' })
  expect(chipsForItem(style)).toMatchObject([{ slot: 'reference', path: null, fileName: 'Hafen' }])
  expect(savedReferenceFor(style)).toBeNull()
  expect(chipsForItem(item({ kind: 'target_analysis' }))).toEqual([])
})

test('what was said in a film is no part of its style', () => {
  const data = { pace: 2, cuts: [{ at: 1, text: 'Hallo' }], transcript: ['x'] }
  expect(styleDataWithoutWords(data)).toEqual({ pace: 2, cuts: [{ at: 1 }] })
})

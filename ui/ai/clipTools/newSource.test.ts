import { expect, test, vi } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import { clipWindow } from '@/common/timeline'

vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))
const { forClipsOfNow } = await import('./newSource')
const { inOneStep, markerAction } = await import('./results')
const { openEditor } = await import('@/making/world/projects/testing')

const film = () => project([track('v2', [clip('a', 0, 10, { inPoint: 20, outPoint: 30 })])])
const swap = { newMediaId: 'sharp', newInPoint: 0, newOutPoint: 10, newSourceDuration: 10 }
const replace: EditorAction = { type: 'REPLACE_CLIP_SOURCE', payload: { clipId: 'a', ...swap } }
const place: EditorAction = {
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId: 'a', props: { scale: 100, posX: 0 } },
}
const trim = (newStart: number, newInPoint: number, newDuration: number): EditorAction => ({
  type: 'TRIM_CLIP_FULL',
  payload: { clipId: 'a', newStart, newDuration, newInPoint, newOutPoint: newInPoint + newDuration },
})
const zoom: EditorAction = {
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId: 'a', property: 'scale', value: 150 },
}
const relink: EditorAction = { type: 'REPLACE_CLIP_SOURCE', payload: { clipId: 'a', newMediaId: 'other' } }

test.each<[string, EditorAction[], EditorAction[], object | null]>([
  ['left alone', [], [replace, place], { start: 0, end: 10 }],
  ['moved', [trim(5, 20, 10)], [replace], { start: 0, end: 10 }],
  ['trimmed at its beginning', [trim(3, 23, 7)], [replace], { start: 3, end: 10 }],
  ['trimmed at its end', [trim(0, 20, 4)], [replace], { start: 0, end: 4 }],
  ['made longer than the new file', [trim(0, 18, 12)], [replace], null],
  ['given another source', [relink], [replace], null],
  ['zoomed, when the new file shows a part only', [zoom], [replace, place], null],
  ['zoomed, when it shows all', [zoom], [replace], { start: 0, end: 10 }],
])('a new source shows the same picture in a clip that was %s meanwhile', (_, edits, wanted, span) => {
  const now = run(film(), ...edits)
  const { actions, left } = forClipsOfNow(wanted, film(), now)
  expect(left).toBe(span ? 0 : 1)
  if (!span) return expect(actions).toEqual([])
  const after = clipOf(run(now, ...actions), 'a')
  expect([after.mediaId, clipWindow(after)]).toEqual(['sharp', span])
})

test('both pieces of a clip that was cut meanwhile get the new file', () => {
  const cut = run(film(), { type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 4 } })
  const { actions, left } = forClipsOfNow([replace, place], film(), cut)
  expect(left).toBe(0)
  const after = run(cut, ...actions).tracks.flatMap(({ clips }) => clips)
  expect(after.map((clip) => [clip.mediaId, clipWindow(clip), clip.props?.scale])).toEqual([
    ['sharp', { start: 0, end: 4 }, 100],
    ['sharp', { start: 4, end: 10 }, 100],
  ])
})

test('a clip that was deleted meanwhile stays away, and the new file is kept', () => {
  const add: EditorAction = { type: 'ADD_MEDIA', payload: { id: 'sharp', name: 'x', type: 'video' } }
  const gone = run(film(), { type: 'DELETE_CLIP', payload: { clipId: 'a' } })
  expect(forClipsOfNow([add, replace], film(), gone)).toEqual({ actions: [add], left: 1 })
})

test('what a tool changes in a row is taken back by one undo', () => {
  const { history, open } = openEditor('/p', film())
  const tool = inOneStep(open, 'Upscaler')
  tool.apply([{ type: 'ADD_MEDIA', payload: { id: 'new', name: 'x', type: 'video' } }])
  tool.apply(markerAction(open, 'a', 'aiUpscale', { mediaId: 'new' }))
  history.undo()
  expect(history.getState().media).toEqual(film().media)
  expect(clipOf(history.getState(), 'a').props).toEqual(clipOf(film(), 'a').props)
})

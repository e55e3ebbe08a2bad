/*
 * Checks what becomes of a finished result when the user went on editing while it was being made.
 * The state from film() is the moment the work began, and run() or an editor history applies the
 * edits that came meanwhile. forClipsOfNow and applyNewSource then have to fit the wanted actions
 * to that later state. Clip a plays seconds 20 to 30 of its medium and the new file holds ten
 * seconds from 0 on, so the expected spans are counted in the new file. The remaining tests cover
 * undo, compositions, locked tracks and the notes kept on a clip.
 */
import { expect, test, vi } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import { clipWindow } from '@/common/timeline'
import type { TaskContext } from './job'

// An empty object stands in for the toast, so a test that reached a toast method would fail
// instead of showing something.
vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))
const { applyNewSource, forClipsOfNow } = await import('./newSource')
const { inOneStep, markerAction } = await import('./results')
const { openEditor } = await import('@/making/world/projects/testing')

const medium = {
  id: 'old',
  name: 'Film',
  type: 'video' as const,
  path: '/film.mp4',
  width: 1920,
  height: 1080,
}
const zoomed = { mediaId: 'old', path: '/film.mp4', inPoint: 20, outPoint: 30, props: { scale: 200 } }
const film = () =>
  project([track('v2', [clip('a', 0, 10, zoomed)]), track('v1', [clip('b', 0, 10)])], { media: [medium] })
/**
 * Second 0 of the new file matches second 20 of the old one. A clip that begins at 23 by now
 * therefore has to begin at 3 in the new file.
 */
const swap = { newMediaId: 'sharp', newInPoint: 0, newOutPoint: 10, newSourceDuration: 10 }
const replace: EditorAction = { type: 'REPLACE_CLIP_SOURCE', payload: { clipId: 'a', ...swap } }
/**
 * Its `props` payload next to a swap is what makes forClipsOfNow compare the geometry of the clip.
 * The rows that want `replace` alone skip that comparison.
 */
const place: EditorAction = {
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId: 'a', props: { scale: 100, posX: 0 } },
}
/**
 * The out point is derived from the duration, which holds because the clip plays at normal speed.
 */
const trim = (newStart: number, newInPoint: number, newDuration: number): EditorAction => ({
  type: 'TRIM_CLIP_FULL',
  payload: { clipId: 'a', newStart, newDuration, newInPoint, newOutPoint: newInPoint + newDuration },
})
const add: EditorAction = { type: 'ADD_MEDIA', payload: { id: 'sharp', name: 'x', type: 'video' } }
const zoom: EditorAction = {
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId: 'a', property: 'scale', value: 150 },
}
const turn: EditorAction = {
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId: 'a', property: 'rotation', value: 20 },
}
const lead: EditorAction = { type: 'SET_PARENT_CLIP', payload: { clipId: 'a', parentClipId: 'b' } }
const upright: EditorAction = { type: 'SET_CANVAS_SETTINGS', payload: { width: 1080, height: 1920 } }
const steady: EditorAction = {
  type: 'VFR_CONFORM_COMPLETE',
  payload: { mediaId: 'old', conformedPath: '/film_30fps.mp4', targetFps: 30 },
}
const relink: EditorAction = { type: 'REPLACE_CLIP_SOURCE', payload: { clipId: 'a', newMediaId: 'other' } }

// The columns are the edits made meanwhile, the actions the tool wants, and the span of the new
// file that the clip should play afterwards. A null span means that the clip is left alone.
// Zooming or turning counts as a conflict just where `place` is wanted too, since a part of the
// picture fits one framing and the whole picture fits them all.
test.each<[string, EditorAction[], EditorAction[], object | null]>([
  ['left alone', [], [replace, place], { start: 0, end: 10 }],
  ['moved', [trim(5, 20, 10)], [replace], { start: 0, end: 10 }],
  ['trimmed at its beginning', [trim(3, 23, 7)], [replace], { start: 3, end: 10 }],
  ['trimmed at its end', [trim(0, 20, 4)], [replace], { start: 0, end: 4 }],
  ['made longer than the new file', [trim(0, 18, 12)], [replace], null],
  ['written anew at a steady rate', [steady], [replace], { start: 0, end: 10 }],
  ['given another source', [relink], [replace], null],
  ['zoomed, when the new file shows a part only', [zoom], [replace, place], null],
  ['turned, when the new file shows a part only', [turn], [replace, place], null],
  ['given a leader, when the new file shows a part only', [lead], [replace, place], null],
  ['put into an upright film, when the new file shows a part only', [upright], [replace, place], null],
  ['turned, when it shows all', [turn], [replace], { start: 0, end: 10 }],
  ['zoomed, when it shows all', [zoom], [replace], { start: 0, end: 10 }],
])('a new source shows the same picture in a clip that was %s meanwhile', (_, edits, wanted, span) => {
  const now = run(film(), ...edits)
  const { actions, left } = forClipsOfNow(wanted, film(), now)
  expect(left).toEqual(span ? [] : ['changed'])
  // Nothing may be left over for a refused clip: `place` without its `replace` would reframe the
  // old film.
  if (!span) return expect(actions).toEqual([])
  const after = clipOf(run(now, ...actions), 'a')
  expect([after.mediaId, clipWindow(after)]).toEqual(['sharp', span])
})

test('both pieces of a clip that was cut meanwhile get the new file', () => {
  // The cut at 4 s leaves pieces that play 20 to 24 and 24 to 30 of the old file, hence 0 to 4 and
  // 4 to 10 of the new one.
  const cut = run(film(), { type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 4 } })
  const { actions, left } = forClipsOfNow([replace, place], film(), cut)
  expect(left).toEqual([])
  const after = run(cut, ...actions).tracks[0]!.clips
  expect(after.map((clip) => [clip.mediaId, clipWindow(clip), clip.props?.scale])).toEqual([
    ['sharp', { start: 0, end: 4 }, 100],
    ['sharp', { start: 4, end: 10 }, 100],
  ])
})

test('a clip that was deleted meanwhile stays away, and the new file is kept', () => {
  const gone = run(film(), { type: 'DELETE_CLIP', payload: { clipId: 'a' } })
  // ADD_MEDIA names no clip and so passes through, while the swap for the missing clip is dropped.
  expect(forClipsOfNow([add, replace], film(), gone)).toEqual({ actions: [add], left: ['gone'] })
})

test('what a tool changes in a row is taken back by one undo', () => {
  const { history, open } = openEditor('/p', film())
  const tool = inOneStep(open, 'Upscaler')
  tool.apply([{ type: 'ADD_MEDIA', payload: { id: 'new', name: 'x', type: 'video' } }])
  tool.apply(markerAction(open, 'a', 'aiUpscale', { mediaId: 'new' }))
  // Two separate apply calls came before, so a single undo reaches the starting state only if
  // inOneStep has joined them.
  history.undo()
  expect(history.getState().media).toEqual(film().media)
  expect(clipOf(history.getState(), 'a').props).toEqual(clipOf(film(), 'a').props)
})

const nest: EditorAction = {
  type: 'PRECOMPOSE_CLIPS',
  payload: { clipIds: ['a'], name: 'Szene', compositionId: 'scene' },
}
const look = (compositionId: string): EditorAction => ({
  type: 'SET_ACTIVE_COMPOSITION',
  payload: { compositionId },
})
const lock: EditorAction = { type: 'UPDATE_TRACK', payload: { trackId: 'v2', updates: { locked: true } } }

test.each<[string, EditorAction[], string, RegExp | null]>([
  ['was put into a composition', [nest], 'sharp', null],
  ['was put into a composition that is open now', [nest, look('scene')], 'sharp', null],
  ['was locked', [lock], 'old', /gesperrt.*bei den Medien/],
])('a clip that %s meanwhile is found there', (_, edits, mediaId, reason) => {
  const start = project([track('v2', [clip('a', 0, 10, zoomed)])], { media: [medium] })
  const { history, open } = openEditor('/p', start)
  for (const edit of edits) history.dispatch(edit)
  // These three members are what applyNewSource takes out of its context, so the cast hides
  // nothing that it would use.
  const context = { project: open, signal: open.signal, throwIfCancelled() {} } as TaskContext
  const note = markerAction(open, 'a', 'aiUpscale', { mediaId: 'sharp' })
  const take = () => applyNewSource(context, start, [add, replace, place, ...note], 'Test')
  // The refusal is thrown after the actions were applied. That is why the new medium is expected
  // in the locked row as well, although the clip keeps its old source.
  if (reason) expect(take).toThrow(reason)
  else take()
  const { compositions, media } = history.getState()
  // The clip is searched in all compositions, because nesting moves it out of the one where it
  // began.
  const clips = compositions.flatMap(({ tracks }) => tracks.flatMap((one) => one.clips))
  expect(clips.find(({ id }) => id === 'a')?.mediaId).toBe(mediaId)
  expect(media.map(({ id }) => id)).toEqual(['old', 'sharp'])
})

test('what a tool has made for a clip is noted there although it was locked meanwhile', () => {
  const { history, open } = openEditor('/p', film())
  history.dispatch(lock)
  open.apply(markerAction(open, 'a', 'aiDubbing', { mediaId: 'new' }))
  expect(clipOf(history.getState(), 'a').props?.quality).toMatchObject({ aiDubbing: { mediaId: 'new' } })
  // This writes to the same `quality` prop as the marker did, but it is an ordinary edit, so the
  // lock has to refuse it.
  open.apply([
    {
      type: 'UPDATE_CLIP_PROPS',
      payload: { clipId: 'a', props: { quality: { enhance: { enabled: true } } } },
    },
  ])
  expect(clipOf(history.getState(), 'a').props?.quality).not.toHaveProperty('enhance')
})

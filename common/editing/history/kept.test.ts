import { expect, test } from 'vitest'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, project, track } from '../testing'
import { createEditorHistory } from './history'

test('undo takes back work, not what is open or shown in the picture', () => {
  const history = createEditorHistory(project([track('v2', [clip('title', 0, 2)])]))
  const edit = (value: string): EditorAction => ({
    type: 'UPDATE_CLIP_PROPS',
    payload: { clipId: 'title', property: 'text', value },
  })
  history.dispatch({ type: 'SET_TEXT_EDITING_CLIP', payload: { clipId: 'title' } })
  history.dispatch(edit('Anfang'))
  history.dispatch({ type: 'SET_TEXT_EDITING_CLIP' })
  history.dispatch({ type: 'TOGGLE_SAFE_AREA', payload: 'titleSafe' })
  history.dispatch({ type: 'DELETE_CLIP', payload: { clipId: 'title' } })
  history.undo()
  const state = history.getState()
  expect(clipOf(state, 'title').props!.text).toBe('Anfang')
  expect(state.textEditingClipId).toBeNull()
  expect(state.safeAreas.titleSafe).toBe(true)
})

test('undo and redo leave a range that was set after the step, and take back one that the step had set', () => {
  const history = createEditorHistory(project([track('v2', [clip('a', 0, 8)])]))
  const range = () => [history.getState().timelineInPoint, history.getState().timelineOutPoint]
  history.dispatch({ type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 4 } })
  history.dispatch({ type: 'SET_TIMELINE_IN', payload: { time: 2 } })
  history.dispatch({ type: 'SET_TIMELINE_OUT', payload: { time: 6 } })
  history.undo()
  expect(range()).toEqual([2, 6])
  history.redo()
  expect(range()).toEqual([2, 6])
  history.dispatch({ type: 'SET_WORK_AREA', payload: { workAreaIn: 3 } })
  history.undo()
  expect(range()).toEqual([2, 6])
  history.redo()
  expect(range()).toEqual([3, 6])
})

test('whatever is undone and done anew, a recording that is whole by now, a later range and how captions leave stay', () => {
  const media = [{ id: 'm', name: 'Film', type: 'video' as const, path: '/p/begun.mp4' }]
  const history = createEditorHistory({ ...project([track('v2', [clip('a', 0, 8)])]), media })
  const goOn = (path: string, time: number) => {
    history.dispatch({ type: 'REPLACE_MEDIA_FILE', payload: { mediaId: 'm', path } })
    history.dispatch({ type: 'SET_TIMELINE_IN', payload: { time } })
  }
  const cut = (clipId: string, splitTime: number) =>
    history.apply([{ type: 'SPLIT_CLIP', payload: { clipId, splitTime } }])
  goOn('/card/m.mp4', 1)
  cut('a', 4)
  goOn('/card/m.mp4', 2)
  cut('a_a', 2)
  goOn('/p/whole.mp4', 5)
  history.dispatch({ type: 'SET_CAPTION_EXPORT_MODE', payload: 'burnIn' })
  const { undo, redo, jumpToHistory } = history
  for (const [go, count] of [
    [undo, 2],
    [undo, 1],
    [redo, 2],
    [redo, 3],
    [() => jumpToHistory(0), 1],
    [() => jumpToHistory(2), 3],
  ] as const) {
    go()
    const { captionExportMode, media, timelineInPoint, tracks } = history.getState()
    expect(tracks[0]!.clips).toHaveLength(count)
    expect([media[0]!.path, timelineInPoint, captionExportMode]).toEqual(['/p/whole.mp4', 5, 'burnIn'])
  }
})

test('undo brings no missing file back, and takes none away that was found again', () => {
  const media = [{ id: 'm', name: 'Film', type: 'video' as const }]
  const history = createEditorHistory({ ...project([track('v2', [clip('a', 0, 8)])]), media })
  const found = (status?: 'offline') =>
    history.dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId: 'm', updates: { status } } })
  const cut = (splitTime: number, clipId: string) =>
    history.dispatch({ type: 'SPLIT_CLIP', payload: { clipId, splitTime } })
  const status = () => history.getState().media[0]!.status
  cut(4, 'a')
  found('offline')
  history.undo()
  expect(status()).toBe('offline')
  cut(2, 'a')
  found()
  history.undo()
  expect(status()).toBeUndefined()
})

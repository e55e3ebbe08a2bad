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

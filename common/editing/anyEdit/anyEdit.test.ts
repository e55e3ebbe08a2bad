import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type EditorState, type FieldKind, STATE_FIELDS } from '@/common/project'
import { createEditorHistory } from '../history/history'
import { allClips } from '../ops/find'
import { type ActionType, editorActions } from '../reducer/table'
import { anyEdit, chance, faultsOf, PAYLOADS } from './testing'
import { WORLDS } from './worlds'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** All that a step brings back. */
const WORK = (Object.keys(STATE_FIELDS) as (keyof EditorState)[]).filter((field) =>
  (['content', 'selection'] as FieldKind[]).includes(STATE_FIELDS[field].kind),
)
const workOf = (state: EditorState) => JSON.stringify(WORK.map((field) => [field, state[field]]))

test('every change has its edit here', () => {
  const types = Object.keys(editorActions) as ActionType[]
  expect(types.filter((type) => editorActions[type].undo !== 'none' && !PAYLOADS[type])).toEqual([])
})

test('whatever is edited, the project stays sound, and each step goes back and forth exactly', () => {
  for (let seed = 1; seed <= 300; seed++) {
    const by = chance(seed)
    const history = createEditorHistory(WORLDS[seed % WORLDS.length]!(seed))
    const ids = allClips(history.getState().tracks).map(({ id }) => id)
    for (const trackId of seed % 2 ? ['title', 'a1'] : [])
      history.dispatch({ type: 'UPDATE_TRACK', payload: { trackId, updates: { syncLock: true } } })
    history.dispatch({ type: 'SELECT_CLIPS', payload: ids.slice(0, 3) })
    history.dispatch({ type: 'COPY_CLIPS' })
    history.dispatch({ type: 'COPY_COLOR_GRADE', payload: { clipId: ids[1]! } })
    for (let count = 0; count < 30; count++) {
      const before = workOf(history.getState())
      const steps = history.currentHistoryIndex
      // As the assistant makes every third of them.
      const actions = anyEdit(history.getState(), by).map((action) => ({
        ...action,
        ...(seed % 3 === 0 && { takesAlong: true }),
      }))
      const edit = `seed ${seed}, edit ${count}: ${JSON.stringify(actions)}`
      if (actions.length > 1) history.apply(actions)
      else history.dispatch(actions[0]!)
      vi.advanceTimersByTime(1000)
      expect(faultsOf(history.getState()), edit).toEqual([])
      if (history.currentHistoryIndex === steps) continue
      const after = workOf(history.getState())
      expect(after, `${edit} changes nothing and is no step`).not.toBe(before)
      history.undo()
      expect(workOf(history.getState()), edit).toBe(before)
      history.redo()
      expect(workOf(history.getState()), edit).toBe(after)
    }
  }
})

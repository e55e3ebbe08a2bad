/*
 * Runs chains of editor actions on one small film and checks what a composition keeps for itself
 * and what ends when it is left. `inside` gives the state after walking from the film into the
 * nested composition, and the tests go on from there or from the film. Two of them also send the
 * state through JSON and the project loader, because a save made inside a composition must bring
 * back the marks of both levels.
 */
import { expect, test } from 'vitest'
import { loadProjectPayload, timelineStateOf } from '@/common/project'
import { film } from '../anyEdit/film'
import { run } from '../testing'

/**
 * Solo and selection are set before the composition opens; in the other order there would be
 * nothing for the opening to clear.
 */
const inside = () =>
  run(
    film(),
    { type: 'TOGGLE_CLIP_SOLO', payload: { clipId: 'a' } },
    { type: 'SELECT_CLIP', payload: 'a' },
    { type: 'OPEN_PRECOMP', payload: { compositionId: 'comp' } },
  )

test('each composition has its own markers, also after a project was saved inside of one', () => {
  const marked = run(inside(), { type: 'ADD_MARKER', payload: { time: 1, label: 'innen' } })
  const labels = (state: ReturnType<typeof film>) => state.markers.map(({ id, label }) => label || id)
  expect(labels(marked)).toEqual(['innen'])
  expect(labels(run(marked, { type: 'CLOSE_PRECOMP' }))).toEqual(['mark'])

  // The round trip through JSON leaves only what a saved file can hold, so nothing survives by
  // shared references.
  const payload = loadProjectPayload(JSON.parse(JSON.stringify(timelineStateOf(marked))))
  const reopened = run(film(), { type: 'LOAD_PROJECT', payload })
  expect(labels(reopened)).toEqual(['mark'])
  expect(reopened.selectedClipIds).toEqual([])
  expect(labels(run(reopened, { type: 'OPEN_PRECOMP', payload: { compositionId: 'comp' } }))).toEqual([
    'innen',
  ])
})

test('each composition has its own In and Out points and work area', () => {
  const set = (time: number) => ({ type: 'SET_TIMELINE_IN', payload: { time } }) as const
  const outside = run(film(), set(2))
  const within = run(outside, { type: 'OPEN_PRECOMP', payload: { compositionId: 'comp' } })
  expect(within).toMatchObject({ timelineInPoint: null, workAreaEnabled: false })
  const marked = run(within, set(1))
  const payload = loadProjectPayload(JSON.parse(JSON.stringify(timelineStateOf(marked))))
  const reopened = run(film(), { type: 'LOAD_PROJECT', payload })
  // Both ways out, loading the save and closing the composition, must give the film its own In
  // point of 2 back, and the composition its 1 on entering again.
  for (const state of [reopened, run(marked, { type: 'CLOSE_PRECOMP' })]) {
    expect(state).toMatchObject({ timelineInPoint: 2, workAreaIn: 2, workAreaEnabled: true })
    const again = run(state, { type: 'OPEN_PRECOMP', payload: { compositionId: 'comp' } })
    expect(again).toMatchObject({ timelineInPoint: 1, workAreaIn: 1 })
  }
})

test('nothing of the composition that is left stays chosen or heard alone', () => {
  expect(inside()).toMatchObject({ selectedClipIds: [], selectedClipId: null, soloClipId: null })
})

test.each(['SET_ACTIVE_COMPOSITION', 'CLOSE_COMPOSITION_TAB', 'DELETE_COMPOSITION'] as const)(
  'leaving a composition by %s ends the way down to it',
  (type) => {
    // The first action names where to go, the other two name what is left. The way down is just
    // the main composition, at level 0, so returning there cuts it to nothing.
    const compositionId = type === 'SET_ACTIVE_COMPOSITION' ? 'comp-main' : 'comp'
    const back = run(inside(), { type, payload: { compositionId } })
    expect(back).toMatchObject({ activeCompositionId: 'comp-main', compositionStack: [] })
  },
)

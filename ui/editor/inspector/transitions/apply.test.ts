import { expect, test } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { MAIN_COMPOSITION_ID } from '@/common/project'
import { SFX_LIBRARY } from '@/common/sfx'
import { openEditor } from '@/making/world/projects/testing'
import { applyTransition } from './apply'

test('setting up a transition is one step of undo, choosing another kind the next', async () => {
  const { history, open } = openEditor('/p', project([track('v1', [clip('a', 0, 2), clip('b', 2, 2)])]))
  const cut = { fromClipId: 'a', toClipId: 'b' }
  for (const duration of [0.4, 0.5, 0.6])
    await applyTransition(open, cut, { type: 'crossfade', duration }, undefined)
  await applyTransition(open, cut, { type: 'wipe', duration: 0.6 }, undefined)
  const shown = () => history.getState().tracks[0]!.clips[1]!.transitionIn
  history.undo()
  expect(shown()).toMatchObject({ type: 'crossfade', duration: 0.6 })
  history.undo()
  expect(shown()).toBeUndefined()
})

test('of two kinds chosen at once the later one stays, with one sound', async () => {
  const { history, open } = openEditor(
    '/p',
    project([track('v1', [clip('a', 0, 2), clip('b', 2, 2)]), track('a1', [], { type: 'audio' })]),
  )
  const cut = { fromClipId: 'a', toClipId: 'b' }
  const [first, second] = SFX_LIBRARY.map(({ id }) => ({ type: 'wipe', duration: 0.4, sfx: { id } }))
  await Promise.all([
    applyTransition(open, cut, first!, undefined),
    applyTransition(open, cut, { ...second!, type: 'crossfade' }, undefined),
  ])
  const { tracks } = history.getState()
  expect(tracks[0]!.clips[1]!.transitionIn).toMatchObject({ type: 'crossfade' })
  expect(tracks.slice(1).flatMap(({ clips }) => clips)).toHaveLength(1)
})

test('sounds of transitions that were only tried stay neither in the pool nor on a track', async () => {
  const start = project([track('v1', [clip('a', 0, 2), clip('b', 2, 2)])])
  const { history, open } = openEditor('/p', start)
  const cut = { fromClipId: 'a', toClipId: 'b' }
  const tried = SFX_LIBRARY.slice(0, 3).map(({ id }) => ({ type: 'wipe', duration: 0.4, sfx: { id } }))
  let earlier: (typeof tried)[number]['sfx'] | undefined
  for (const transition of tried) {
    await applyTransition(open, cut, transition, earlier)
    earlier = transition.sfx
  }
  expect(history.getState().media.map(({ sfxId }) => sfxId)).toEqual([earlier!.id])
  expect(history.getState().tracks).toHaveLength(2)
  await applyTransition(open, cut, null, earlier)
  expect(history.getState().media).toEqual(start.media)
  expect(history.getState().tracks.map(({ id }) => id)).toEqual(['v1'])
})

test('a sound that arrives while another composition is looked at lies under its transition', async () => {
  const { history, open } = openEditor('/p', project([track('v1', [clip('a', 0, 2), clip('b', 2, 2)])]))
  history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'scene', name: 'Szene' } })
  const transition = { type: 'wipe', duration: 0.4, sfx: { id: SFX_LIBRARY[0]!.id } }
  const placing = applyTransition(open, { fromClipId: 'a', toClipId: 'b' }, transition, undefined)
  history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'scene' } })
  await placing
  const clipsNow = () => history.getState().tracks.flatMap(({ clips }) => clips)
  expect(clipsNow()).toEqual([])
  history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: MAIN_COMPOSITION_ID } })
  expect(clipsNow()).toMatchObject([{}, { transitionIn: { type: 'wipe' } }, { sfxForClipId: 'b' }])
})

import { expect, test } from 'vitest'
import type { OpenProject } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { type CutPoint, findCutPoints, MAIN_COMPOSITION_ID, type Transition } from '@/common/project'
import { removeTransitionActions, SFX_LIBRARY } from '@/common/sfx'
import { openEditor } from '@/making/world/projects/testing'
import { TRANSITION_CATALOGUE } from '@/ui/render/transitions'
import { applyTransition, cutShown, triedInstead } from './apply'

type Cut = Pick<CutPoint, 'fromClipId' | 'toClipId'>
type Sfx = Transition['sfx']

test.each(['a', 'b', 'c'])(
  'the cut that is being set stays the same one while somebody else cuts “%s”',
  (clipId) => {
    const clips = [clip('a', 0, 2), clip('b', 2, 2), clip('c', 4, 2)]
    const { history } = openEditor('/p', project([track('v1', clips)]))
    const cuts = () => findCutPoints(history.getState().tracks)
    const chosen = cuts()[1]!
    const splitTime = 2 * 'abc'.indexOf(clipId) + 1
    history.dispatch({ type: 'SPLIT_CLIP', payload: { clipId, splitTime } })
    expect(cutShown(cuts(), 'b', chosen)!.time).toBe(4)
  },
)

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

test.each([
  ['own ones stay', { duration: 0.8, sfx: { id: 'impact', gainDb: -12 } }, null],
  ['usual ones belong to their kind', {}, { duration: 0.7 }],
])('of length and sound, %s while other transitions are tried', (_, own, usual) => {
  const [leak, iris] = ['light-leak', 'iris'].map(
    (kind) => TRANSITION_CATALOGUE.find(({ id }) => id === kind)!,
  )
  const { duration, sfx } = triedInstead({ ...triedInstead(null, leak!), ...own }, iris!)
  expect({ duration, sfx }).toEqual(usual ?? own)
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
  history.undo()
  expect(history.historyStack.at(-1)!.actionLabel).toMatch(/^Transition/)
})

test('a locked sound of a transition stays the only one, whatever else is chosen', async () => {
  const { history, open } = openEditor('/p', project([track('v1', [clip('a', 0, 2), clip('b', 2, 2)])]))
  const cut = { fromClipId: 'a', toClipId: 'b' }
  const [first, second] = SFX_LIBRARY.map(({ id }) => ({ type: 'wipe', duration: 0.4, sfx: { id } }))
  await applyTransition(open, cut, first!, undefined)
  const trackId = history.getState().tracks[1]!.id
  history.dispatch({ type: 'UPDATE_TRACK', payload: { trackId, updates: { locked: true } } })
  const { tracks, media } = history.getState()
  await applyTransition(open, cut, { ...second!, type: 'crossfade' }, first!.sfx)
  expect(history.getState().tracks.slice(1)).toEqual(tracks.slice(1))
  expect(history.getState().media).toEqual(media)
  expect(history.getState().tracks[0]!.clips[1]!.transitionIn).toMatchObject({
    type: 'crossfade',
    sfx: first!.sfx,
  })
})

test.each([
  ['panel', (open: OpenProject, cut: Cut, earlier: Sfx) => applyTransition(open, cut, null, earlier)],
  ['timeline', (open: OpenProject, cut: Cut) => open.apply(removeTransitionActions(open.state(), cut))],
])(
  'a transition removed in the %s leaves no sound that was tried, in the pool or on a track',
  async (_, remove) => {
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
    await remove(open, cut, earlier)
    expect(history.getState().tracks[0]!.clips[1]!.transitionIn).toBeFalsy()
    expect(history.getState().media).toEqual(start.media)
    expect(history.getState().tracks.map(({ id }) => id)).toEqual(['v1'])
  },
)

test('the noise of a clip stays when a silent transition before it is removed in the timeline', () => {
  const [transitionOut, transitionIn] = [
    { type: 'wipe', duration: 0.4 },
    { type: 'wipe', duration: 0.4 },
  ]
  const noise = clip('boom', 1.8, 0.5, { type: 'audio', sfxId: 'impact', sfxForClipId: 'b' })
  const pictures = [clip('a', 0, 2, { transitionOut }), clip('b', 2, 2, { transitionIn })]
  const { history, open } = openEditor('/p', project([track('v1', pictures), track('audio_sfx', [noise])]))
  open.apply(removeTransitionActions(open.state(), { fromClipId: 'a', toClipId: 'b' }))
  const { tracks } = history.getState()
  expect(tracks[0]!.clips[1]!.transitionIn).toBeFalsy()
  expect(tracks[1]?.clips).toEqual([noise])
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

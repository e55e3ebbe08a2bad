import { expect, test } from 'vitest'
import { createEditorHistory } from '../history/history'
import type { EditorAction } from '../reducer/table'
import { clip, project, track } from '../testing'

const transition = { type: 'crossfade', duration: 1 }
const over = (clipAId: string, clipBId: string): EditorAction => ({
  type: 'ADD_TRANSITION',
  payload: { clipAId, clipBId, transition },
})
const moveToEnd: EditorAction = { type: 'MOVE_CLIP', payload: { clipId: 'B', trackId: 't1', newStart: 90 } }
const remove: EditorAction = { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B'], forceRipple: true } }

test.each<[string, EditorAction[], EditorAction, string[]]>([
  ['whose second clip is moved away goes', [over('A', 'B')], moveToEnd, []],
  ['whose second clip is removed goes', [over('A', 'B')], remove, []],
  [
    'on both sides of a removed clip becomes one',
    [over('A', 'B'), over('B', 'C')],
    remove,
    ['A out', 'C in'],
  ],
  ['elsewhere stays', [over('C', 'D')], remove, ['C out', 'D in']],
  [
    'stays with a clip that is cut',
    [over('A', 'B')],
    { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 6 } },
    ['A out', 'B_a in'],
  ],
  [
    'of an upper track goes when its first clip is trimmed away from the other',
    [over('A', 'B')],
    { type: 'TRIM_CLIP', payload: { clipId: 'A', newDuration: 3 } },
    [],
  ],
  [
    'that an older project keeps with the second clip goes with the first one',
    [{ type: 'ADD_TRANSITION_TO_CLIP', payload: { clipId: 'C', transition } }],
    remove,
    [],
  ],
  [
    'that an older project keeps with the second clip can be taken away',
    [{ type: 'ADD_TRANSITION_TO_CLIP', payload: { clipId: 'C', transition } }],
    { type: 'ADD_TRANSITION', payload: { clipAId: 'B', clipBId: 'C', transition: null } },
    [],
  ],
  [
    'out of the dark at the beginning stays',
    [{ type: 'ADD_TRANSITION', payload: { clipBId: 'A', transition } }],
    remove,
    ['A in'],
  ],
])('a transition %s', (name, transitions, edit, left) => {
  const clips = ['A', 'B', 'C', 'D'].map((id, i) => clip(id, i * 4, 4))
  const isUpper = name.includes('upper track')
  const history = createEditorHistory(project([track(isUpper ? 'v2' : 't1', clips)]))
  history.apply(transitions)
  history.apply([edit], { label: 'Schnitt' })
  const halves = history
    .getState()
    .tracks[0]!.clips.flatMap(({ id, transitionIn, transitionOut, transition: whole }) => [
      ...(transitionIn || whole ? [`${id} in`] : []),
      ...(transitionOut ? [`${id} out`] : []),
    ])
  expect(halves).toEqual(left)
})

test.each<[string, EditorAction, string[]]>([
  ['goes with it', remove, []],
  [
    'stays with a clip that is cut',
    { type: 'SPLIT_CLIP', payload: { clipId: 'C', splitTime: 10 } },
    ['whoosh'],
  ],
])('the sound of a transition %s', (_, edit, left) => {
  const noise = clip('whoosh', 7.8, 0.5, { type: 'audio', sfxId: 'whoosh', sfxForClipId: 'C' })
  const rows = [
    track(
      't1',
      ['A', 'B', 'C'].map((id, i) => clip(id, i * 4, 4)),
    ),
    track('sfx', [noise]),
  ]
  const history = createEditorHistory(project(rows))
  const payload = { clipAId: 'B', clipBId: 'C', transition: { ...transition, sfx: { id: 'whoosh' } } }
  history.apply([{ type: 'ADD_TRANSITION', payload }])
  history.apply([edit], { label: 'Schnitt' })
  expect(history.getState().tracks[1]!.clips.map(({ id }) => id)).toEqual(left)
})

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
    'out of the dark at the beginning stays',
    [{ type: 'ADD_TRANSITION', payload: { clipBId: 'A', transition } }],
    remove,
    ['A in'],
  ],
])('a transition %s', (_, transitions, edit, left) => {
  const clips = ['A', 'B', 'C', 'D'].map((id, i) => clip(id, i * 4, 4))
  const history = createEditorHistory(project([track('t1', clips)]))
  history.apply(transitions)
  history.apply([edit], { label: 'Schnitt' })
  const halves = history
    .getState()
    .tracks[0]!.clips.flatMap(({ id, transitionIn, transitionOut }) => [
      ...(transitionIn ? [`${id} in`] : []),
      ...(transitionOut ? [`${id} out`] : []),
    ])
  expect(halves).toEqual(left)
})

import { expect, test } from 'vitest'
import type { EditorState, TimelineClip } from '@/common/project'
import { propertyActions } from '../setProperty'
import { clip, clipOf, project, run, track } from '../testing'

const CORNER = { x: 70, y: 70, w: 25, h: 25 }
const small = { scale: 25, posX: 624, posY: 351, clipRect: CORNER }
const set =
  (values: Record<string, number>, time = 0) =>
  (state: EditorState) =>
    Object.entries(values).reduce(
      (next, [name, value]) => run(next, ...propertyActions(next, clipOf(next, 'c'), name, value, time)),
      state,
    )
const drag = (props: Record<string, number>) => (state: EditorState) =>
  run(state, { type: 'UPDATE_CLIP_PROPS_BATCH', payload: { clipId: 'c', props, currentTime: 1 } })
const paste = (state: EditorState) =>
  run(
    state,
    { type: 'SELECT_CLIP', payload: 'other' },
    { type: 'COPY_CLIPS' },
    { type: 'SELECT_CLIP', payload: 'c' },
    { type: 'PASTE_ATTRIBUTES', payload: { attributes: { transform: true } } },
  )
const keyed = { keyframes: { posX: [{ time: 0, value: 624 }] } }
const HALF = { x: 50, y: 0, w: 50, h: 100 }
const UPPER_LEFT = { x: 5, y: 5, w: 25, h: 25 }

test.each<[string, (state: EditorState) => EditorState, Partial<TimelineClip>, unknown]>([
  ['goes to a place that is typed', set({ posX: -624, posY: -351 }), {}, UPPER_LEFT],
  ['grows around its own middle', set({ scale: 50 }), {}, { x: 57.5, y: 57.5, w: 50, h: 50 }],
  ['is back after it had been nothing', set({ scale: 0, posX: 624 }), {}, undefined],
  ['goes where it is dragged', drag({ posX: -624, posY: -351 }), {}, UPPER_LEFT],
  ['lies where another one does', paste, {}, UPPER_LEFT],
  ['is whole on its way', set({ posX: 0 }, 2), keyed, undefined],
  ['is whole when it is dragged on its way', drag({ posX: 0 }), keyed, undefined],
  ['moves under its half', set({ posX: 0 }), { props: { ...small, clipRect: HALF } }, HALF],
  ['stays when only its look changes', drag({ opacity: 50 }), {}, CORNER],
])('a small picture in a box of the frame %s', (_, edit, more, clipRect) => {
  const other = clip('other', 0, 4, { props: { scale: 25, posX: -624, posY: -351 } })
  const state = project([track('v1', [other]), track('v2', [clip('c', 0, 4, { props: small, ...more })])])
  expect(clipOf(edit(state), 'c').props?.clipRect).toEqual(clipRect)
})

test('what a run moves within a box leaves that where it is', () => {
  const state = project([track('v', [clip('c', 0, 4, { props: small })])])
  const moved = run(state, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'c', props: { posX: 600 } } })
  expect(clipOf(moved, 'c').props?.clipRect).toBe(CORNER)
})

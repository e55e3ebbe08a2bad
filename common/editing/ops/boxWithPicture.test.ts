import { expect, test } from 'vitest'
import { savedPictureAt } from '@/common/layout'
import { intoBox } from '@/common/plan/box'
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

const portrait = { id: 'm', name: 'Ada', type: 'image' as const, width: 800, height: 1000 }
const BOX = { x: 55, y: 60, w: 40, h: 35 }
const slowZoom = { scale: [100, 130].map((value, time) => ({ time, value })) }

test.each<[string, (state: EditorState) => EditorState, TimelineClip['keyframes'], unknown]>([
  [
    'moves with its part when it gets a way',
    drag({ posX: 100 }),
    { posX: [{ time: 0, value: 0 }] },
    undefined,
  ],
  [
    'moves with its part when it was told to grow before',
    (state) => drag({ posX: 100 })({ ...set({ scale: 150 }, 1)(state), autoKeyframe: true }),
    slowZoom,
    undefined,
  ],
  ['zooms within its box', set({ scale: 150 }, 1), slowZoom, BOX],
  ['zooms within its box when it is scaled by hand', drag({ scale: 150 }), slowZoom, BOX],
  ['keeps that while it zooms and is moved', drag({ posY: 216 }), slowZoom, { ...BOX, y: 52.5 }],
])('a portrait that a plan has laid over a box %s', (_, edit, keyframes, clipRect) => {
  const medium = { mediaId: 'm', type: 'image' as const }
  const bare = project([track('v', [clip('c', 0, 4, medium)])], { media: [portrait] })
  const laid = run(bare, ...intoBox(bare, clipOf(bare, 'c'), BOX))
  const state = run(laid, { type: 'UPDATE_CLIP_KEYFRAMES', payload: { clipId: 'c', keyframes: keyframes! } })
  const after = clipOf(edit(state), 'c')
  expect(after.props?.clipRect).toEqual(clipRect)
  if (clipRect) return
  const { seen, matrix } = savedPictureAt(after, portrait, { width: 1920, height: 1080 })!
  const height = (seen.y1 - seen.y0) * matrix[5]!
  expect(height).toBeCloseTo(0.35 * 1080, 0)
})

test('what a run moves within a box leaves that where it is', () => {
  const state = project([track('v', [clip('c', 0, 4, { props: small })])])
  const moved = run(state, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'c', props: { posX: 600 } } })
  expect(clipOf(moved, 'c').props?.clipRect).toBe(CORNER)
})

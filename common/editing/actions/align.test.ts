/*
 * Puts a few clips on tracks of their own, runs one ALIGN_CLIPS on them and reads the places that
 * it leaves. Places are offsets from the middle of the frame, while the boxes in `drawn` count
 * from its top left corner, so the expected numbers convert between the two on a canvas 1920 wide.
 * A clip with a drawn box is aligned by that, another by the edge that follows from its props.
 */
import { expect, test } from 'vitest'
import { applyGraphicCommand, buildGraphicClip } from '@/common/graphics'
import { COMP } from '@/common/graphics/testing'
import type { ClipProps, TimelineClip } from '@/common/project'
import { clip, clipOf, project, run, track } from '../testing'

const picture = (id: string, posX: number) => clip(id, 0, 4, { mediaId: 'm', props: { posX, scale: 10 } })

test('pictures line up by their edges, titles as they are drawn, and sounds count for nothing', () => {
  const title = clip('title', 0, 4, { type: 'text', mediaId: null, props: { posX: 40 } })
  const state = project([
    track('t', [title]),
    track('v2', [picture('a', -300)]),
    track('v3', [{ ...picture('b', 100), keyframes: { posX: [{ time: 1, value: 100 }] } }]),
    track('a1', [clip('sound', 0, 4, { type: 'audio' })]),
  ])
  // The edge of a is 564 from the left of the frame (960 − 300 − 96) and the title is drawn at
  // 900, so it goes 336 to the left.
  const left = run(state, {
    type: 'ALIGN_CLIPS',
    payload: {
      clipIds: ['a', 'b', 'title', 'sound'],
      alignType: 'left',
      drawn: { title: { x: 900, y: 500, width: 200, height: 80 } },
    },
  })
  // A tenth of the canvas wide, its left edge at −300 − 96.
  expect(['a', 'b', 'title'].map((id) => clipOf(left, id).props?.posX)).toEqual([-300, -300, 40 - 336])
  // A keyframe would override the new place in the props, so it has to move as well.
  expect(clipOf(left, 'b').keyframes?.posX?.[0]?.value).toBe(-300)
  expect(clipOf(left, 'sound')).toBe(clipOf(state, 'sound'))
})

test('a wide title has as much room to its left as to its right', () => {
  const state = project(['a', 'wide', 'b'].map((id) => track(id, [clip(id, 0, 4, { type: 'text' })])))
  const place = (x: number, width: number) => ({ x, y: 0, width, height: 80 })
  const drawn = { a: place(0, 100), wide: place(150, 800), b: place(1200, 300) }
  // The span of 1500 holds 1200 of titles and so two gaps of 150, which puts the wide one at 250
  // instead of 150. The order of the ids doesn't count.
  const after = run(state, {
    type: 'ALIGN_CLIPS',
    payload: { clipIds: ['b', 'wide', 'a'], alignType: 'distributeH', drawn },
  })
  expect(['a', 'wide', 'b'].map((id) => clipOf(after, id).props?.posX ?? 0)).toEqual([0, 100, 0])
})

const BANNER = applyGraphicCommand(null, { id: 'comp.new', params: { ...COMP, width: 400, height: 100 } })
const animation = { in: { presetId: 'slide-in-left', durationMs: 2000 } }

// Each is 200 wide, the graphic as half of 400, so its left edge lies at 560 (960 − 300 − 100).
test.each<[string, Partial<TimelineClip>]>([
  ['a title', { type: 'text', props: { posX: -300, textWidth: 200, wrapToWidth: true, text: 'Tor!' } }],
  ['a scoreboard', { type: 'shape', props: { posX: -300, shape: { shapeType: 'rectangle', width: 200 } } }],
  ['a sticker that flies in', { type: 'sticker', props: { posX: -300, fontSize: 200 }, animation }],
  [
    'a small graphic',
    { ...buildGraphicClip({ doc: BANNER, start: 10, props: { posX: -300, scale: 50 } })!, id: 'b' },
  ],
])('%s that comes later in the film is aligned by its own edge', (_, later) => {
  const state = project([track('v1', [picture('a', 0)]), track('v2', [clip('b', 10, 4, later)])])
  // There is no box for b, which isn't on screen at second 1; a goes from 760 to 560.
  const drawn = { a: { x: 760, y: 500, width: 400, height: 80 } }
  const after = run(state, {
    type: 'ALIGN_CLIPS',
    payload: { clipIds: ['a', 'b'], alignType: 'left', drawn, time: 1 },
  })
  expect(['a', 'b'].map((id) => clipOf(after, id).props?.posX)).toEqual([-200, -300])
})

test.each([
  ['takes its own box of the frame along', { x: 40, y: 45, w: 20, h: 20 }, 30],
  ['moves in its half of the frame', { x: 40, y: 0, w: 20, h: 100 }, 40],
])('a small picture that is aligned %s', (_, clipRect, x) => {
  const boxed = { ...picture('a', 0), props: { posX: 0, scale: 10, clipRect } }
  const state = project([track('v1', [boxed]), track('v2', [picture('b', -192)])])
  // The picture goes 192 to the left, a tenth of the frame, which takes a box of its own from 40
  // to 30 percent.
  const after = run(state, { type: 'ALIGN_CLIPS', payload: { clipIds: ['a', 'b'], alignType: 'left' } })
  expect(clipOf(after, 'a').props).toMatchObject({ posX: -192, clipRect: { ...clipRect, x } })
})

/** The left half of the frame. */
const SURFACE = { cornerPinTLX: 0, cornerPinTLY: 0, cornerPinTRX: 50, cornerPinTRY: 0 }
const PINNED = { ...SURFACE, cornerPinBRX: 50, cornerPinBRY: 100, cornerPinBLX: 0, cornerPinBLY: 100 }

// On screen the clip has 100 to go to the left, but its place is told in the space that it lies
// in: 200 under a leader at half size or on a surface half as wide, and 100 downwards under one
// turned by 90 degrees.
test.each<[string, ClipProps, ClipProps, number[]]>([
  ['led by a smaller clip', { scale: 50 }, {}, [-200, 0]],
  ['led by a turned clip', { rotation: 90 }, {}, [0, 100]],
  ['pinned to a surface', {}, PINNED, [-200, 0]],
  ['farther away', {}, { enable3D: true, translateZ: -800 }, [-130, 0]],
])('a clip that is %s is aligned where it is seen', (_, props, own, place) => {
  const led = { ...picture('led', 0), parentClipId: 'leader' }
  Object.assign(led.props!, own)
  const state = project([
    track('v1', [clip('leader', 0, 4, { mediaId: 'm', props })]),
    track('v2', [led]),
    track('v3', [picture('other', 0)]),
  ])
  const drawn = (x: number) => ({ x, y: 400, width: 100, height: 100 })
  const after = run(state, {
    type: 'ALIGN_CLIPS',
    payload: {
      clipIds: ['led', 'other'],
      alignType: 'left',
      drawn: { led: drawn(500), other: drawn(400) },
      time: 1,
    },
  })
  const { posX, posY = 0 } = clipOf(after, 'led').props!
  expect([Math.round(posX!), Math.round(posY)]).toEqual(place)
})

test('a clip that is aligned together with the one that it follows goes as far as that, not twice', () => {
  const state = project([
    track('v1', [picture('leader', 300)]),
    track('v2', [{ ...picture('led', 0), parentClipId: 'leader' }]),
    track('v3', [picture('other', 0)]),
  ])
  const drawn = (x: number) => ({ x, y: 400, width: 100, height: 100 })
  const after = run(state, {
    type: 'ALIGN_CLIPS',
    payload: {
      clipIds: ['leader', 'led', 'other'],
      alignType: 'left',
      drawn: { leader: drawn(600), led: drawn(500), other: drawn(400) },
    },
  })
  expect(clipOf(after, 'leader').props?.posX).toBe(100)
  // The leader takes it along from 500 to 300, so it has 100 to go back to the right, which is
  // 1000 at the leader's scale of 10.
  expect(Math.round(clipOf(after, 'led').props!.posX!)).toBe(1000)
})

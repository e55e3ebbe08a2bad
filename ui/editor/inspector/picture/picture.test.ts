import { expect, test, vi } from 'vitest'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import { ASPECT_RATIOS } from '@/common/geometry'
import {
  drawnPicture,
  frameAspectOf,
  frameAspectProps,
  SPLIT_LAYOUTS,
  savedPictureAt,
  splitLayoutProps,
  throughMatrix,
} from '@/common/layout'
import type { ClipProps, MediaItem, TimelineClip } from '@/common/project'
import { placesInFormat, planPin, RESPONSIVE_PINS } from '@/ui/editor/kit'
import { planPins } from '@/ui/editor/preview'
import { layoutProps, standingActions } from './frameRules'
import { useSourceSize } from './useSourceSize'

const open = vi.hoisted(() => ({ state: null as unknown }))
vi.mock('@/ui/editor/state', async (original) => ({
  ...(await original<typeof import('@/ui/editor/state')>()),
  useEditorSelector: (choose: (state: unknown) => unknown) => choose(open.state),
}))

const ratio = (id: string) => ASPECT_RATIOS.find((entry) => entry.id === id)!
const wide = { width: 1920, height: 1080 }

test.each([
  ['9:16', wide, 0, 34.18, 0],
  ['16:9', { width: 1080, height: 1920 }, 0, 0, 34.18],
  ['16:9', wide, 0, 0, 0],
  // A print that was scanned on its side.
  ['3:4', { width: 1600, height: 1200 }, -90, 0, 0],
  ['16:9', { width: 1600, height: 1200 }, 90, 28.91, 0],
])('the format %s of %j, turned by %i°, cuts evenly on both sides', (id, source, rotation, across, down) => {
  const props = { ...frameAspectProps(ratio(id), source, rotation), rotation }
  expect(props).toEqual({
    rotation,
    frameAspect: id,
    cropLeft: across,
    cropRight: across,
    cropTop: down,
    cropBottom: down,
  })
  expect(frameAspectOf(props, source)).toBe(ratio(id))
  expect(frameAspectOf({ ...props, cropTop: 50 }, source)).toBeUndefined()
  // The whole picture has come back by hand.
  expect(frameAspectOf({ frameAspect: '1:1', rotation }, source)).toBeUndefined()
})

test.each([
  ['shown whole', {}, 2],
  ['that fills the frame', { fitMode: 'cover' }, 16 / 9],
  [
    'that another format is cut out of',
    { quality: { autoReframe: { enabled: true, targetAspect: '9:16' } } },
    9 / 16,
  ],
])('a crop counts on what is seen of a picture %s', (_, props, shape) => {
  const cropped = clip('c', 0, 4, { type: 'video', mediaId: 'm', props })
  const media = [{ id: 'm', name: 'm', type: 'video', width: 2000, height: 1000 }] as const
  open.state = project([track('t', [cropped])], { media: [...media] })
  const { width, height } = useSourceSize(cropped)
  expect(width / height).toBeCloseTo(shape)
})

test('a quarter of the frame holds the whole clip, whatever the size of the canvas', () => {
  const quarter = SPLIT_LAYOUTS.find(({ id }) => id === 'quad-tr')!
  expect(splitLayoutProps(quarter, { width: 1000, height: 400 })).toMatchObject({
    scale: 50,
    posX: 250,
    posY: -100,
    cropW: 100,
  })
})

test.each([
  ['before', { flipH: true }, {}],
  ['after', {}, { flipH: true }],
  ['there and back', { flipH: true }, { flipH: false }],
])('a clip in the left half of the frame is seen there when it is mirrored %s', (_, props, later) => {
  const half = SPLIT_LAYOUTS.find(({ id }) => id === 'split-left')!
  const set = (props: ClipProps) => ({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'c', props } }) as const
  const film = project([track('t', [clip('c', 0, 4, { type: 'video', props })])])
  const after = run(film, set(splitLayoutProps(half, wide)), set(later))
  const { matrix, seen } = savedPictureAt(clipOf(after, 'c'), null, wide)!
  const sides = [seen.x0, seen.x1].map((x) => Math.round(throughMatrix(matrix, { x, y: 0.5 }).x))
  expect(sides.toSorted((a, b) => a - b)).toEqual([-960, 0])
})

const upright = { width: 1080, height: 1920 }

test.each([
  ['an upright clip', 'split-right', upright, wide, {}],
  ['a wide one in an upright film', 'split-top', wide, upright, {}],
  ['one in a box elsewhere', 'split-right', upright, wide, { clipRect: { x: 0, y: 0, w: 50, h: 100 } }],
  ['one that was held at a side', 'split-left', upright, wide, { responsive: { anchorX: 'right' as const } }],
  ['an upright clip of a film that was wide before', 'split-right', upright, upright, {}, wide],
  ['a wide clip of a film that was upright before', 'split-bottom', wide, wide, {}, upright],
  ['a print that lies on its side', 'split-left', { width: 1600, height: 1200 }, wide, { rotation: 90 }],
  ['a wide one that was turned', 'split-top', wide, upright, { rotation: -90 }],
])('%s fills its half of the frame with its middle', (_, id, size, frame, own: ClipProps, before = frame) => {
  const layout = SPLIT_LAYOUTS.find((one) => one.id === id)!
  const medium: MediaItem = { id: 'm', name: 'm', type: 'video', ...size }
  // As presets and runs let photos grow.
  const keyframes = {
    scale: [100, 140].map((value, i) => ({ time: 4 * i, value, easing: 'linear' as const })),
  }
  const whole = clip('c', 0, 4, { type: 'video', mediaId: 'm', props: own, keyframes })
  const props = layoutProps(layout, before, drawnPicture(whole, size, before), own.rotation)
  const laid = run(
    project([track('t', [whole])], { media: [medium] }),
    { type: 'SET_CANVAS_SETTINGS', payload: before },
    ...standingActions(whole, props),
  )
  const film = run(laid, { type: 'SET_CANVAS_SETTINGS', payload: frame }, ...placesInFormat(laid, frame))
  expect(clipOf(film, 'c').props?.clipRect).toBeUndefined()
  const place = savedPictureAt(clipOf(film, 'c'), medium, frame)!
  const { x0, x1, y0, y1 } = place.seen
  expect([x0 + x1, y0 + y1].map((sum) => sum.toFixed(4))).toEqual(['1.0000', '1.0000'])
  const [one, other] = [
    throughMatrix(place.matrix, { x: x0, y: y0 }),
    throughMatrix(place.matrix, { x: x1, y: y1 }),
  ]
  const [x, y, width, height] = layout.area
  const percents = [
    50 + (100 * Math.min(one.x, other.x)) / frame.width,
    50 + (100 * Math.min(one.y, other.y)) / frame.height,
    (100 * Math.abs(other.x - one.x)) / frame.width,
    (100 * Math.abs(other.y - one.y)) / frame.height,
  ]
  expect(percents.map((percent) => Math.round(percent) + 0)).toEqual([x, y, width, height])
})

test.each([0, 90, 180])(
  'a print out of a page that is turned by %s degrees is held where it is seen',
  (rotation) => {
    const props = { scale: 40, cropRight: 50, cropBottom: 50, rotation }
    const page = clip('c', 0, 4, { type: 'image', props })
    const medium: MediaItem = { id: 'm', name: 'Seite', type: 'image', width: 1600, height: 900 }
    const drawn = rotation === 90 ? { width: 216, height: 384 } : { width: 384, height: 216 }
    for (const pin of RESPONSIVE_PINS.filter(
      ({ anchorX, anchorY }) => anchorX !== 'center' && anchorY !== 'center',
    )) {
      const state = run(project([track('v', [page])]), ...planPin(page, pin, drawn, wide, 1, medium))
      const { seen, matrix } = savedPictureAt(clipOf(state, 'c'), medium, wide)!
      const middle = throughMatrix(matrix, { x: (seen.x0 + seen.x1) / 2, y: (seen.y0 + seen.y1) / 2 })
      const free = [960 - Math.abs(middle.x) - drawn.width / 2, 540 - Math.abs(middle.y) - drawn.height / 2]
      // Five percent of the frame, as margins are rounded.
      expect(Math.abs(free[0]! - 96)).toBeLessThan(11)
      expect(Math.abs(free[1]! - 54)).toBeLessThan(7)
    }
  },
)

test('a shape that is held at a corner while another one is in the picture is seen whole', () => {
  const shape = clip('c', 9, 4, { type: 'shape', props: { shape: { width: 400, height: 200 } } })
  const pin = RESPONSIVE_PINS.find((entry) => entry.pin === 'bottomRight')!
  const held = clipOf(run(project([track('v', [shape])]), ...planPin(shape, pin, null, wide, 1)), 'c')
  expect(held.props?.responsive).toMatchObject({ marginX: 15, marginY: 14 })
})

test('a point over the picture holds all logos that are chosen, and no locked one', () => {
  const logos = ['a', 'b', 'c', 'd'].map((id) => clip(id, 0, 4, { type: 'image', locked: id === 'c' }))
  const film = project(
    logos.map((logo) => track(`v${logo.id}`, [logo])),
    { selectedClipId: 'a', selectedClipIds: ['a', 'b', 'c'] },
  )
  const held = run(film, ...planPins(film, logos[0]!, RESPONSIVE_PINS[0]!, 1))
  expect(logos.filter(({ id }) => clipOf(held, id).props?.responsive).map(({ id }) => id)).toEqual(['a', 'b'])
})

test.each([
  [
    'a small picture with a place of its own',
    { scale: 25, posX: 600, posY: 340, clipRect: { x: 68, y: 68, w: 26, h: 26 } },
    { x: [1334, 1814], y: [751, 1021] },
  ],
  ['a picture that fills the frame', {}, { x: [0, 1920], y: [0, 1080] }],
  [
    'a picture that filled it when it was held before',
    { scale: 25, responsive: { marginX: 50, marginY: 50, isFitted: true } },
    { x: [1334, 1814], y: [751, 1021] },
  ],
  [
    'a picture that has come in from the side',
    { scale: 25, posX: 0 },
    { x: [1334, 1814], y: [751, 1021] },
    { posX: [-1500, 200].map((value, time) => ({ time, value })) },
  ],
])(
  'held at a corner, %s is seen whole',
  (_, props: TimelineClip['props'], { x, y }, keyframes: TimelineClip['keyframes'] = {}) => {
    const clip = { id: 'c', type: 'image', start: 0, duration: 5, props, keyframes } as TimelineClip
    const pin = RESPONSIVE_PINS.find((entry) => entry.pin === 'bottomRight')!
    const size = (props?.scale ?? 100) / 100
    const drawn = { width: wide.width * size, height: wide.height * size }
    const state = project([track('v', [clip])])
    const heldAs = (seen: typeof drawn | null) =>
      clipOf(run(state, ...planPin(clip, pin, seen, wide, 2)), 'c')
    const held = heldAs(drawn)
    // The playhead may stand elsewhere.
    expect(heldAs(null).props).toEqual(held.props)
    expect(held.props?.clipRect).toBeUndefined()
    const { seen, matrix } = savedPictureAt(held, { id: 'm', name: 'Bild', type: 'image', ...wide }, wide, 2)!
    const [from, to] = [
      throughMatrix(matrix, { x: seen.x0, y: seen.y0 }),
      throughMatrix(matrix, { x: seen.x1, y: seen.y1 }),
    ]
    expect([from.x, to.x].map((at) => Math.round(at + 960))).toEqual(x)
    expect([from.y, to.y].map((at) => Math.round(at + 540))).toEqual(y)
  },
)

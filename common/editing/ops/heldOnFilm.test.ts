import { expect, test } from 'vitest'
import { backThroughMatrix, middleAt, pictureAt, throughMatrix } from '@/common/layout'
import { PIN_CORNERS } from '@/common/motion'
import type { ClipProps, EditorState, Keyframe, KeyframeMap, TimelineClip } from '@/common/project'
import { visibleClipsAt } from '@/common/timeline'
import { heldOnFilm } from './heldOnFilm'

const SURFACE = [30, 30, 45, 32, 44, 60, 31, 58]
const key = (value: number, time = 0): Keyframe => ({ id: `tk-${time}-x`, time, value, easing: 'linear' })
const pins: KeyframeMap = Object.fromEntries(
  SURFACE.map((value, i) => [
    PIN_CORNERS[i >> 1]! + 'XY'[i % 2],
    [key(value), key(value + (i % 2 ? 0 : 20), 4)],
  ]),
)
const way: KeyframeMap = { posX: [key(-300), key(200, 4)], posY: [key(-100)] }

const wide = { canvasWidth: 1920, canvasHeight: 1080 }
const tall = { canvasWidth: 1080, canvasHeight: 1920 }
const fine = { canvasWidth: 3840, canvasHeight: 2160 }

function state(size: typeof wide, film: ClipProps, above: TimelineClip): EditorState {
  const base = { id: 'film', type: 'video', mediaId: 'm', start: 0, duration: 5 }
  return {
    ...size,
    fps: 30,
    media: [
      { id: 'm', width: 1920, height: 1080 },
      { id: 'sign', width: 1000, height: 1000 },
    ],
    tracks: [
      { id: 'a', type: 'video', clips: [above] },
      { id: 'b', type: 'video', clips: [{ ...base, props: film }] },
    ],
    compositions: [],
    activeCompositionId: 'main',
  } as unknown as EditorState
}

/** Where corners and middle of the clip above lie in the film's picture, in shares of that. */
function placesOnFilm({ tracks, media, canvasWidth: width, canvasHeight: height }: EditorState) {
  const mediaById = new Map(media.map((item) => [item.id, item]))
  return [0.5, 2, 3.5].map((time) => {
    const clips = visibleClipsAt({ tracks, mediaById, compositions: [], trackControls: {} } as never, time)
    const scene = { width, height, time, fps: 30, clips, tracks }
    const [above, film] = clips as [(typeof clips)[0], (typeof clips)[0]]
    const back = backThroughMatrix(pictureAt(film, scene)!.matrix)!
    const own = pictureAt(above, scene)!.matrix
    const corners = above.keyframes?.posX
      ? [middleAt(above, scene)]
      : [0, 1].flatMap((x) => [0, 1].map((y) => throughMatrix(own, { x, y })))
    return corners.map(back)
  })
}

const near = (places: ReturnType<typeof placesOnFilm>) =>
  places.map((list) => list.map(({ x, y }) => ({ x: expect.closeTo(x, 2), y: expect.closeTo(y, 2) })))

const pinned = {
  id: 'sign',
  type: 'image',
  mediaId: 'sign',
  start: 0,
  duration: 5,
  keyframes: pins,
  props: { cornerPinSize: { width: 1080, height: 1080 } },
} as unknown as TimelineClip
const led = { ...pinned, keyframes: way, props: { scale: 30 } } as TimelineClip

const reframe = {
  autoReframe: {
    enabled: true,
    targetAspect: '9:16',
    safeZone: 100,
    focusPoint: 'face',
    focusPath: [
      { time: 0, x: 30, y: 50 },
      { time: 2, x: 60, y: 50 },
      { time: 5, x: 40, y: 50 },
    ],
  },
}

const filled = { fitMode: 'cover' }

test.each<[string, typeof wide, ClipProps, typeof wide, ClipProps]>([
  ['upright', wide, {}, tall, {}],
  ['in 4K', wide, {}, fine, {}],
  ['upright and filled', wide, {}, tall, { ...filled, fitX: 20 }],
  ['upright and turned', wide, { rotation: 20, posX: 100 }, tall, { rotation: 20, posX: 56 }],
  ['upright, where a face is followed', wide, {}, tall, { quality: reframe }],
  ['another part of it', tall, { ...filled, scale: 120 }, tall, { ...filled, scale: 120, fitX: 0 }],
])('what lies on a film stays there: %s', (_, size, props, newSize, newProps) => {
  for (const above of [pinned, led]) {
    const before = state(size, props, above)
    const after = heldOnFilm(before, state(newSize, newProps, above))
    expect(placesOnFilm(after)).toEqual(near(placesOnFilm(before)))
    const back = heldOnFilm(after, { ...after, ...size, tracks: [after.tracks[0]!, before.tracks[1]!] })
    expect(placesOnFilm(back)).toEqual(near(placesOnFilm(before)))
  }
})

test('a picture that hides something hides it in a filled film, too; what is moved by hand is left alone', () => {
  const scaleOf = ({ tracks }: EditorState) => tracks[0]!.clips[0]!.props!.scale
  const placeOf = ({ tracks }: EditorState) => tracks[0]!.clips[0]!.keyframes!.posX!.map(({ value }) => value)
  const before = state(wide, {}, led)
  // The film is 3413 pixels wide, the square picture as large as before.
  expect(scaleOf(heldOnFilm(before, state(tall, { fitMode: 'cover' }, led)))).toBeCloseTo((30 * 1920) / 1080)
  const moved = state(wide, { posX: 300 }, led)
  expect(heldOnFilm(before, moved)).toBe(moved)
  const sharper = state(wide, { ...filled, scale: 50 }, led)
  sharper.tracks[1]!.clips[0]!.mediaId = 'enlarged part'
  expect(placeOf(heldOnFilm(before, sharper))).toEqual(placeOf(before))
})

test('what lies on a shaky film stays there when that is steadied', () => {
  const corrections = Array.from({ length: 150 }, (_, frame) => ({
    time: frame / 30,
    translateX: 40 * Math.sin(frame / 9),
    translateY: 20 * Math.cos(frame / 7),
    rotation: Math.sin(frame / 8),
    scaleX: 1,
    scaleY: 1,
  }))
  const stabilization = { status: 'applied', width: 1920, height: 1080, corrections, cropRect: null }
  for (const above of [pinned, led]) {
    const [before, steadied] = [state(wide, {}, above), state(wide, {}, above)]
    Object.assign(steadied.tracks[1]!.clips[0]!, { stabilization })
    expect(placesOnFilm(heldOnFilm(before, steadied))).toEqual(near(placesOnFilm(before)))
  }
})

test.each([
  ['is pinned', pinned],
  ['is led', led],
])('a composition that %s onto a film is held on that, not on its own pictures', (_, { keyframes }) => {
  const scene = { ...pinned, type: 'precomp', compositionId: 'c', keyframes: {} } as TimelineClip
  const clips = [{ id: 'inner', type: 'video', mediaId: 'm', start: 0, duration: 5 }]
  const compositions = [{ id: 'c', tracks: [{ id: 'i', type: 'video', clips }] }]
  const film = (above: TimelineClip) =>
    ({ ...state(wide, {}, above), compositions }) as unknown as EditorState
  const after = film({ ...scene, keyframes })
  expect(heldOnFilm(film(scene), after).tracks).toBe(after.tracks)
})

test('a title that follows something stays with it when the picture between them is pinned elsewhere', () => {
  const before = state(wide, {}, led)
  const sign = { ...before.tracks[1]!.clips[0]!, keyframes: pins, props: { rotation: 0 } }
  const after = { ...before, tracks: before.tracks.with(1, { ...before.tracks[1]!, clips: [sign] }) }
  expect(heldOnFilm(before, after).tracks).toBe(after.tracks)
})

test.each([{ blendMode: 'screen' }, { props: { opacity: 20 } }])(
  'a name that follows somebody stays with them when the grain over the film, as %j, is laid anew',
  (look) => {
    const film = state(wide, {}, led)
    const grain = { ...film.tracks[1]!.clips[0]!, id: 'grain', ...look }
    const under = (clip: TimelineClip) => ({
      ...film,
      tracks: film.tracks.toSpliced(1, 0, { ...film.tracks[1]!, id: 'g', clips: [clip] }),
    })
    const laid = { ...grain, props: { ...grain.props, fitMode: 'cover', rotation: 90 } }
    const [name] = heldOnFilm(under(grain), under(laid)).tracks[0]!.clips
    expect(name!.keyframes).toEqual(way)
  },
)

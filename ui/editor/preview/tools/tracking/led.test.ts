/*
 * Checks that clips and surfaces led by a tracked place land where that place is seen, and that
 * the right film is chosen under a click. Small made-up tracks replace a real search: they move by
 * half a percent per picture at 10 pictures a second, so each expected position can be worked out
 * by hand. Plans are applied to clips and then measured through the layout functions, so that
 * keyframes are judged by where the picture ends up, not by their raw values.
 */
import { expect, test, vi } from 'vitest'
import { project, run, track } from '@/common/editing/testing'
import { clipAtTime, middleAt, pictureAt, throughMatrix } from '@/common/layout'
import type { PlaneTrack, PointTrack } from '@/common/motion'
import type { ClipProps, KeyframeMap, TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { globalToast } from '@/ui/shell/toast'
import type { Scene } from '../../layers/scene'
import { fullSizeOf } from '../handwork/fullSize'
import { pinPlan } from '../plane/pinPlan'
import { afterSearch, distanceFrom, followPlan } from './followPlan'
import { sourceAt, toldNoFilm } from './source'
import { pictureSpace } from './sourcePlace'

const canvas = { width: 1920, height: 1080 }
const clip = (extra: Partial<ActiveClip> = {}) =>
  ({
    id: 'film',
    type: 'video',
    start: 0,
    duration: 4,
    trackGauge: 100,
    mediaItem: { ...canvas, fps: 10 },
    ...extra,
  }) as ActiveClip
/**
 * The scene's `clips` are already set to the moment asked for, while those in `tracks` keep their
 * keyframes.
 */
const sceneWith =
  (...clips: ActiveClip[]) =>
  (time: number) =>
    ({
      ...canvas,
      time,
      fps: 10,
      clips: clips.map((one) => clipAtTime(one, time)),
      tracks: [{ id: 't', name: 't', type: 'video', clips }],
    }) as unknown as Scene

const film = clip()
/**
 * Linear growth is halfway at 2 s, where the scale is 150.
 */
const grows = [
  { time: 0, value: 100 },
  { time: 4, value: 200 },
]
const LEADERS: [string, Partial<TimelineClip>][] = [
  ['nobody', {}],
  ['a smaller clip', { props: { scale: 50, posX: 100 } }],
  ['a turned clip', { props: { rotation: 90 } }],
  ['a clip that grows', { keyframes: { scale: grows } }],
]

const steps = Array.from({ length: 40 }, (_, i) => i / 2)
/**
 * Places are percentages of the picture. Picture 20, seen at 2 s, has x = 50 + 10 = 60.
 */
const point = { fps: 10, start: 0, places: steps.map((x) => ({ x: 50 + x, y: 50 })) } as PointTrack
const corners = (x: number) => [
  { x, y: 20 },
  { x: x + 40, y: 20 },
  { x: x + 40, y: 60 },
  { x, y: 60 },
]
/**
 * At 2 s the square has moved from 20 to 30, so it spans 30 to 70 % across and 20 to 60 % down.
 */
const plane = { fps: 10, start: 0, places: steps.map((x) => ({ corners: corners(20 + x) })) } as PlaneTrack

test.each(LEADERS)(
  'a clip that %s leads goes with a place of the film, and lies on a surface',
  (_, leads) => {
    const leader = clip({ id: 'leader', ...leads })
    const target = clip({
      id: 'title',
      type: 'image',
      parentClipId: 'leader',
      props: { scale: 20, posX: 10 },
    })
    const sceneAt = sceneWith(film, leader, target)
    const plan = { target, take: [film], sceneAt, fps: 10 }

    // With no tracks there are no pieces to look up, so `distanceFrom` falls back to the props of
    // the clips passed in.
    const distance = distanceFrom(point, { ...plan, source: film, time: 0, tracks: [] })
    const following = { ...target, keyframes: followPlan({ ...plan, track: point, distance }) }
    const placeAt = (time: number) => middleAt(clipAtTime(following, time), sceneAt(time))
    // Twenty pictures of half a percent make 10 % of 1920, which is 192. The leader's scale, turn
    // or growth must not change that, as the place belongs to the film.
    expect(placeAt(2).x - placeAt(0).x).toBeCloseTo(192, 0)
    expect(placeAt(2).y - placeAt(0).y).toBeCloseTo(0, 0)

    const looks: ClipProps[] = [
      {},
      { cropLeft: 20, cropTop: 10, clipRect: { x: 0, y: 0, w: 9, h: 9 } },
      { enable3D: true, rotationY: 30, translateZ: 200 },
    ]
    // What is left of a cropped picture covers the surface, and one that was tilted lies flat on it.
    for (const look of looks) {
      const own = { ...target, props: { ...target.props, ...look } }
      const keyframes: KeyframeMap = {}
      const props: ClipProps = { ...own.props }
      // Applies the plan by hand: keyframes are gathered by property and props laid over the old
      // ones, so a prop given as undefined clears what was there.
      for (const { type, payload } of pinPlan({ ...plan, target: own, track: plane, size: canvas })) {
        if (type === 'SET_KEYFRAMES') keyframes[payload.property] = payload.keyframes ?? []
        if (type === 'UPDATE_CLIP_PROPS') Object.assign(props, payload.props)
      }
      const { matrix, seen } = pictureAt(clipAtTime({ ...own, keyframes, props }, 2), sceneAt(2))!
      const [upper, lower] = [
        throughMatrix(matrix, { x: seen.x0, y: seen.y0 }),
        throughMatrix(matrix, { x: seen.x1, y: seen.y1 }),
      ]
      // The square at 2 s, counted from the middle of the canvas: 30 % across becomes -20 %, 20 %
      // down becomes -30 %, 70 % becomes 20 % and 60 % becomes 10 %.
      const wanted = [-0.2 * 1920, -0.3 * 1080, 0.2 * 1920, 0.1 * 1080]
      for (const [i, value] of [upper.x, upper.y, lower.x, lower.y].entries())
        expect(value).toBeCloseTo(wanted[i]!, 0)
      expect(props.clipRect).toBeUndefined()
    }
  },
)

test('a title goes with its place also where the film was cut while that was looked for', () => {
  const title = clip({ id: 'title', type: 'text', mediaItem: undefined, props: { posX: 300, posY: 40 } })
  const own = { mediaId: 'm', inPoint: 0, outPoint: 4 }
  const source = { ...film, ...own }
  const before = project([track('v', [source]), track('t', [title], { type: 'video' })])
  // The first cut leaves seconds 0 to 1 and 2.5 to 4 of the film, the second takes away its first
  // half second. The timeline then shows 0.5 to 1, followed directly by 2.5 to 4.
  const after = run(
    before,
    { type: 'EXTRACT_RANGE', payload: { inTime: 1, outTime: 2.5 } },
    { type: 'EXTRACT_RANGE', payload: { inTime: 0, outTime: 0.5 } },
  )
  const { tracks } = after
  const sceneAt = sceneWith(source, title)
  const distance = distanceFrom(point, { target: title, source, time: 0, sceneAt, tracks })
  // The jump from the last picture at 0.9 s to 2.5 s is 1.6 s, more than a take may leave out.
  // `afterSearch` must still join both films, as they lie below the same title.
  const pieces = afterSearch(after, title, source, 10, point)
  const places = pieces.flatMap((piece) => {
    const sceneAt = sceneWith(piece.target, ...piece.take)
    const led = { ...piece.target, keyframes: followPlan({ ...piece, distance, sceneAt, fps: 10 }) }
    return [0, 0.4, 0.5, 0.9].map((time) => middleAt(clipAtTime(led, time), sceneAt(time)).x)
  })
  // The place moves by half a percent in each picture.
  expect(places).toEqual([5, 9, 25, 29].map((picture) => expect.closeTo(300 + picture * 9.6, 0)))
})

test('a title goes on from where it lies when it was moved, and its film enlarged, while the place was looked for', () => {
  const title = clip({ id: 'title', type: 'text', mediaItem: undefined, props: { posX: 100 } })
  // These are the clips after the edit; `title` and `film` stand for what was there when the
  // search began.
  const now = [clip({ props: { scale: 200 } }), clip({ ...title, props: { posX: 300 } })] as const
  const tracks = [track('v', [now[0]]), track('t', [now[1]], { type: 'video' })]
  const sceneAt = sceneWith(film, title)
  const distance = distanceFrom(point, { target: title, source: film, time: 0, sceneAt, tracks })
  const [piece] = afterSearch({ tracks, media: [] }, title, film, 10, point)
  const led = { ...piece!.target, keyframes: followPlan({ ...piece!, distance, sceneAt, fps: 10 }) }
  const places = [0, 1].map((time) => middleAt(clipAtTime(led, time), sceneAt(time)).x)
  // The title starts at its new 300, not at 100. In one second the place moves 5 % of 1920, which
  // is 96, and the film at double size makes that 192.
  expect(places).toEqual([300, 300 + 2 * 96].map((x) => expect.closeTo(x, 0)))
})

test.each(LEADERS)('a brush on a picture that %s leads means the pixels below it', (_, leads) => {
  for (const own of [{}, { keyframes: { scale: grows } }]) {
    const leader = clip({ id: 'leader', ...leads })
    const drawn = clipAtTime(clip({ id: 'drawn', parentClipId: 'leader', ...own }), 2)
    const space = pictureSpace(drawn, 2, sceneWith(leader, drawn))!
    const size = fullSizeOf({ clip: drawn, space }, canvas)
    // From picture to canvas and back, the leader's and the clip's own changes must cancel out: 25
    // % of 1920 is 480 and 50 % of 1080 is 540.
    const { x, y } = size.toPixels(space.toPicture(space.toCanvas({ x: 25, y: 50 })))
    expect([x, y]).toEqual([expect.closeTo(480), expect.closeTo(540)])
  }
})

test('below grain and light, the film is followed that is seen through them', () => {
  const veil = clip({ id: 'grain', zIndex: 2, blendMode: 'screen' })
  const matte = clip({ id: 'matte', zIndex: 3 })
  // The film lies lowest, yet it wins: the matte is left out because it cuts another clip, and the
  // veil ranks behind ordinary films despite its higher `zIndex`.
  const clips = [clip({ zIndex: 1, trackMatteSource: 'matte', trackMatteType: 'luma' }), veil, matte]
  const at = { clips, time: 1, sceneAt: sceneWith(...clips) }
  expect(sourceAt(clip({ id: 'title', type: 'text' }), at, { x: 0, y: 0 })?.source.id).toBe('film')
})

test.each<[string, ClipProps]>([
  ['limited to a box', { clipRect: { x: 0, y: 0, w: 50, h: 100 } }],
  ['that has a half of the frame', { splitLayout: 'split-left', cropX: 0, cropY: 0, cropW: 50, cropH: 100 }],
  ['that is cropped', { cropRight: 50 }],
])('beside a film %s, the one below it is followed', (_, props) => {
  const above = clip({ id: 'above', zIndex: 2, props })
  const clips = [clip({ zIndex: 1 }), above]
  const title = clip({ id: 'title', type: 'text' })
  const found = (x: number) => sourceAt(title, { clips, time: 1, sceneAt: sceneWith(...clips) }, { x, y: 0 })
  // Points count from the middle, so -300 lies in the left half, which the upper film still fills
  // in all three cases, and 300 in the right half, where it shows nothing.
  expect([found(-300)?.source.id, found(300)?.source.id]).toEqual(['above', 'film'])
})

test('a film inside a composition is seen, so people are told how something can follow it', () => {
  const told = vi.spyOn(globalToast, 'info').mockReturnValue(undefined as never)
  // A composition among the clips changes the message: it is named, along with the menu entry that
  // turns it into a film. The second call has none and gets the plain note.
  toldNoFilm('Hier', [clip({ type: 'precomp', title: 'Szene' }), clip({ id: 'title', type: 'text' })])
  toldNoFilm('Hier', [clip({ type: 'image' })])
  expect(told.mock.calls).toEqual([
    [expect.stringMatching(/„Szene“.*„Rendern und ersetzen…“/)],
    ['Hier ist kein Film zu sehen.'],
  ])
})

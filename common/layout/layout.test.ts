/*
 * Checks where clips are seen, and the way back from a seen place to a clip's own numbers. Clips
 * and a scene are made up for each case, go through the layout functions, and the resulting places
 * are compared with pixels worked out by hand. These count from the middle of the frame, with y
 * downwards, while points of a picture run from 0 to 1 along its sides. A leader and two held
 * clips are shared by the cases, which find them by id, so they have to be in the scene wherever a
 * clip follows them.
 */
import { describe, expect, test } from 'vitest'
import type { ActiveClip } from '@/common/timeline'
import {
  backThroughMatrix,
  drawnPicture,
  fittedPicture,
  flatPlaceOf,
  type LayoutScene,
  layOut,
  matrixOf,
  middleAt,
  ownWays,
  pictureAt,
  positionAt,
  savedPictureAt,
  throughMatrix,
  transformToClipRect,
} from '.'

/**
 * A whole HD picture, one second into its four. Extra fields replace these as a whole, so a case
 * that gives props gives all of them.
 */
const clip = (extra: Partial<ActiveClip> = {}) =>
  ({
    id: 'c',
    type: 'video',
    start: 0,
    duration: 4,
    clipTime: 1,
    timelineClipTime: 1,
    trackGauge: 100,
    mediaItem: { width: 1920, height: 1080 },
    ...extra,
  }) as ActiveClip

const wide = { width: 1920, height: 1080 }
const tall = { width: 1080, height: 1920 }
/**
 * The clips go in twice, as the clips of the moment and on a track, because the place of a held
 * clip is worked out from the tracks.
 */
const sceneOf = (frame: typeof wide, ...clips: ActiveClip[]): LayoutScene => ({
  ...frame,
  time: 1,
  fps: 30,
  clips,
  tracks: [{ id: 't', name: 't', type: 'video', clips }],
})

/**
 * Under its quarter turn and half size, a follower's own point (x, y) lands at (100 - y / 2, x /
 * 2): the corner (-960, -540) is seen at (370, -480).
 */
const leader = clip({ id: 'leader', props: { posX: 100, scale: 50, rotation: 90 } })

const held = clip({ id: 'held', props: { responsive: { anchorX: 'left' } } })

/**
 * Held and led at once: its hold at the left edge counts in full, -960, while its own 10 pixels
 * pass through the leader and are seen as 5 downwards.
 */
const heldText = clip({
  id: 'title',
  type: 'text',
  parentClipId: 'leader',
  props: { posX: 10, responsive: { anchorX: 'left' } },
})

/**
 * Corners in percent of the frame, a quarter in from each side. In HD that surface reaches from
 * -480 to 480 and from -270 to 270, so a pinned clip's own moves are seen at half their length.
 */
const pinned = Object.fromEntries(
  ['TLX:25', 'TLY:25', 'TRX:75', 'TRY:25', 'BRX:75', 'BRY:75', 'BLX:25', 'BLY:75'].map((corner) => {
    const [name, value] = corner.split(':')
    return [`cornerPin${name}`, Number(value)]
  }),
)

/** Where the upper left and lower right corner of the picture are seen. */
const PLACES: [string, Partial<ActiveClip>, typeof wide, [number, number], [number, number]][] = [
  ['as it is', {}, wide, [-960, -540], [960, 540]],
  [
    'moved and scaled',
    { props: { posX: 10, posY: 20, scale: 50 } },
    wide,
    [10 - 480, 20 - 270],
    [10 + 480, 20 + 270],
  ],
  ['mirrored', { props: { flipH: true } }, wide, [960, -540], [-960, 540]],
  ['turned', { props: { rotation: 90 } }, wide, [540, -960], [-540, 960]],
  [
    'mirrored and turned the way that its number says',
    { props: { flipH: true, rotation: 90 } },
    wide,
    [540, 960],
    [-540, -960],
  ],
  [
    'a shape that is stretched and stays upright in itself when it is turned',
    { type: 'shape', props: { scaleX: 50, rotation: 90 } },
    wide,
    [540, -480],
    [-540, 480],
  ],
  [
    'held at a side',
    { props: { scale: 50, responsive: { anchorX: 'left' } } },
    wide,
    [-960 - 480, -270],
    [-960 + 480, 270],
  ],
  ['following another clip', { parentClipId: 'leader' }, wide, [100 + 270, -480], [100 - 270, 480]],
  ['following one that is held at a side', { parentClipId: 'held' }, wide, [-1920, -540], [0, 540]],
  [
    'following a title that is held at a side and led by another clip',
    { parentClipId: 'title' },
    wide,
    [-960 + 100 + 270, 5 - 480],
    [-960 + 100 - 270, 5 + 480],
  ],
  [
    'filling an upright frame with its left end',
    { props: { fitMode: 'cover', fitX: 0 } },
    tall,
    [-540, -960],
    [-540 + (1920 * 1920) / 1080, 960],
  ],
  [
    'steadied',
    {
      stabilization: {
        status: 'applied',
        width: 1920,
        height: 1080,
        corrections: [{ time: 0, translateX: 8, translateY: 0, rotation: 0, scaleX: 1, scaleY: 1 }],
      } as unknown as ActiveClip['stabilization'],
    },
    wide,
    [-952, -540],
    [968, 540],
  ],
  ['pinned to a surface', { props: pinned }, wide, [-480, -270], [480, 270]],
  [
    'pinned to a surface, on which it swings aside',
    { props: pinned, animation: { loop: { presetId: 'loop-sway', durationMs: 4000 } } },
    wide,
    [-480 + 7, -270],
    [480 + 7, 270],
  ],
  [
    'swinging as far in a film in 4K',
    { props: pinned, animation: { loop: { presetId: 'loop-sway', durationMs: 4000 } } },
    { width: 3840, height: 2160 },
    [-960 + 14, -540],
    [960 + 14, 540],
  ],
]

describe('a picture is found where it is seen', () => {
  test.each(PLACES)('%s', (_, extra, frame, upper, lower) => {
    const subject = clip(extra)
    // The others are in each scene, also where the subject follows nobody; only its parentClipId
    // makes them count.
    const scene = sceneOf(frame, subject, leader, held, heldText)
    const { matrix } = pictureAt(subject, scene)!
    const [first, last] = [throughMatrix(matrix, { x: 0, y: 0 }), throughMatrix(matrix, { x: 1, y: 1 })]
    // Rounding can leave -0, which toEqual tells apart from 0; the fallback makes it a plain 0.
    expect([first.x, first.y, last.x, last.y].map((side) => Math.round(side * 100) / 100 || 0)).toEqual(
      [...upper, ...lower].map((side) => Math.round(side * 100) / 100),
    )
    // A point off the middle and off both diagonals, so that swapped or mirrored axes would show
    // on the way back.
    const back = backThroughMatrix(matrix)!(throughMatrix(matrix, { x: 0.3, y: 0.6 }))
    expect([back.x, back.y]).toEqual([expect.closeTo(0.3), expect.closeTo(0.6)])
  })

  test('on a still as steady as the film was there', () => {
    const steady = { translateY: 0, rotation: 0, scaleX: 1, scaleY: 1 }
    const still = clip({
      isFreezeFrame: true,
      freezeSourceTime: 25,
      stabilization: {
        status: 'applied',
        width: 1920,
        height: 1080,
        corrections: [
          { time: 0, translateX: 90, ...steady },
          { time: 25, translateX: 8, ...steady },
        ],
      } as unknown as ActiveClip['stabilization'],
    })
    // The time asked for is 2, but the still shows the source at 25: the correction of 8 pixels
    // has to count, not the 90 that hold from 0.
    const { matrix } = savedPictureAt(still, still.mediaItem, wide, 2)!
    expect(throughMatrix(matrix, { x: 0.5, y: 0.5 }).x).toBeCloseTo(8)
  })

  test('and nowhere while code that only a page runs moves it', () => {
    const subject = clip({
      props: { expressions: { posX: { type: 'custom', params: { code: 'time * 10' } } } },
    })
    expect(pictureAt(subject, sceneOf(wide, subject))).toBeNull()
    // With the offsets that a page has worked out from the expression, the place is known again.
    expect(pictureAt(subject, sceneOf(wide, subject), { offsets: { posX: 10 } })).not.toBeNull()
  })

  test('with the part that is drawn', () => {
    const subject = clip({ props: { cropLeft: 25, cropBottom: 10 } })
    expect(pictureAt(subject, sceneOf(wide, subject))!.seen).toEqual({ x0: 0.25, y0: 0, x1: 1, y1: 0.9 })
    const filling = clip({ props: { fitMode: 'cover', fitX: 0 } })
    const { seen } = pictureAt(filling, sceneOf(tall, filling))!
    // To fill the height of 1920 the picture grows to 3413 pixels across, of which the frame shows
    // 1080 from the left end: a share of 0.316.
    expect([seen.x0, seen.x1]).toEqual([expect.closeTo(0), expect.closeTo((1080 * 1080) / (1920 * 1920))])
  })

  test('is cropped as it is seen where another format was cut out of it', () => {
    const quality = { autoReframe: { enabled: true, targetAspect: '9:16', safeZone: 100 } }
    const upright = clip({ props: { quality, cropLeft: 25 } })
    const { seen } = pictureAt(upright, sceneOf(tall, upright))!
    // Share of a 16:9 picture's width that an upright 9:16 part takes at full height: 81 / 256,
    // about 0.316.
    const width = (9 * 9) / (16 * 16)
    // The crop of 25 percent counts from the cut-out part, not from the whole picture: the left
    // side moves in from 0.5 - width / 2 by a quarter of the width.
    const sides = [0.5 - width / 4, 0, 0.5 + width / 2, 1].map((side) => expect.closeTo(side, 3))
    expect([seen.x0, seen.y0, seen.x1, seen.y1]).toEqual(sides)
    expect(drawnPicture(upright, wide, tall)).toEqual({ width: 1080, height: expect.closeTo(1920) })
  })

  test('lies whole in the frame that it fills where another format is cut out of it', () => {
    // A frame hides what lies beyond its edges, and a face may be there.
    const quality = { autoReframe: { enabled: true, targetAspect: '9:16' } }
    const { width } = fittedPicture(clip({ props: { quality, fitMode: 'cover' } }), wide, tall)
    expect(width).toBe(tall.width)
  })
})

test('a clip that is brought to a point stands there, whatever else moves it', () => {
  const point = { x: -300, y: 200 }
  for (const extra of [
    {},
    { parentClipId: 'leader' },
    { props: { scale: 50, responsive: { anchorX: 'right' as const } } },
    { type: 'text' as const, props: { responsive: { anchorY: 'bottom' as const } } },
    { type: 'shape' as const, props: { rotation: 30, anchorX: 50 } },
  ]) {
    const subject = clip(extra)
    const scene = sceneOf(wide, subject, leader)
    // What positionAt gives replaces the clip's position and leaves its other props, so that the
    // same holds and turns act on the new place.
    const placed = { ...subject, props: { ...subject.props, ...positionAt(subject, scene, point) } }
    const middle = middleAt(placed, scene)
    expect([middle.x, middle.y]).toEqual([expect.closeTo(point.x), expect.closeTo(point.y)])
  }
})

test.each<[string, Partial<ActiveClip>, [number, number]]>([
  ['led by a clip of half the size, which is turned', { parentClipId: 'leader' }, [20, -100]],
  [
    'that lies nearer',
    { type: 'shape', enable3D: true, props: { translateZ: 400, posX: 90, rotationY: 20 } },
    [25, 5],
  ],
  ['on its way', { keyframes: { posX: [{ time: 0, value: 960 }] } }, [50, 10]],
])('a hand that moves a clip %s moves its position by as much as is seen', (_, extra, own) => {
  const subject = clip(extra)
  // A way that is seen is taken back through what lies around the clip. Under the leader, (50, 10)
  // is turned back to (10, -50) and doubled for its half size: (20, -100). The shape that lies
  // nearer is seen twice as large, so half the way is enough.
  const way = ownWays(subject, sceneOf(wide, subject, leader))({ x: 50, y: 10 })
  expect([way.x, way.y]).toEqual(own.map((value) => expect.closeTo(value)))
})

test('a picture that is pinned to a slanting wall stays under the hand that moves it', () => {
  // Four uneven corners make a surface in perspective, where equal steps of the position are not
  // seen as equal ones. The way therefore has to fit this very starting place, and a mere scale
  // would miss.
  const corners = { cornerPinTLX: 30, cornerPinTLY: 30, cornerPinTRX: 55, cornerPinTRY: 25 }
  const props = { ...corners, cornerPinBRX: 52, cornerPinBRY: 60, cornerPinBLX: 28, cornerPinBLY: 55 }
  const picture = clip({ props })
  const { x, y } = ownWays(picture, sceneOf(wide, picture))({ x: 300, y: 80 })
  const moved = clip({ props: { ...props, posX: x, posY: y } })
  // Each is laid out in a scene of its own, and only the difference of the two middles is
  // compared.
  const [from, to] = [picture, moved].map((one) => middleAt(one, sceneOf(wide, one)))
  expect([to!.x - from!.x, to!.y - from!.y]).toEqual([expect.closeTo(300), expect.closeTo(80)])
})

test.each<[string, Partial<ActiveClip>, number[]]>([
  ['upright', {}, [34.18, 0, 31.64, 100]],
  ['upright and filling the frame', { props: { fitMode: 'cover' } }, [0, 0, 100, 100]],
  ['cropped and mirrored', { props: { cropLeft: 50, flipH: true } }, [34.18, 0, 15.82, 100]],
  [
    'held at a side',
    { props: { scale: 50, responsive: { anchorX: 'left', anchorY: 'top' } } },
    [-7.91, -25, 15.82, 50],
  ],
  ['on its way', { keyframes: { posX: [{ time: 0, value: 960 }] } }, [84.18, 0, 31.64, 100]],
  [
    'sliding in',
    { animation: { in: { presetId: 'slide-in-left', durationMs: 2000 } } },
    [34.18, 0, 31.64, 100],
  ],
  ['led by another clip', { parentClipId: 'leader' }, [0, 0, 100, 100]],
  ['growing from nothing', { keyframes: { scale: [{ time: 0, value: 0 }] } }, [0, 0, 100, 100]],
])('a box around a picture that is %s', (_, extra, [x, y, w, h]) => {
  // Stands in for the clip's own wide mediaItem. Fitted into the frame's height it is 607.5 pixels
  // wide, which is 31.64 percent of 1920 and leaves 34.18 on either side.
  const medium = { id: 'm', name: 'm', type: 'video' as const, width: 1080, height: 1920 }
  // The box takes keyframes at the clip's start, where 960 pixels add 50 percent, and leaves the
  // animation out. A box without any size gives the whole frame.
  expect(transformToClipRect(clip(extra), medium, wide)).toEqual({ x, y, w, h })
})

test('one move, scale and turn say the same as the matrix, or nothing', () => {
  const subject = clip({ parentClipId: 'leader', props: { posX: 40, posY: -7, scale: 80, rotation: 20 } })
  const scene = sceneOf(wide, subject, leader)
  const { steps } = layOut(subject, scene)
  const { x, y, scaleX, scaleY, rotation } = flatPlaceOf(steps)!
  // The order matters: the turn is innermost and the scale acts on the turned picture.
  const flat = matrixOf([{ move: [x, y] }, { scale: [scaleX, scaleY] }, { turn: rotation }], scene)!
  expect(flat.map((value) => expect.closeTo(value))).toEqual(matrixOf(steps, scene))
  // Here the uneven scale lies inside a turn of 90 + 20 degrees. One that acts outside of a turn
  // can't say the same, so there is no flat place.
  expect(flatPlaceOf([...steps, { scale: [1, 2] }])).toBeNull()
  expect(flatPlaceOf([...steps, { other: 'skew(3deg)' }])).toBeNull()
  // A step that can't be read gives no matrix at all, rather than one that leaves it out.
  expect(matrixOf([{ other: 'somehow(3)' }], scene)).toBeNull()
})

import { expect, test } from 'vitest'
import { clipAtTime, type LayoutScene, layOut, matrixOf, middleAt, throughMatrix } from '@/common/layout'
import { PIN_KEYS } from '@/common/motion'
import type { ClipProps, TimelineClip, TimelineTrack } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { clip, project, run, track } from '../testing'

const FRAME = { width: 1920, height: 1080 }
const film = { id: 'm', name: 'Film', type: 'video' as const, duration: 20, ...FRAME }

/** Where a corner of a clip is seen, or the middle of a title. */
function seenAt(one: TimelineClip, tracks: readonly TimelineTrack[]) {
  const now = clipAtTime(one as ActiveClip, 1)
  const scene: LayoutScene = { ...FRAME, time: 1, fps: 25, clips: [], tracks }
  return one.type === 'text'
    ? middleAt(now, scene)
    : throughMatrix(matrixOf(layOut(now, scene).steps, scene)!, { x: -300, y: 200 })
}

const surface = Object.fromEntries(PIN_KEYS.map((key, i) => [key, [10, 10, 60, 10, 60, 70, 10, 70][i]]))
const way = [
  { time: 0, x: -300, y: 0 },
  { time: 1, x: 300, y: 200 },
]
const SMALL = { scale: 50, posX: 480 }
/** The right half of the frame, as high as that composition is. */
const CUT = { x: 50, y: 25, w: 50, h: 50 }

test.each<[string, ClipProps, Partial<TimelineClip>, object?]>([
  ['mirrored and turned', { rotation: 90 }, { props: { flipH: true, scale: 30, posX: 90, rotation: 30 } }],
  [
    'held at a corner',
    SMALL,
    { type: 'text', props: { text: 'A', responsive: { anchorX: 'right', marginX: 20 } } },
  ],
  ['pinned to a surface', SMALL, { props: surface }],
  [
    'turned around a point of its own',
    { rotation: 20 },
    { type: 'shape', props: { rotation: 45, anchorX: 50 } },
  ],
  ['on a way of its own', SMALL, { type: 'shape', props: { motionPath: way } }],
  ['larger than its frame', SMALL, { props: { scale: 150 } }, CUT],
  [
    'limited to a box',
    SMALL,
    { props: { clipRect: { x: 0, y: 0, w: 50, h: 50 } } },
    { ...CUT, w: 25, h: 25 },
  ],
])('a clip that is %s lies where it did when its composition is dissolved', (_, props, more, clipRect) => {
  const inner = clip('A', 0, 4, { mediaId: 'm', ...more })
  const whole = clip('P', 0, 4, { type: 'precomp', mediaId: null, compositionId: 'c', props })
  const state = project([track('v', [whole])], { media: [film] })
  const tracks = [track('x', [inner])]
  const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks }]
  const flat = run({ ...state, compositions }, { type: 'FLATTEN_COMPOSITION', payload: { clipId: 'P' } })
  const [shown] = flat.tracks[0]!.clips
  expect(shown!.title).toBe('A')
  const frame = matrixOf(
    layOut(clipAtTime(whole as ActiveClip, 1), { ...FRAME, time: 1, fps: 25, clips: [], tracks: [] }).steps,
    FRAME,
  )!
  const { x, y } = throughMatrix(frame, seenAt(inner, tracks))
  expect(seenAt(shown!, flat.tracks)).toEqual({ x: expect.closeTo(x, 1), y: expect.closeTo(y, 1) })
  expect(shown!.props!.clipRect).toEqual(clipRect)
})

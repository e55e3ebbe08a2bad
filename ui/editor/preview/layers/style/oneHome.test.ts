import { expect, test, vi } from 'vitest'
import { savedPictureAt, throughMatrix } from '@/common/layout'
import type { MediaItem, TimelineClip } from '@/common/project'
import { type Timeline, visibleClipsAt } from '@/common/timeline'
import { upscaleNeed, visibleSlice } from '@/making/upscale'
import { filmPictures } from '../../compositor/filmPictures'
import { transformMatrix } from '../../space/placement'
import { isLitAlone, spaceRooms } from '../../space/rooms'
import type { Scene } from '../scene'
import { clipLayerStyle } from '.'

// Properties that somebody adds: their rows in the table, and the one place where they move a clip.
vi.mock('@/common/project/clipProperties', async (original) => {
  const table = await original<typeof import('@/common/project/clipProperties')>()
  const { posX } = table.CLIP_PROPERTIES
  Object.assign(table.CLIP_PROPERTIES, {
    nudge: { ...posX, label: 'Ruck' },
    slant: { ...posX, label: 'Schräge' },
  })
  return table
})
vi.mock('@/common/layout/shapePlace', async (original) => {
  const places = await original<typeof import('@/common/layout/shapePlace')>()
  return {
    ...places,
    followedPlace: (clip: TimelineClip) =>
      clip.props?.nudge ? { posX: Number(clip.props.nudge), posY: 0 } : null,
  }
})

vi.mock('@/common/layout/parents', () => ({
  leaderSteps: ({ props }: TimelineClip) => (props?.slant ? [{ other: `skewX(${props.slant}deg)` }] : []),
}))

const frame = { width: 1920, height: 1080 }
const medium = { id: 'm', type: 'video', name: 'm', duration: 9, fps: 30, url: 'local-media://m', ...frame }

function seen(...all: TimelineClip[]) {
  const tracks = all.map((clip) => ({ id: `t-${clip.id}`, name: 't', type: 'video' as const, clips: [clip] }))
  const timeline: Timeline = { tracks, mediaById: new Map([['m', medium as MediaItem]]) }
  const clips = visibleClipsAt(timeline, 1)
  return { clips, scene: { ...frame, time: 1, fps: 30, clips, tracks } as unknown as Scene }
}
const clipWith = (props: TimelineClip['props'], id = 'c'): TimelineClip => ({
  id,
  type: 'video',
  mediaId: 'm',
  start: 0,
  duration: 4,
  props: { scale: 200, ...props },
})
const sliceOf = (clip: TimelineClip) =>
  visibleSlice(clip, medium as MediaItem, frame, upscaleNeed(clip, medium as MediaItem, frame))

test('what moves a picture is added in one place, and everybody sees the picture there', () => {
  const clip = clipWith({ nudge: 300 })
  const { clips, scene } = seen(clip)
  const { transform } = clipLayerStyle(clips[0]!, scene)
  expect(transform).toContain('translate(300px, 0px)')
  expect(transformMatrix(transform, frame)![12]).toBe(300)
  const film = filmPictures(clips, scene)
  expect(film!.pictures[0]!.box).toEqual([300 - 960, -540, 3840, 2160])
  const picture = savedPictureAt(clip, medium as MediaItem, frame)!
  expect(throughMatrix(picture.matrix, { x: 0.5, y: 0.5 })).toEqual({ x: 300, y: 0 })
  // It would move a part of the picture elsewhere, so all of it is enlarged.
  expect(sliceOf(clip)).toBeNull()
  expect(sliceOf(clipWith({}))).not.toBeNull()
})

test('and what numbers cannot say is left to the page', () => {
  const clip = clipWith({ slant: 10 })
  const { clips, scene } = seen(clip)
  expect(clipLayerStyle(clips[0]!, scene).transform).toContain('skewX(10deg)')
  expect(filmPictures(clips, scene)).toBeNull()
  expect(savedPictureAt(clip, medium as MediaItem, frame)).toBeNull()
  expect(sliceOf(clip)).toBeNull()
  const roomsOf = (props: TimelineClip['props']) => {
    const inSpace = ['a', 'b', 'c'].map((id) => clipWith({ enable3D: true, ...(id === 'c' && props) }, id))
    const { clips, scene } = seen(...inSpace)
    return spaceRooms(clips, scene).map((room) => room.map(({ id }) => id).toSorted())
  }
  expect(roomsOf({ nudge: 300 })).toEqual([['a', 'b', 'c']])
  expect(roomsOf({ slant: 10 })).toEqual([['a', 'b']])
})

const circle = { enabled: true, presetId: 'circle' }
test.each<[string, Partial<TimelineClip>]>([
  ['by itself', {}],
  ['with a vignette', { props: { vignette: 20 } }],
  ['with a mask', { props: { mask: circle } }],
  ['mixed with what lies below', { blendMode: 'screen' }],
  ['while it dissolves', { transitionIn: { type: 'crossfade', duration: 2 } }],
  ['while it is wiped', { transitionIn: { type: 'wipe-left', duration: 2 } }],
])('a clip that takes light is lit once: %s', (_, { props, ...more }) => {
  const { clips, scene } = seen({ ...clipWith({ enable3D: true, acceptsLights: true, ...props }), ...more })
  const [clip] = clips
  const rooms = spaceRooms(clips, scene).flat()
  const composited = new Set(rooms.map(({ layerKey }) => layerKey))
  expect([rooms.length, isLitAlone(clip!, { ...scene, composited })]).toEqual(
    rooms.length ? [1, false] : [0, true],
  )
})

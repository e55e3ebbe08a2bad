import { expect, test, vi } from 'vitest'
import { type LayoutScene, savedPictureAt, throughMatrix } from '@/common/layout'
import type { MediaItem, TimelineClip } from '@/common/project'
import { type Timeline, visibleClipsAt } from '@/common/timeline'
import { upscaleNeed, visibleSlice } from '@/making/upscale'
import { filmPictures } from '../../compositor/filmPictures'
import { transformMatrix } from '../../space/placement'
import type { Scene } from '../scene'
import { clipLayerStyle } from '.'

// A property that somebody adds: its row in the table, and the one place where it moves a clip.
vi.mock('@/common/project/clipProperties', async (original) => {
  const table = await original<typeof import('@/common/project/clipProperties')>()
  const { posX } = table.CLIP_PROPERTIES
  Object.assign(table.CLIP_PROPERTIES, { nudge: { ...posX, label: 'Ruck' } })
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

const frame = { width: 1920, height: 1080 }
const medium = { id: 'm', type: 'video', name: 'm', duration: 9, fps: 30, url: 'local-media://m', ...frame }

test('what moves a picture is added in one place, and everybody sees the picture there', () => {
  const clip: TimelineClip = {
    id: 'c',
    type: 'video',
    mediaId: 'm',
    start: 0,
    duration: 4,
    props: { scale: 200, nudge: 300 },
  }
  const tracks = [{ id: 't', name: 't', type: 'video' as const, clips: [clip] }]
  const timeline: Timeline = { tracks, mediaById: new Map([['m', medium as MediaItem]]) }
  const clips = visibleClipsAt(timeline, 1)
  const scene: LayoutScene = { ...frame, time: 1, fps: 30, clips, tracks }
  const { transform } = clipLayerStyle(clips[0]!, scene as unknown as Scene)
  expect(transform).toContain('translate(300px, 0px)')
  expect(transformMatrix(transform, frame)![12]).toBe(300)
  const film = filmPictures(clips, scene as unknown as Scene)
  expect(film!.pictures[0]!.box).toEqual([300 - 960, -540, 3840, 2160])
  const picture = savedPictureAt(clip, medium as MediaItem, frame)!
  expect(throughMatrix(picture.matrix, { x: 0.5, y: 0.5 })).toEqual({ x: 300, y: 0 })
  const slice = visibleSlice(clip, medium as MediaItem, frame, upscaleNeed(clip, medium as MediaItem, frame))
  // The frame begins 330 pixels into the source, less a margin.
  expect(slice).toMatchObject({ x: 328 })
})

import { expect, test } from 'vitest'
import type { TimelineClip } from '@/common/project'
import { Desk } from '../graphics/testing'
import { buildInsertGraphicActions, resizedClip } from './graphicLayers'
import { clip, project, run, track } from './testing'

const WIDE = { width: 1920, height: 1080 }
const area = (props: object): TimelineClip => ({
  id: 'a',
  type: 'solid',
  start: 0,
  duration: 1,
  props: { solidColor: '#123456', ...props },
})

test.each([
  ['of half the size', { scale: 50, posX: 320 }, { width: 1080, height: 1920 }, 'shape', [540, 303.75, 180]],
  ['that covers all', {}, { width: 1080, height: 1920 }, 'solid', null],
  ['on a canvas of its shape', { scale: 50, posX: 320 }, { width: 960, height: 540 }, 'solid', null],
])('a colour area %s', (_, props, canvas, type, box) => {
  const clip = resizedClip(area(props), WIDE, canvas)
  expect(clip.type).toBe(type)
  if (!box) return
  const { shape, scaleX, scaleY, posX } = clip.props as Record<string, number> & { shape: typeof WIDE }
  expect([(shape.width * scaleX!) / 100, (shape.height * scaleY!) / 100, posX]).toEqual(box)
})

test('the layers of a graphic and its ground lie above the pictures, cover no captions or titles, and the film lasts as long as they do', () => {
  const words = track('words', [clip('title', 0, 5, { type: 'text' })], { type: 'text' })
  const film = project([words, track('film', [clip('shot', 0, 5)])])
  const { doc } = new Desk()
    .run('comp.settings', { background: '#0000ff' })
    .run('layer.new.solid', { color: '#ff0000' })
    .run('layer.new.text', {})
  const { actions } = buildInsertGraphicActions({ graphicDocument: doc }, film, { start: 1 })
  const { tracks, projectDuration } = run(film, ...actions)
  expect(projectDuration).toBe(11)
  expect(tracks.map(({ clips }) => clips[0]!.type)).toEqual(['text', 'text', 'solid', 'solid', 'video'])
  expect(tracks[3]!.clips[0]!.props).toMatchObject({ solidColor: '#0000ff' })
  expect([tracks[0], tracks[4]]).toEqual(film.tracks)
})

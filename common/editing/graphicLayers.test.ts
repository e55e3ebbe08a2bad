import { expect, test } from 'vitest'
import type { TimelineClip } from '@/common/project'
import { resizedClip } from './graphicLayers'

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

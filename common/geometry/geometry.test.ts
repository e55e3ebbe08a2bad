import { expect, test } from 'vitest'
import type { TimelineTrack } from '@/common/project'
import {
  clipRectToCssInset,
  normalizeClipRect,
  responsiveAnchorPoint,
  responsiveFrameRect,
  transformToClipRect,
} from '.'

test('a crop rectangle becomes a clipping with round corners', () => {
  expect(clipRectToCssInset({ clipRect: { x: 10, y: 20, w: 50, h: 60, r: 2 } })).toBe(
    'inset(20% 40% 20% 10% round 2% / 3.5556%)',
  )
  expect(normalizeClipRect({ x: '10', y: 0, w: 50, h: 50, r: 0 })).toEqual({ x: 10, y: 0, w: 50, h: 50 })
  expect(clipRectToCssInset({ clipRect: { x: '', y: 0, w: 50, h: 50 } })).toBeNull()
})

test('an upright picture covers a strip of the canvas, or more than all of it', () => {
  const media = { width: 1080, height: 1920 }
  expect(transformToClipRect({}, media)).toEqual({ x: 34.18, y: 0, w: 31.64, h: 100 })
  expect(transformToClipRect({ fitMode: 'cover' }, media)).toEqual({ x: 0, y: -108.02, w: 100, h: 316.05 })
})

test('responsive text keeps its margin inside the crop of the main clip', () => {
  const crops = (cropLeft: number, cropRight: number) =>
    [
      {
        id: 't1',
        name: '',
        type: 'video',
        clips: [{ start: 0, duration: 5, props: { cropLeft, cropRight } }],
      },
    ] as unknown as TimelineTrack[]
  const left = { anchorX: 'left', marginX: 5, anchorY: 'bottom', marginY: 14 }
  expect(responsiveAnchorPoint(left, responsiveFrameRect(crops(10, 10), 1, 'clip'))).toEqual({ x: 14, y: 86 })
  expect(responsiveFrameRect(crops(10, 95), 1, 'clip').w).toBe(100)
  expect(responsiveFrameRect(crops(10, 10), 6, 'clip').w).toBe(100)
})

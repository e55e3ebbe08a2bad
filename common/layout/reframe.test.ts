import { expect, test } from 'vitest'
import type { ActiveClip } from '@/common/timeline'
import { reframeStyle } from './reframe'

const wide = { width: 1920, height: 1080 }
const tall = { width: 1080, height: 1920 }
/** The film's picture shown whole in a tall frame. */
const inTall = { width: 1080, height: 607.5 }
const clip = (autoReframe: object) =>
  ({ clipTime: 1, props: { quality: { autoReframe } } }) as unknown as ActiveClip

test('a tall cut of a wide film fills a tall frame', () => {
  const reframe = { enabled: true, targetAspect: '9:16', safeZone: 100 }
  const style = reframeStyle(clip(reframe), tall, inTall)!
  expect(style.transform).toBe('scale(3.16049) translate(0.00px, 0.00px)')
  const closer = reframeStyle(clip({ ...reframe, safeZone: 80 }), tall, inTall)!
  expect(closer.transform).toContain('scale(3.95062)')
})

test('follows what moves, and never looks beyond the picture', () => {
  const focusPath = [
    { time: 0, x: 20, y: 50 },
    { time: 2, x: 40, y: 50 },
    { time: 4, x: 100, y: 50 },
  ]
  const reframe = { enabled: true, targetAspect: '1:1', safeZone: 100, focusPoint: 'motion', focusPath }
  // 30 % lies 384 pixels from the middle of the film.
  expect(reframeStyle(clip(reframe), wide, wide)!.transform).toContain('translate(384.00px')
  const copy = { isReversed: true, reversedMediaPath: '/back.mp4', reversedSourceIn: 0, reversedSourceOut: 4 }
  const backwards = { ...clip(reframe), ...copy, clipTime: 3 }
  expect(reframeStyle(backwards, wide, wide)!.transform).toContain('translate(384.00px')
  const later = { ...clip(reframe), clipTime: 9 }
  expect(reframeStyle(later, wide, wide)!.transform).toContain('translate(-420.00px')
  expect(reframeStyle(clip({ ...reframe, enabled: false }), wide, wide)).toBeNull()
})

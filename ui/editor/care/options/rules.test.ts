import { expect, test } from 'vitest'
import type { SpeedSettings, TimelineClip } from '@/common/project'
import { DEFAULT_SPEED } from '@/common/speed'
import { PASTE_ATTRIBUTES } from './rules'

test.each<[string, Partial<SpeedSettings>, boolean]>([
  ['twice as fast', { rate: 2 }, true],
  ['along a curve', { mode: 'curve', curve: { points: [{ t: 0, v: 3 }], easing: 'linear' } }, true],
  ['as it was recorded', {}, false],
])('the speed of a clip that plays %s can be pasted: %s', (_name, speed, isOffered) => {
  const clip = { id: 'c', start: 0, duration: 1, speed: { ...DEFAULT_SPEED, ...speed } } as TimelineClip
  expect(PASTE_ATTRIBUTES.find(({ key }) => key === 'speed')!.isIn(clip)).toBe(isOffered)
})

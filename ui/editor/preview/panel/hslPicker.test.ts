import { expect, test } from 'vitest'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { colourMoment } from './colourMoment'
import { hslOf } from './hslPicker'

test.each([
  [255, 0, 0, [0, 100, 50]],
  [0, 255, 255, [180, 100, 50]],
  [255, 0, 128, [330, 100, 50]],
  [128, 128, 128, [0, 0, 50]],
  [230, 255, 230, [120, 100, 95]],
])('the colour %s %s %s', (r, g, b, expected) => {
  const { h, s, l } = hslOf(Uint8ClampedArray.of(r, g, b))
  expect([h, s, l].map(Math.round)).toEqual(expected)
})

test('a keyed effect is seen as it is at the playhead', () => {
  const intensity = [0, 1].map((time) => ({ id: `k${time}`, time, value: 100 * time }))
  const sepia = { instanceId: 's', effectId: 'sepia', params: {}, keyframes: { intensity } }
  const { frame } = colourMoment({ id: 'c', type: 'video', start: 5, duration: 4 }, 5.5)
  const params = effectParamsAt(getEffectDefinition('sepia')!, sepia as unknown as EffectInstance, frame.time)
  expect(params.intensity).toBe(50)
})

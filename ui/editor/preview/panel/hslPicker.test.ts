import { expect, test } from 'vitest'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { EffectInstance, TimelineClip } from '@/common/project'
import { colourMoment } from './colourMoment'
import { hslOf, planPicked } from './hslPicker'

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

test('a picked colour is keyed in those of the chosen clips in which the playhead stands', () => {
  const effect = {
    instanceId: 'i',
    effectId: 'hslSecondary',
    params: {},
    keyframes: { centerHue: [{ id: 'k', time: 0, value: 0 }] },
  }
  const clips = [0, 5].map(
    (start) => ({ id: `${start}`, type: 'video', start, duration: 5, effectInstances: [effect] }) as never,
  ) as TimelineClip[]
  const plan = planPicked(clips, { h: 180, s: 100, l: 50 }, { time: 2, fps: 25 })
  expect(plan.filter(({ type }) => type === 'ADD_EFFECT_KEYFRAME')).toMatchObject([
    { payload: { clipId: '0', keyframe: { time: 2, value: 180 } } },
  ])
})

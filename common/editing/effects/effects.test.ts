/*
 * Pins down what new effect instances hold, how times snap and clamp, and which actions the
 * planners return, in which order. The plans are never run through the reducer; the tests read the
 * types and payloads of the actions instead.
 */
import { expect, test } from 'vitest'
import {
  clipLocalTime,
  createEffectInstance,
  keyframeNear,
  planClearEffectKeyframes,
  planSetEffectParam,
  planToggleEffectKeyframe,
  previousKeyframe,
  snapToFrame,
} from '@/common/editing/effects'
import { payloadOf } from '@/common/editing/testing'
import type { EffectInstance, TimelineClip } from '@/common/project'

const clip = { id: 'c', start: 10, duration: 5 } as TimelineClip
/**
 * The value of each keyframe is its time and its easing is "hold", so a keyframe that was kept can
 * be told from a new, linear one.
 */
const blur = (times: number[] = []) =>
  ({
    ...createEffectInstance('radial-blur')!,
    instanceId: 'e',
    keyframes: { amount: times.map((time) => ({ time, value: time, easing: 'hold' })) },
  }) as EffectInstance
const types = (actions: { type: string }[]) => actions.map(({ type }) => type)

test('a new instance has every parameter and shares nothing with its caller', () => {
  const gain = [1.1, 1, 0.9]
  const instance = createEffectInstance('liftGammaGain', { gain })!
  gain[0] = 5
  expect(instance).toMatchObject({
    effectId: 'liftGammaGain',
    enabled: true,
    params: { lift: [0, 0, 0], gain: [1.1, 1, 0.9], shadowWidth: 0.33, highlightStart: 0.67 },
    keyframes: {},
  })
  // The form an id has while ids are not seeded.
  expect(instance.instanceId).toMatch(/^ei-\d+-[0-9a-z]{1,5}$/)
  expect(createEffectInstance('gibt-es-nicht')).toBeNull()
})

test('times fall on frames and stay inside the clip', () => {
  // 1.02 s is frame 30.6 at 30 fps and goes to frame 31; an fps of 0 counts as 30.
  expect(snapToFrame(1.02, 30)).toBeCloseTo(31 / 30)
  expect(snapToFrame(1.02, 0)).toBeCloseTo(31 / 30)
  // The clip runs from 10 to 15, so 8 is held at 0 and 20 at 5.
  expect([8, 12, 20].map((time) => clipLocalTime(clip, time))).toEqual([0, 2, 5])
  const list = [{ time: 1 }]
  // The reach is half a frame, 1/60 s or about 0.01667.
  expect(keyframeNear(list, 1.0166, 30)).toBe(list[0])
  expect(keyframeNear(list, 1.0167, 30)).toBeNull()
  expect(previousKeyframe(list, 1.0005)).toBeNull()
  expect(previousKeyframe(list, 1.002)).toBe(list[0])
})

test('a value at the playhead becomes what the parameter needs', () => {
  const set = (instance: EffectInstance, autoKeyframe = false) =>
    planSetEffectParam({ clip, instance, paramName: 'amount' }, 7, 1.01, { fps: 30, autoKeyframe })
  expect(types(set(blur()))).toEqual(['UPDATE_EFFECT_INSTANCE'])
  expect(types(set(blur(), true))).toEqual(['ADD_EFFECT_KEYFRAME', 'UPDATE_EFFECT_INSTANCE'])
  // 1.01 is within half a frame of the keyframe at 1, which keeps its time and easing. The one at
  // 2 is too far off, so a new one is made on frame 30.
  expect(payloadOf(set(blur([1]))[0]).keyframe).toEqual({ time: 1, value: 7, easing: 'hold' })
  expect(payloadOf(set(blur([2]))[0]).keyframe).toEqual({ time: 1, value: 7, easing: 'linear' })
})

test('clearing an animation removes each keyframe in time order and keeps the shown value', () => {
  const actions = planClearEffectKeyframes({ clip, instance: blur([3, 1, 2]), paramName: 'amount' }, 9)
  expect(actions).toHaveLength(4)
  expect(actions.slice(0, 3).map((action) => payloadOf(action).time)).toEqual([1, 2, 3])
  expect(payloadOf(actions[3]).updates).toEqual({ params: { amount: 9 } })
})

test('toggling removes the keyframe near the playhead at its own time, and what the last one showed stays', () => {
  const removal = { type: 'REMOVE_EFFECT_KEYFRAME', payload: { time: 1 } }
  const toggled = (times: number[]) =>
    planToggleEffectKeyframe({ clip, instance: blur(times), paramName: 'amount' }, 1.01, 5, 30)
  expect(toggled([1, 3])).toMatchObject([removal])
  // The value 1 of the last keyframe stays, not the 5 that was passed in.
  expect(toggled([1])).toMatchObject([removal, { payload: { updates: { params: { amount: 1 } } } }])
})

import { expect, test } from 'vitest'
import { payloadOf } from '@/common/editing/testing'
import { planPropertyEdit } from './propertyEdit'

const keyed = { id: 'c', keyframes: { opacity: [{ time: 2, value: 100, easing: 'hold' as const }] } }
const keyframeOf = (clip: typeof keyed | { id: string }, autoKeyframe: boolean, time: number) =>
  payloadOf(
    planPropertyEdit({ autoKeyframe, fps: 30 }, clip, 'opacity', 50, time).find(
      ({ type }) => type === 'ADD_KEYFRAME',
    ),
  )?.keyframe

test.each([
  ['sets no keyframe of its own accord', { id: 'c' }, false, 2, undefined],
  ['is keyed when that is asked for', { id: 'c' }, true, 2, { time: 2, value: 50, easing: 'ease-in-out' }],
  ['changes the keyframe that stands there', keyed, false, 2.01, { time: 2, value: 50, easing: 'hold' }],
  ['is keyed where others are', keyed, false, 3, { time: 3, value: 50, easing: 'ease-in-out' }],
])('a new value %s', (_, clip, autoKeyframe, time, keyframe) => {
  expect(keyframeOf(clip, autoKeyframe, time)).toEqual(keyframe)
})

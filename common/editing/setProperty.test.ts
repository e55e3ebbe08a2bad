import { expect, test } from 'vitest'
import { propertyActions } from '.'
import { clip as anyClip, payloadOf, project } from './testing'

const plain = anyClip('c', 0, 5, { type: 'text' })
const keyed = { ...plain, keyframes: { opacity: [{ time: 2, value: 100, easing: 'hold' as const }] } }

test.each([
  ['sets no keyframe of its own accord', plain, false, 2, undefined],
  ['is keyed when that is asked for', plain, true, 2, { time: 2, value: 50, easing: 'ease-in-out' }],
  ['changes the keyframe that stands there', keyed, false, 2.01, { time: 2, value: 50, easing: 'hold' }],
  ['is keyed where others are', keyed, false, 3, { time: 3, value: 50, easing: 'ease-in-out' }],
])('a new value %s', (_, clip, autoKeyframe, time, keyframe) => {
  const actions = propertyActions({ ...project([]), autoKeyframe }, clip, 'opacity', 50, time)
  expect(payloadOf(actions.find(({ type }) => type === 'ADD_KEYFRAME'))?.keyframe).toEqual(keyframe)
})

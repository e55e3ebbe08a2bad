import { expect, test } from 'vitest'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import type { SpeedSettings, TimelineClip } from '@/common/project'
import { DEFAULT_SPEED } from '@/common/speed'
import { inSequenceOrder, PASTE_ATTRIBUTES, shorterThanBeat } from './rules'

test.each<[string, Partial<SpeedSettings>, boolean]>([
  ['twice as fast', { rate: 2 }, true],
  ['along a curve', { mode: 'curve', curve: { points: [{ t: 0, v: 3 }], easing: 'linear' } }, true],
  ['as it was recorded', {}, false],
])('the speed of a clip that plays %s can be pasted: %s', (_name, speed, isOffered) => {
  const clip = { id: 'c', start: 0, duration: 1, speed: { ...DEFAULT_SPEED, ...speed } } as TimelineClip
  expect(PASTE_ATTRIBUTES.find(({ key }) => key === 'speed')!.isIn(clip)).toBe(isOffered)
})

test.each([
  [{ pan: -40 }, true],
  [{ clipGain: 50 }, true],
  [{ muted: true }, false],
])('the levels of a sound with %j can be pasted: %s', (audio, isOffered) => {
  expect(PASTE_ATTRIBUTES.find(({ key }) => key === 'audio')!.isIn(clip('c', 0, 1, { audio }))).toBe(
    isOffered,
  )
})

test('a clip whose last keyframe was taken away has no way that would replace that of another one', () => {
  const pasted = PASTE_ATTRIBUTES.find(({ key }) => key === 'keyframes')!
  const place = { clipId: 'c', property: 'scale', time: 1 }
  const payload = { ...place, keyframe: { id: 'k', time: 1, value: 50 } }
  const moving = run(project([track('v', [clip('c', 0, 4)])]), { type: 'ADD_KEYFRAME', payload })
  const still = run(moving, { type: 'REMOVE_KEYFRAME', payload: place })
  expect([moving, still].map((film) => pasted.isIn(clipOf(film, 'c')))).toEqual([true, false])
})

test('days of a journey follow one another by their numbers', () => {
  const items = ['Tag 10.mp4', 'Tag 2.mp4', 'tag 1.mp4'].map((name) => ({
    id: name,
    name,
    type: 'video' as const,
  }))
  expect(inSequenceOrder({ sourceMarks: {} }, items, 'name').map(({ name }) => name)).toEqual([
    'tag 1.mp4',
    'Tag 2.mp4',
    'Tag 10.mp4',
  ])
})

test('films that end before the next marker are counted', () => {
  const clips = [clip('a', 0, 2), clip('b', 3, 3), clip('c', 6, 1), clip('d', 9, 1)]
  const state = project([track('t1', clips)], { selectedClipIds: clips.map(({ id }) => id) })
  expect(shorterThanBeat(state)).toBe(2)
})

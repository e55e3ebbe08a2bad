/*
 * Plays two audible and two silenced clips of one nine-second file through soundSpans and compares
 * the resulting stretches with hand-counted ones, first for the whole timeline, then for a window
 * of it.
 */
import { expect, test } from 'vitest'
import type { TimelineTrack } from '@/common/project'
import { soundSpans } from './soundSpans'

test('only audible clips with a file are read, each where it plays', () => {
  const clip = (id: string, extra = {}) => ({
    id,
    type: 'audio',
    mediaId: 'm',
    start: 2,
    duration: 3,
    inPoint: 1,
    ...extra,
  })
  const track = (id: string, extra = {}, clips = [clip(id)]) => ({
    id,
    name: id,
    type: 'audio',
    clips,
    ...extra,
  })
  // Three seconds on the timeline at rate 2 use six seconds of the file, which is why the expected
  // duration is 6. In the window from 3 to 4 it has already played 1 s, so it reads from 1 + 1 × 2
  // = 3 for 2 s.
  const fast = clip('d', { speed: { mode: 'standard', rate: 2 } })
  const tracks = [
    track('a'),
    track('d', {}, [fast]),
    track('b', { muted: true }),
    track('c', {}, [clip('c', { disabled: true })]),
  ]
  const mediaById = new Map([['m', { id: 'm', type: 'audio' as const, path: '/m.wav', duration: 9 }]])
  const timeline = { tracks: tracks as unknown as TimelineTrack[], mediaById }
  expect(soundSpans(timeline)).toEqual([
    { filePath: '/m.wav', startTime: 2, sourceIn: 1, duration: 3 },
    { filePath: '/m.wav', startTime: 2, sourceIn: 1, duration: 6, speed: 2 },
  ])
  // Only a part of the timeline.
  expect(soundSpans(timeline, 3, 4)).toEqual([
    { filePath: '/m.wav', startTime: 0, sourceIn: 2, duration: 1 },
    { filePath: '/m.wav', startTime: 0, sourceIn: 3, duration: 2, speed: 2 },
  ])
})

import { expect, test } from 'vitest'
import type { MediaItem, TimelineTrack } from '@/common/project'
import { soundSpans, TimelineSound } from './timelineSound'

test('levels and spectrum follow the sound at a time', () => {
  // A second of silence, then a tone in the middle of the fourth bin.
  const samples = Float32Array.from({ length: 32_000 }, (_, i) =>
    i < 16_000 ? 0 : 0.2 * Math.sin((2 * Math.PI * 4 * i) / 256),
  )
  const sound = new TimelineSound(samples)
  expect(sound.levelAt(0.5, 30)).toBe(0)
  expect(sound.levelAt(1.5, 30)).toBeCloseTo((4 * 0.2) / Math.SQRT2, 1)
  const spectrum = [...sound.spectrumAt(1.5)]
  expect(spectrum.indexOf(Math.max(...spectrum))).toBe(4)
  expect(sound.levelAt(9, 30)).toBe(0)
})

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
  const fast = clip('d', { speed: { mode: 'standard', rate: 2 } })
  const tracks = [
    track('a'),
    track('d', {}, [fast]),
    track('b', { muted: true }),
    track('c', {}, [clip('c', { disabled: true })]),
  ]
  const mediaById = new Map([
    ['m', { id: 'm', name: 'm', type: 'audio', path: '/m.wav', duration: 9 } as MediaItem],
  ])
  expect(soundSpans({ tracks: tracks as unknown as TimelineTrack[], mediaById })).toEqual([
    { filePath: '/m.wav', startTime: 2, sourceIn: 1, duration: 3 },
    { filePath: '/m.wav', startTime: 2, sourceIn: 1, duration: 6, speed: 2 },
  ])
})

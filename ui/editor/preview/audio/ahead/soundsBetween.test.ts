import { expect, test } from 'vitest'
import type { MediaItem, TimelineTrack } from '@/common/project'
import { planSounds } from '@/common/timeline'
import { soundsBetween } from './soundsBetween'

test('music comes back after speech while it plays as it does in a film', () => {
  const medium = { id: 'm', type: 'audio', duration: 60 } as MediaItem
  const track = (id: string, duration: number, props: object) => ({
    ...{ id, name: id, type: 'audio' },
    clips: [{ id: `${id}1`, type: 'audio', mediaId: 'm', start: 0, duration, props }],
  })
  const tracks = [
    track('voice', 10, { isSpeech: true }),
    track('music', 60, { isDuckable: true, duckRelease: 5 }),
  ] as TimelineTrack[]
  const timeline = { tracks, mediaById: new Map([['m', medium]]) }
  const levelAt = (sounds: ReturnType<typeof planSounds>, time: number) =>
    sounds.find(({ trackId }) => trackId === 'music')!.levelAt(time)
  const inFilm = levelAt(planSounds(timeline), 13)
  expect(inFilm).toBeLessThan(0.8)
  expect(levelAt(soundsBetween(timeline, 12.5, 70), 13)).toBeCloseTo(inFilm)
})

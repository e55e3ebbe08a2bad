/*
 * Checks that sounds planned for a short window match those planned for the whole timeline. The
 * first two tests take `planSounds` over everything as the reference and compare levels and joined
 * pieces with it. The last one runs a real edit through the reducer and looks at which clips
 * remain when one is played alone.
 */
import { expect, test } from 'vitest'
import { editorReducer } from '@/common/editing'
import { createEditorState, type MediaItem, type TimelineTrack } from '@/common/project'
import { clipOfMedium, joinedSounds, planSounds } from '@/common/timeline'
import { soundsBetween } from './soundsBetween'

test('music comes back after speech while it plays as it does in a film', () => {
  const medium = { id: 'm', type: 'audio', duration: 60 } as MediaItem
  const track = (id: string, duration: number, props: object) => ({
    id,
    name: id,
    type: 'audio',
    clips: [{ id: `${id}1`, type: 'audio', mediaId: 'm', start: 0, duration, props }],
  })
  const tracks = [
    track('voice', 10, { isSpeech: true }),
    track('music', 60, { isDuckable: true, duckRelease: 5 }),
  ] as TimelineTrack[]
  const timeline = { tracks, mediaById: new Map([['m', medium]]) }
  // Throws if the window lost the music, so a missing sound cannot pass for a quiet one.
  const levelAt = (sounds: ReturnType<typeof planSounds>, time: number) =>
    sounds.find(({ trackId }) => trackId === 'music')!.levelAt(time)
  const inFilm = levelAt(planSounds(timeline), 13)
  // Three seconds after the speech, within the release of five, the music must still be lowered;
  // at full level the comparison below would prove nothing.
  expect(inFilm).toBeLessThan(0.8)
  // The speech ends at 10, outside this window, so its effect has to come from the spans taken
  // from all tracks.
  expect(levelAt(soundsBetween(timeline, 12.5, 70), 13)).toBeCloseTo(inFilm)
})

test('music that was cut with a crossfade plays on at the cut as in a film, wherever playing begins', () => {
  const fade = (linkedClipId: string) => ({ duration: 1, type: 'constantPower', linkedClipId })
  const medium = { id: 'm', type: 'audio', duration: 300 } as MediaItem
  // Source time equals timeline time, so `b` goes on in the file exactly where `a` stops, and both
  // can become one piece from 0 to 200.
  const piece = (id: string, start: number, extra: object) => ({
    id,
    type: 'audio',
    mediaId: 'm',
    start,
    duration: 100,
    inPoint: start,
    outPoint: start + 100,
    ...extra,
  })
  const clips = [piece('a', 0, { crossfadeOut: fade('b') }), piece('b', 100, { crossfadeIn: fade('a') })]
  const timeline = {
    tracks: [{ id: 't', name: 't', type: 'audio', clips }] as TimelineTrack[],
    mediaById: new Map([['m', medium]]),
  }
  const piecesOf = (sounds: ReturnType<typeof planSounds>) => sounds.map(({ pieces }) => pieces)
  const film = piecesOf(joinedSounds(planSounds(timeline)))
  expect(film).toMatchObject([[{ start: 0, end: 200 }]])
  // Each window stops just short of the cut or begins just behind it. The fade of one second still
  // brings in the other clip: `b` counts from 99, before 99.8, and `a` until 101, after 100.2.
  for (const [from, to] of [
    [0, 99.8],
    [100.2, 160],
  ] as const)
    expect(piecesOf(soundsBetween(timeline, from, to))).toEqual(film)
})

test('a picture that is shown alone is heard by its own sound, wherever that lies', () => {
  const film = { id: 'film', type: 'video', duration: 60, hasAudio: true } as MediaItem
  const song = { id: 'song', type: 'audio', duration: 60 } as MediaItem
  const start = createEditorState()
  const [main] = start.tracks
  const filled = {
    ...start,
    media: [film, song],
    tracks: [
      { ...main!, clips: [{ ...clipOfMedium(film, 0), id: 'A' }] },
      { id: 'a2', name: 'Musik', type: 'audio', clips: [{ ...clipOfMedium(song, 0), id: 'M' }] },
    ] as TimelineTrack[],
  }
  const { tracks } = editorReducer(filled, { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'A' } })
  const mediaById = new Map(filled.media.map((item) => [item.id, item]))
  const heard = (soloClipId: string | null) =>
    soundsBetween({ tracks, mediaById, soloClipId }, 0, 5).map(({ clip }) => clip.id)
  // Only the first list is sorted, as the order of tracks does not matter here; the others hold a
  // single clip.
  expect([heard(null).sort(), heard('A'), heard('M')]).toEqual([['A_audio', 'M'], ['A_audio'], ['M']])
})

/*
 * Checks that a change of gain can be heard as asked, by running the actions from ./gain on a
 * small project and reading clipVolumeAt afterwards. Fixed volumes, drawn curves, automatic
 * levelling and ducked music are covered, and at the end which clips heardClips picks. Three
 * scales meet here: clips store percent, clipVolumeAt gives a factor, and the gain functions take
 * decibels.
 */
import { expect, test } from 'vitest'
import { clipVolumeAt } from '@/common/audio'
import { editorReducer } from '@/common/editing'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import { createEditorState, emptyTrack, type TimelineClip } from '@/common/project'
import { gainActions, gainOf, heardClips, isBeyond, setVolumeOf, volumeActions } from './gain'

/**
 * The index serves as the time: 100 at 0, 30 at 1, and 100 again at 2.
 */
const drawn = [100, 30, 100].map((value, time) => ({ time, value }))

// The 50 is a level to reach and no factor, so the effect at 40 rises to 50. A curve counts by its
// highest point, 100, and is scaled as a whole: 30 becomes 30 × 50 / 100 = 15, and the dip under
// the speech keeps its depth.
test.each<[string, Partial<TimelineClip>, before: number, after: number[]]>([
  ['as it was recorded', {}, 100, [50, 50]],
  ['a sound effect that was placed quietly', { props: { volume: 40 } }, 40, [50, 50]],
  ['music that was lowered under speech', { keyframes: { volume: drawn } }, 100, [50, 15]],
  ['a drawn volume of the older kind', { audio: { volumeKeyframes: drawn } }, 100, [50, 15]],
])('a clip is set to half its loudness: %s', (_, extra, before, after) => {
  const clip: TimelineClip = { id: 'c', type: 'audio', start: 0, duration: 4, ...extra }
  expect(setVolumeOf(clip)).toBe(before)
  const state = {
    ...createEditorState(),
    tracks: [{ ...emptyTrack({ id: 't', name: 't', type: 'audio' }), clips: [clip] }],
  }
  const next = run(state, ...volumeActions(clip, 50)).tracks[0]!.clips[0]!
  expect([0, 1].map((time) => Math.round(clipVolumeAt(next, time) * 100))).toEqual(after)
})

test('music that was drawn quietly by hand is not twenty times as loud once nothing is drawn', () => {
  // A drawn 5 percent is about -26 dB, so 0 dB means twenty times as much. If that factor were
  // kept beside the curve, taking the keyframes away would leave it acting on a full volume; the
  // second 1 below rules that out.
  const quiet = { type: 'audio' as const, keyframes: { volume: [{ time: 0, value: 5 }] } }
  const film = project([track('a', [clip('music', 0, 8, quiet)])])
  const loud = run(film, ...gainActions(clipOf(film, 'music'), 0))
  const payload = { clipId: 'music', property: 'volume', keyframes: [] }
  const undrawn = run(loud, { type: 'SET_KEYFRAMES', payload })
  expect([loud, undrawn].map((state) => clipVolumeAt(clipOf(state, 'music'), 4))).toEqual([1, 1])
})

test('a quiet speaker who was levelled is as loud as recorded again at 0 dB', () => {
  const effects = { autoLevel: { enabled: true, offsetDb: 14 } }
  const clip: TimelineClip = {
    id: 'c',
    type: 'audio',
    start: 0,
    duration: 4,
    audio: { volume: 100, effects },
  }
  expect(gainOf(clip)).toBe(14)
  const tracks = [{ ...emptyTrack({ id: 't', name: 't', type: 'audio' }), clips: [clip] }]
  const next = run({ ...createEditorState(), tracks }, ...gainActions(clip, 0))
  expect(gainOf(next.tracks[0]!.clips[0]!)).toBeCloseTo(0)
  // The room of 12 dB comes on top of the 14 dB from levelling: 12 + 14 = 26 still fits, 27 does
  // not.
  expect([26, 27].map((gain) => isBeyond(clip, gain))).toEqual([false, true])
})

test.each([
  ['in part', 20],
  ['all the time', 8],
])('music that was lowered under speech %s and made quieter goes along with the next cut', (_, duration) => {
  // Speech lasts from 0 to 8, so music of 20 is lowered for a part of its time and music of 8
  // throughout. Clip b lies behind both.
  const film = project([
    track('a1', [clip('a', 0, 8), clip('b', 30, 2)]),
    track('a2', [clip('music', 0, duration, { type: 'audio' })]),
  ])
  const params = { duckAmount: -10.5, attack: 0.1, release: 0.3, holdTime: 0.3 }
  const payload = { dialogTrackId: 'a1', musicTrackId: 'a2', params }
  const low = run(film, { type: 'APPLY_AUDIO_DUCKING', payload })
  const music = clipOf(low, 'music')
  // Asks for 6 dB less than whatever gainOf reports, so that both cases are made quieter by the
  // same amount.
  const quiet = run(low, ...gainActions(music, gainOf(music) - 6))
  const away = run(quiet, { type: 'MOVE_CLIP', payload: { clipId: 'a', newStart: 40 } })
  const levels = [quiet, away].map((state) => clipVolumeAt(clipOf(state, 'music'), 4))
  // Lowering by 10.5 dB is a factor of about 0.3, and 6 dB less is about 0.5, together 0.15. Once
  // the speech has moved to 40, nothing is said at 4, and only the 0.5 that was asked for by hand
  // may remain.
  expect(levels).toEqual([expect.closeTo(0.15), expect.closeTo(0.5)])
})

test('of chosen films those that are heard are meant: the sound beside a silent picture, once', () => {
  const clips = ['A', 'B'].map(
    (id, i): TimelineClip => ({ id, type: 'video', mediaId: id, start: i * 4, duration: 4 }),
  )
  const state = {
    ...createEditorState(),
    tracks: [{ ...emptyTrack({ id: 'v2', name: 'v2', type: 'video' }), clips }],
  }
  const apart = editorReducer(state, { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'A' } })
  const chosen = editorReducer(apart, { type: 'SELECT_CLIPS', payload: ['A', 'A_audio', 'B'] })
  // A is chosen with its extracted sound, and only the sound counts; B still carries its own.
  expect(heardClips(chosen).map(({ id }) => id)).toEqual(['A_audio', 'B'])
  // In an interview the camera is silent, and a recorder is heard with it.
  const recorder = { ...clipOf(apart, 'A_audio'), mediaId: 'recorder', audio: {} }
  const tracks = apart.tracks.map((one) => (one.type === 'audio' ? { ...one, clips: [recorder] } : one))
  // Only the picture is selected. The recorder has kept the id and place of A_audio but plays
  // another medium, so looking for clips of the same medium would not find it.
  const interview = editorReducer({ ...apart, tracks }, { type: 'SELECT_CLIPS', payload: ['A'] })
  expect(heardClips(interview)).toEqual([recorder])
})

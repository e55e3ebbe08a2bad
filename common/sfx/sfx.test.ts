/*
 * Checks how sounds are laid on the timeline and taken away again, by running the built edits on
 * small projects and reading the state that results. One helper turns requests into edits and
 * applies them, so building and applying are tested together. The later tests then edit the film
 * itself, to see that a sound follows its cut unless its track is locked. The catalogue is
 * measured against the sound files on disk, since placing relies on its peak times.
 */
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { describe, expect, test } from 'vitest'
import { isSfxTrack } from '@/common/project'
import { copyClips } from '../editing/ops/copy'
import { clip, clipOf, layout, project, round, run, track } from '../editing/testing'
import {
  buildSfxClipActions,
  leftoverSfxActions,
  removeSfxForClipActions,
  SFX_LIBRARY,
  type SfxRequest,
  sfxGainToVolume,
  stateWithoutSfxFor,
} from '.'

const audio = (id: string, name: string, clips = [] as ReturnType<typeof clip>[]) => ({
  ...track(id, clips),
  name,
  type: 'audio' as const,
})
/**
 * The clock stands at 7, which makes the ids of sounds without a clip predictable.
 */
const place = (state: ReturnType<typeof project>, ...requests: SfxRequest[]) =>
  run(state, ...buildSfxClipActions({ state, requests, urlOf: ({ file }) => `sfx/${file}`, now: () => 7 }))
/**
 * Clip a runs from 0 to 2 s and b from 2 to 5 s; the expected times below are counted from these.
 */
const film = () => project([track('v', [clip('a', 0, 2), clip('b', 2, 3)])])

describe('a sound is placed by its loudest moment', () => {
  // Times are start, in-point and duration. The whoosh peaks after 0.31 s, so a peak at 4.31
  // begins at 4. The riser peaks after 1.97 s and would begin at -0.97, so that much of its head
  // is cut and 1.03 s remain. A clip that isn't found falls back to `atS`.
  test.each([
    ['whoosh', { atS: 4.31 }, [4, 0, 0.7]],
    ['riser', { atS: 1 }, [0, 0.97, 1.03]],
    ['whoosh', { clipId: 'b' }, [1.69, 0, 0.7]],
    ['whoosh', { clipId: 'b', anchor: 'end' }, [4.69, 0, 0.7]],
    ['whoosh', { clipId: 'gone', atS: 4.31 }, [4, 0, 0.7]],
  ])('%s with %j', (sfx, wanted, times) => {
    const made = place(film(), { sfx, ...wanted }).tracks.at(-1)!.clips[0]!
    expect([made.start, made.inPoint!, made.duration].map(round)).toEqual(times)
  })

  test('unknown sounds and times are left out', () => {
    const state = film()
    // An unknown name, no time at all and NaN: each request is skipped, so there is no edit and
    // the very same state comes back.
    expect(place(state, { sfx: 'moo', atS: 1 }, { sfx: 'pop' }, { sfx: 'pop', atS: Number.NaN })).toBe(state)
  })
})

test('sounds that overlap get tracks of their own, and come back to the first when it is free', () => {
  const at = (atS: number) => ({ sfx: ' Boom ', atS })
  // A boom lasts 1.6 s and peaks at 0.01: the first fills 0.99 to 2.59, the second would begin at
  // 1.49 and needs a new track, the third at 4.99 fits the first again.
  const state = place(film(), at(1), at(1.5), at(5))
  expect(state.tracks.slice(1).map(({ id, name, clips }) => [id, name, clips.length])).toEqual([
    ['audio_sfx', 'SFX', 2],
    ['audio_sfx_2', 'SFX 2', 1],
  ])
  expect(state.media.map(({ id }) => id)).toEqual(['sfx_media_boom'])
})

test('an audio track counts by its name, a locked one or one of pictures does not', () => {
  const locked = { ...audio('l', 'SFX'), locked: true }
  const state = project([{ ...track('v', []), name: 'SFX' }, locked, audio('s', 'sfx 3')])
  // The id ends in 1 because one edit, adding the medium, was already listed when the clip was
  // named.
  expect(layout(place(state, { sfx: 'pop', atS: 1.01 }), 's')).toBe('sfx_pop_7_1 1–1.15')
})

test("a clip's sounds at both ends are its own, and go together", () => {
  const state = place(
    film(),
    { sfx: 'pop', clipId: 'b', gainDb: -8 },
    { sfx: 'pop', clipId: 'b', anchor: 'end' },
  )
  // 10 ** (-8 / 20) is 0.398, rounded to a tenth of a percent.
  expect(clipOf(state, 'sfx_b').props?.volume).toBe(39.8)
  expect(clipOf(state, 'sfx_b_out').start).toBeCloseTo(4.99)
  expect(stateWithoutSfxFor(state, 'b').tracks.at(-1)!.clips).toEqual([])
  const bare = run(state, ...removeSfxForClipActions(state, 'b'))
  expect(bare.tracks.flatMap(({ clips }) => clips)).toHaveLength(2)
  expect(removeSfxForClipActions(bare, 'b')).toEqual([])
})

test('gain in decibels becomes volume in percent', () => {
  expect([-6, -8, 0, undefined, Number.NaN].map(sfxGainToVolume)).toEqual([50.1, 39.8, 100, 100, 100])
})

test.each(SFX_LIBRARY)('the file of $nameDe is as the catalogue says', (entry) => {
  // The path counts from the working directory, so the tests have to run from the project's root.
  const file = readFileSync(resolve('resources/public/sfx', entry.file))
  const rate = file.readUInt32LE(24)
  // Behind a header of 44 bytes come 16-bit samples of a single channel; a second channel would
  // double the measured duration.
  const samples = Array.from(
    { length: (file.length - 44) / 2 },
    (_, i) => file.readInt16LE(44 + 2 * i) / 32_768,
  )
  expect(samples.length / rate).toBeCloseTo(entry.duration, 3)
  const loudness = samples.map(Math.abs)
  // Spreading this many samples into one call of Math.max could exceed the limit on arguments.
  const peak = loudness.reduce((best, value) => Math.max(best, value))
  expect(loudness.indexOf(peak) / rate).toBeCloseTo(entry.peakS, 3)
  expect(20 * Math.log10(peak)).toBeCloseTo(entry.peakDb, 1)
})

describe('the sound of a transition', () => {
  const state = place(film(), { sfx: 'whoosh', clipId: 'b' }, { sfx: 'pop', atS: 4.01 })
  const startOf = (next: typeof state) => round(clipOf(next, 'sfx_b').start)

  test('stays at its cut when the film changes before it', () => {
    expect(startOf(state)).toBe(1.69)
    // Clip a loses half a second, so the cut and both sounds move from 1.69 and 4 to 1.19 and 3.5.
    const shorter = run(state, {
      type: 'RIPPLE_TRIM_CLIP',
      payload: { clipId: 'a', newDuration: 1.5, newInPoint: 0 },
    })
    // So does one that was laid at a moment.
    expect(layout(shorter, 'audio_sfx')).toBe('sfx_b 1.19–1.89, sfx_pop_7_4 3.5–3.65')
    expect(clipOf(shorter, 'b').start).toBe(1.5)
    const moved = run(state, { type: 'MOVE_CLIP', payload: { clipId: 'b', newStart: 5 } })
    expect(startOf(moved)).toBe(4.69)
  })

  test('stays at its cut when its clip was cut or copied with it', () => {
    const cut = run(
      state,
      { type: 'SPLIT_CLIP', payload: { clipId: 'b', splitTime: 3 } },
      { type: 'MOVE_CLIP', payload: { clipId: 'b_b', newStart: 9 } },
    )
    expect(startOf(cut)).toBe(1.69)
    // The sound belongs to the first half after the split, as that half keeps the cut: 5 - 0.31 is
    // 4.69.
    expect(startOf(run(cut, { type: 'MOVE_CLIP', payload: { clipId: 'b_a', newStart: 5 } }))).toBe(4.69)
    const { clips } = copyClips(state, [clipOf(state, 'b'), clipOf(state, 'sfx_b')])
    // The copied sound points to the copied clip; copied alone, it loses the link instead of
    // clinging to the original.
    expect(clips[1]!.sfxForClipId).toBe(clips[0]!.id)
    expect(copyClips(state, [clipOf(state, 'sfx_b')]).clips[0]).not.toHaveProperty('sfxForClipId')
  })

  test('stays where it is locked, and lets the film be edited', () => {
    const locked = run(state, {
      type: 'UPDATE_TRACK',
      payload: { trackId: 'audio_sfx', updates: { locked: true } },
    })
    const moved = run(locked, { type: 'MOVE_CLIP', payload: { clipId: 'b', newStart: 5 } })
    expect([clipOf(moved, 'b').start, startOf(moved)]).toEqual([5, 1.69])
  })

  // The last column counts the sound tracks that remain. The user's track has an id that doesn't
  // start with `audio_sfx`, which spares it.
  test.each([
    ['made for it', film(), 0],
    ['of the user', { ...film(), tracks: [...film().tracks, audio('own', 'SFX')] }, 1],
  ])('takes an emptied track with it when that was %s', (_, before, left) => {
    const sounding = place(before, { sfx: 'whoosh', clipId: 'b' })
    // Both lists are built from the state that still holds the sound; after its removal the
    // leftovers could no longer be found.
    const quiet = run(
      sounding,
      ...removeSfxForClipActions(sounding, 'b'),
      ...leftoverSfxActions(sounding, 'b', undefined),
    )
    expect(quiet.tracks.filter(isSfxTrack)).toHaveLength(left)
  })
})

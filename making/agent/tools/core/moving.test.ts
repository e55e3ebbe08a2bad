/*
 * Checks what tool calls do to clips that already move, fade or give way to speech. A test builds
 * a small film, sends calls through callTool, hands the `after` state of one call to the next
 * where several build on each other, and then samples keyframeValueAt or clipVolumeAt at chosen
 * seconds. Many tables therefore list what is seen or heard rather than which keyframes are
 * stored. Keyframe times count from the start of the clip, not of the film. Volume is mostly asked
 * for in percent but sampled as a fraction, so 30 is heard as 0.3.
 */
import { expect, test } from 'vitest'
import { clipVolumeAt } from '@/common/audio'
import { interview } from '@/common/editing/anyInterview/film'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import { keyframeValueAt } from '@/common/keyframes'
import type { ClipProps, EditorState } from '@/common/project'
import { callTool } from '../../testing'

/**
 * Times are seconds within the clip: 'pop' starts at 8 s of the film, yet its keyframes run from 0
 * to 1.
 */
const keys = (...all: [number, number][]) => all.map(([time, value]) => ({ time, value }))

/** A title that flies in and out, one that waits outside for long, one that pops in, a photo that is zoomed into, and music. */
const film = (playheadPosition: number) =>
  project(
    [
      track(
        'titles',
        [
          clip('fly', 2, 4, {
            type: 'text',
            props: { text: 'Hallo' },
            keyframes: { posX: keys([0, -1500], [0.5, 300], [3.5, 300], [4, 1500]) },
          }),
          clip('pop', 8, 4, {
            type: 'text',
            props: { text: 'Ende' },
            keyframes: { scale: keys([0, 0], [0.5, 110], [1, 100]), opacity: keys([0, 0], [1, 80]) },
          }),
        ],
        { type: 'text' },
      ),
      track('film', [
        clip('photo', 0, 20, { type: 'image', keyframes: { scale: keys([0, 100], [15, 130]) } }),
      ]),
      track('sounds', [clip('music', 0, 20, { type: 'audio' })], { type: 'audio' }),
      track(
        'late',
        [clip('late', 0, 20, { type: 'text', keyframes: { posX: keys([12, -1500], [13, 300]) } })],
        { type: 'text' },
      ),
    ],
    { playheadPosition },
  )

// The new value is meant for the resting level, and the rest of the move follows it. Position
// shifts: 300 to 400 takes the exit from 1500 to 1600, while the entry stays at -1500. Scale and
// opacity are multiplied: 'pop' going from 100 to 200 doubles its overshoot from 110 to 220, and
// the photo at 120 ends at 130 × 1.2 = 156.
test.each<[string, string, number, [number, number][]]>([
  [
    'fly',
    'posX',
    400,
    [
      [0, -1500],
      [0.5, 400],
      [3.5, 400],
      [4, 1600],
    ],
  ],
  [
    'late',
    'posX',
    400,
    [
      [12, -1500],
      [13, 400],
    ],
  ],
  [
    'pop',
    'scale',
    200,
    [
      [0, 0],
      [0.5, 220],
      [1, 200],
    ],
  ],
  [
    'pop',
    'opacity',
    40,
    [
      [0, 0],
      [1, 40],
    ],
  ],
  [
    'photo',
    'scale',
    120,
    [
      [0, 120],
      [15, 156],
    ],
  ],
])(
  '%s keeps its moves when its %s becomes %s, wherever the playhead stands',
  async (id, property, value, seen) => {
    // For 'fly', which lasts from 2 to 6 s, these playheads stand before, inside and after the
    // clip, so a result that depended on the playhead would differ between the rounds.
    for (const playhead of [0, 4, 19]) {
      const { after } = await callTool('update_clip_prop', { clipId: id, property, value }, film(playhead))
      const { keyframes } = clipOf(after, id)
      expect(seen.map(([time]) => [time, keyframeValueAt(keyframes, property, time)])).toEqual(seen)
      // Sampling at the known times would miss an extra keyframe between them, such as one set at
      // the playhead, so the count is checked too.
      expect(keyframes![property]).toHaveLength(seen.length)
    }
  },
)

test('a model reads where a title is while it can be read, not where it comes from', async () => {
  const { result } = await callTool('list_state', {}, film(0))
  const { tracks } = result.state as { tracks: { clips: { props: object }[] }[] }
  // The resting values are expected: 300 and not the -1500 at which 'fly' starts, and 100 and not
  // the 0 or the overshoot of 110 in 'pop'.
  expect(tracks[0]!.clips.map(({ props }) => props)).toMatchObject([
    { posX: 300 },
    { scale: 100, opacity: 80 },
  ])
})

// Levels are heard at 0, 9, 10, 15 and 20 s. A level with a start is reached by that start and
// stays, while one with an end too is left again afterwards. A fade to 0 from 10 s lasts until the
// clip ends, so 15 s has 0.5; from 9 s it is shorter, with 2/3 at 10 s and silence by 15 s. A
// value of 0.3 in a keyframe counts as 30 percent, and two low spans that meet at 10 s must not
// rise between them.
test.each<[unknown, number[]]>([
  [{ to: 30, start: 10 }, [1, 1, 0.3, 0.3, 0.3]],
  [{ from: 100, to: 30, start: 10 }, [1, 1, 0.3, 0.3, 0.3]],
  [{ time: 10, value: 0.3 }, [1, 1, 0.3, 0.3, 0.3]],
  [{ from: 30, to: 30, start: 10, end: 15 }, [1, 1, 0.3, 0.3, 1]],
  [{ to: 30, start: 10, end: 15 }, [1, 1, 0.3, 0.3, 1]],
  [{ to: 30, end: 10 }, [0.3, 0.3, 0.3, 1, 1]],
  [{ from: 30, to: 30 }, [0.3, 0.3, 0.3, 0.3, 0.3]],
  [{ to: 0, start: 15 }, [1, 1, 1, 1, 0]],
  [{ to: 0, start: 15, end: 19.8 }, [1, 1, 1, 1, 0]],
  [{ to: 0, start: 18 }, [1, 1, 1, 1, 0]],
  [{ to: 0, start: 9 }, [1, 1, 2 / 3, 0, 0]],
  [{ to: 30, start: 0 }, [0.3, 0.3, 0.3, 0.3, 0.3]],
  [{ to: 0, start: 0 }, [1, 0, 0, 0, 0]],
  [{ from: 100, to: 0 }, [1, 0.55, 0.5, 0.25, 0]],
  [{ from: 100, to: 0, start: 10 }, [1, 1, 1, 0.5, 0]],
  [{ from: 100, to: 0, start: 9 }, [1, 1, 2 / 3, 0, 0]],
  [{ from: 100, to: 0, start: 10, duration: 10 }, [1, 1, 1, 0.5, 0]],
  [{ to: 0, start: 10, duration: 10 }, [1, 1, 1, 0.5, 0]],
  [{ from: 100, to: 20, start: 10, end: 20 }, [1, 1, 1, 0.6, 0.2]],
  [
    [
      { to: 30, start: 8, end: 10 },
      { to: 30, start: 10, end: 16 },
    ],
    [1, 0.3, 0.3, 0.3, 1],
  ],
  [
    [
      { to: 30, start: 8, end: 9 },
      { to: 50, start: 14, end: 16 },
    ],
    [1, 0.3, 1, 0.5, 1],
  ],
])('music that gets the volume %j is heard so', async (value, heard) => {
  const { result, after } = await callTool(
    'update_clip_prop',
    { clipId: 'music', property: 'volume', value },
    film(0),
  )
  expect(result).toMatchObject({ ok: true })
  const levels = [0, 9, 10, 15, 20].map((time) => clipVolumeAt(clipOf(after, 'music'), time))
  // Rounding both sides to three digits lets values such as 2/3 be compared without floating point
  // noise.
  expect(levels.map((level) => level.toFixed(3))).toEqual(heard.map((level) => level.toFixed(3)))
  const times = (clipOf(after, 'music').keyframes?.volume ?? []).map(({ time }) => time)
  // A Set drops repeats but keeps the order, so this holds only if no two volume keyframes share a
  // time. A clip without volume keyframes passes with an empty list.
  expect(times).toEqual([...new Set(times)])
})

/**
 * Full until 4 s, low at 30 from 5 to 10 s, full again from 11 to 18 s, and silent at 20 s.
 * Untouched, the seconds sampled below would give 1, 0.3, 1, 1 and 0.
 */
const drawn = keys([0, 100], [4, 100], [5, 30], [10, 30], [11, 100], [18, 100], [20, 0])

// With duckAmount present, even as 0, the drawn curve survives and a new level multiplies it: 50
// makes the 0.3 at 8 s into 0.15. A fade to 0 from 15 to 20 s is reported as a fadeOut and leaves
// 1 - 2/5 = 0.6 at 17 s. Without duckAmount, the level 20 from 6 s on replaces the later
// keyframes, and the answer names the ones that are gone.
test.each<[ClipProps, unknown, number[], string | undefined]>([
  [{ duckAmount: 0 }, { to: 50, start: 0 }, [0.5, 0.15, 0.5, 0.5, 0], undefined],
  [{ duckAmount: 0 }, { to: 50, start: 6, end: 15 }, [1, 0.15, 0.5, 1, 0], undefined],
  [{ duckAmount: 0 }, { to: 50, start: 6 }, [1, 0.15, 0.5, 0.5, 0], undefined],
  [{ duckAmount: 0 }, { from: 100, to: 0, start: 15, end: 20 }, [1, 0.3, 1, 0.6, 0], 'fadeOut now, of 5s'],
  [{ duckAmount: 0 }, { from: 0, to: 100, duration: 2 }, [0, 0.3, 1, 1, 0], 'fadeIn now, of 2s'],
  [{ duckAmount: 0 }, { to: 100, start: 2, duration: 1 }, [1, 0.3, 1, 1, 0], 'volume is 100 by then already'],
  [{}, { to: 20, start: 6 }, [1, 0.2, 0.2, 0.2, 0.2], 'keyframes at 10s, 11s, 18s are gone'],
])('music with %j that is drawn low gets the volume %j', async (props, value, heard, told) => {
  const song = clip('song', 0, 20, { type: 'audio', props, keyframes: { volume: drawn } })
  const state = project([track('sounds', [song], { type: 'audio' })])
  const call = { clipId: 'song', property: 'volume', value }
  const { result, after } = await callTool('update_clip_prop', call, state)
  expect([0, 8, 14, 17, 20].map((time) => clipVolumeAt(clipOf(after, 'song'), time))).toEqual(heard)
  // An error takes precedence over warnings. If nothing is to be told, `told &&` yields undefined,
  // so the row also demands that there is neither an error nor a warning.
  expect(result.error ?? result.warnings?.join()).toEqual(told && expect.stringContaining(told))
})

// Both rows look at 4 s, one second after the move has ended. Scale heads for the keyframe added
// at 5 s and is halfway from 130 to 110, at 120. Volume has to hold its 30 even though an older
// keyframe at 10 s says 100; a straight line towards that one would already give 40.
test.each([
  ['scale', { from: 100, to: 130, start: 2, duration: 1 }, [], keys([5, 110]), 120],
  ['volume', { from: 100, to: 30, start: 2, duration: 1 }, keys([10, 100], [11, 30]), [], 30],
])('%s goes on from the end of the move %j, whatever follows', async (property, value, known, set, seen) => {
  const type = property === 'volume' ? 'audio' : 'image'
  const one = clip('one', 0, 20, { type, keyframes: { [property]: known } })
  const state = project([track('t', [one], { type: type === 'audio' ? type : 'video' })])
  const { after } = await callTool('update_clip_prop', { clipId: 'one', property, value }, state)
  // The later keyframes are appended after the tool call, which therefore knows nothing of them.
  // They have to come last in time, as the joined list is not sorted here.
  const course = [...clipOf(after, 'one').keyframes![property]!, ...set]
  expect(keyframeValueAt({ course }, 'course', 4, 0)).toBeCloseTo(seen)
})

// The music is at 30 percent first. In these moves 100 stands for that level, so the fade out
// passes 0.3 × 0.6 = 0.18 at 17 s and the fade in ends at 0.3. Other levels are taken literally:
// 50 is heard as 0.5, although that is louder than before, and 10 as 0.1.
test.each<[unknown, number[]]>([
  [{ from: 100, to: 0, start: 15, end: 20 }, [0.3, 0.3, 0.3, 0.18, 0]],
  [keys([15, 100], [20, 0]), [0.3, 0.3, 0.3, 0.18, 0]],
  [{ from: 0, to: 100, start: 0, duration: 2 }, [0, 0.3, 0.3, 0.3, 0.3]],
  [{ from: 0, to: 50, start: 0, duration: 2 }, [0, 0.5, 0.5, 0.5, 0.5]],
  [{ from: 100, to: 10, start: 10, duration: 2 }, [0.3, 0.3, 0.1, 0.1, 0.1]],
])('quiet music never becomes loud by the move %j', async (value, heard) => {
  const call = { clipId: 'music', property: 'volume' }
  const quiet = await callTool('update_clip_prop', { ...call, value: 30 }, film(0))
  const { after } = await callTool('update_clip_prop', { ...call, value }, quiet.after)
  const levels = [0, 8, 14, 17, 20].map((time) => clipVolumeAt(clipOf(after, 'music'), time))
  expect(levels.map((level) => Number(level.toFixed(3)))).toEqual(heard)
})

// The volume of 50 means the music without speech, so under speech it is 0.5 × 0.3 = 0.15. In the
// second row speech covers the whole song, and no second is left at which the plain level could be
// heard.
test.each([
  ['a while', 5, 5, [0.5, 0.15, 0.5], [0.5, 0.05, 0.5]],
  ['all the time', 0, 20, [0.15, 0.15, 0.15], [0.05, 0.05, 0.05]],
])(
  'music under speech for %s becomes quieter when it is set so, and stays so',
  async (_, start, length, once, lower) => {
    const state = project([
      track('film', [clip('talk', start, length)]),
      track('sounds', [clip('song', 0, 20, { type: 'audio' })], { type: 'audio' }),
    ])
    const duck = { dialog_track_id: 'film', music_track_id: 'sounds' }
    const first = await callTool('apply_ducking', duck, state)
    const call = { clipId: 'song', property: 'volume', value: 50 }
    const quiet = await callTool('update_clip_prop', call, first.after)
    // Ducking again has to replace the first ducking, not add to it: -20 dB is a factor of 0.1,
    // giving 0.5 × 0.1 = 0.05. With both in force it would be 0.015.
    const { after, result } = await callTool('apply_ducking', { ...duck, amount_db: -20 }, quiet.after)
    const heardIn = (film: EditorState) =>
      [0, 7, 15].map((time) => Number(clipVolumeAt(clipOf(film, 'song'), time).toFixed(2)))
    expect([quiet.after, after].map(heardIn)).toEqual([once, lower])
    expect(result.warnings).toBeUndefined()
  },
)

// Speech lasts from 10 to 15 s, so only the sample at 12 s is ducked, to 0.3 of what the move
// gives there. The slope from 8 to 16 s is at 75 percent by then, and 0.75 × 0.3 = 0.225 appears
// as 0.22. At 9 s it has lost an eighth of its 50 points, which gives 0.94.
test.each<[object[], number[]]>([
  [[{ to: 50, start: 5, duration: 1 }], [1, 0.5, 0.5, 0.15, 0.5]],
  [[{ from: 100, to: 50, start: 5, end: 6 }], [1, 0.5, 0.5, 0.15, 0.5]],
  [[{ from: 100, to: 50, start: 8, end: 16 }], [1, 1, 0.94, 0.22, 0.5]],
  [
    [
      { to: 20, start: 5 },
      { to: 100, start: 8 },
    ],
    [1, 0.2, 1, 0.3, 1],
  ],
  [
    [
      { from: 100, to: 20, start: 5, duration: 1 },
      { from: 20, to: 100, start: 8, duration: 1 },
    ],
    [1, 0.2, 1, 0.3, 1],
  ],
])('music gives way to speech as before after the moves %j', async (value, heard) => {
  const state = project([
    track('film', [clip('talk', 10, 5)]),
    track('sounds', [clip('song', 0, 20, { type: 'audio' })], { type: 'audio' }),
  ])
  const duck = { dialog_track_id: 'film', music_track_id: 'sounds' }
  const low = await callTool('apply_ducking', duck, state)
  const call = { clipId: 'song', property: 'volume', value }
  // The move is made on music that is ducked already, so the tool has to keep the ducking apart
  // from the level it sets.
  const { after } = await callTool('update_clip_prop', call, low.after)
  const levels = [4, 7, 9, 12, 18].map((time) => clipVolumeAt(clipOf(after, 'song'), time))
  expect(levels.map((level) => Number(level.toFixed(2)))).toEqual(heard)
})

test('the assistant hears at which second of the film music that begins later becomes quieter', async () => {
  const state = project([track('sounds', [clip('song', 3, 20, { type: 'audio' })], { type: 'audio' })])
  const call = { clipId: 'song', property: 'volume', value: { to: 30, start: 10 } }
  const { result } = await callTool('update_clip_prop', call, state)
  // The start of 10 counts within the song, which begins at 3 s, hence 13 s of the film. The list
  // has exactly one entry, so a further warning would fail the test.
  expect(result.warnings).toEqual([expect.stringContaining('10s there is 13s of the film')])
})

// Without a `from`, the move starts at the size that the running zoom has reached: 100 + 30 × 5/15
// = 110 at 5 s. The zoom before it stays as it was, with 109 at 4.5 s.
test('a picture that grows already goes on from the size that it has by then', async () => {
  const value = { to: 150, start: 5, duration: 1 }
  const { after } = await callTool('update_clip_prop', { clipId: 'photo', property: 'scale', value }, film(0))
  const seen = [0, 4.5, 5, 6].map((time) => keyframeValueAt(clipOf(after, 'photo').keyframes, 'scale', time))
  expect(seen).toEqual([100, 109, 110, 150])
})

// The title rests at 300. Landing at 0 moves it for good, so the answer names the old position;
// landing at 300 changes nothing lasting and brings no warning.
test.each([
  [0, [expect.stringContaining('posX was 300 before')]],
  [300, undefined],
])('a title at the right that flies in to %s says whether it lands where it was', async (to, warnings) => {
  const titles = track('titles', [clip('right', 0, 4, { type: 'text', props: { text: 'Hallo', posX: 300 } })])
  const keyframes = [{ property: 'posX', from: -1500, to, start: 0, duration: 1 }]
  const { result } = await callTool('animate_text', { clipId: 'right', keyframes }, project([titles]))
  expect(result.warnings).toEqual(warnings)
})

// The title lasts from 3 to 8 s of the film, and a start may count in either time. A fade in at 3
// is read as film time and runs over the first second of the clip, whereas one at 1 is read as
// clip time. The fade out at 4 is clip time too, covering the last second; as film time it would
// have hidden the title by 2 s.
test.each<[object, number[]]>([
  [{ from: 0, to: 100, start: 3 }, [0, 100, 100, 100]],
  [{ from: 0, to: 100, start: 3, duration: undefined, end: 4 }, [0, 100, 100, 100]],
  [{ from: 0, to: 100, start: 1 }, [0, 0, 100, 100]],
  [{ from: 100, to: 0, start: 4 }, [100, 100, 100, 0]],
])('a title at 3 s of the film that fades by %j is seen as it was meant', async (fade, seen) => {
  const title = clip('late', 3, 5, { type: 'text', props: { text: 'Hallo' } })
  // The spread comes last, so a row with `duration: undefined` overrides the 1 and leaves only its
  // `end` to set the length.
  const keyframes = [{ property: 'opacity', duration: 1, ...fade }]
  const state = project([track('titles', [title])])
  const { result, after } = await callTool('animate_text', { clipId: 'late', keyframes }, state)
  // Told of its time, a model would send the fade once more, and the title would come back between the two.
  expect(result.warnings).toBeUndefined()
  const opacity = (time: number) => keyframeValueAt(clipOf(after, 'late').keyframes, 'opacity', time)
  expect([0, 1, 2, 5].map(opacity)).toEqual(seen)
})

// The first song fills 4 s. If its file is no longer than that, nothing is left to play on behind
// the cut, and the note says that the cut stays hard. With 9 s there is sound left and no note.
test.each([
  ['whole songs', 4, 'stays hard'],
  ['songs that go on behind the cut', 9, undefined],
])('between %s of %d s the assistant hears whether a crossfade can be heard', async (_, duration, told) => {
  const media = [{ id: 'm', name: 'Lied', type: 'audio' as const, duration }]
  const songs = [clip('a', 0, 4, { type: 'audio' }), clip('b', 4, 4, { type: 'audio' })]
  const film = project([track('songs', songs, { type: 'audio' })], { media })
  const set = { clipId: 'b', direction: 'in', kind: 'crossfade', duration: 2 }
  const { after, result } = await callTool('set_transition', set, film)
  // The crossfade is stored in both cases; only the note differs.
  expect(clipOf(after, 'b').crossfadeIn).toMatchObject({ linkedClipId: 'a', duration: 2 })
  expect(result.note).toEqual(told && expect.stringContaining(told))
})

test('a shape that slides and fades in at 3 s of the film does both at once', async () => {
  const animations = [
    { property: 'x', from: -400, to: 200, start: 3, end: 4 },
    { property: 'opacity', from: 0, to: 100, start: 3, duration: 1 },
    { property: 'rotation', from: 0, to: 90, start: 4, end: 5 },
  ]
  const shapes = [
    { shapeType: 'rectangle', x: 200, y: 300, w: 400, h: 200, start: 3, duration: 6, animations },
  ]
  const { result, after } = await callTool('add_shapes', { shapes }, film(0))
  const { keyframes } = clipOf(after, (result.ids as string[])[0]!)
  // The call says `x`, but the keyframes are stored under `posX`.
  const times = ['posX', 'opacity', 'rotation'].map((name) => keyframes![name]!.map(({ time }) => time))
  // Position and opacity start at 3, when the shape appears, and move to 0 in clip time. The
  // rotation from 4 to 5 keeps its times as they are, since it also fits into the 6 s of the
  // shape; shifted it would be 1 to 2.
  expect(times).toEqual([
    [0, 1],
    [0, 1],
    [4, 5],
  ])
})

// A second call that repeats a move at another time corrects the first instead of adding to it: a
// drop at 5 s sent again for 12 s leaves 10 s at 100. An opposite move continues the first.
// Growing from 100 to 130 and then shrinking from 10 s on squeezes the growth into the first 10 s,
// hence 112 at 4 s, 130 at 10 s and 112 again at 16 s. Several moves in one list all stay, like
// the three pulses in the last row.
test.each<[string, string, object, object, number[]]>([
  ['song', 'volume', { to: 30, start: 5 }, { to: 30, start: 12 }, [100, 100, 30, 30]],
  ['song', 'volume', { to: 30, start: 12 }, { to: 30, start: 5 }, [100, 30, 30, 30]],
  ['song', 'volume', { to: 30, start: 3 }, { to: 30, start: 3, end: 8 }, [30, 100, 100, 100]],
  ['song', 'volume', { to: 30, start: 3, end: 18 }, { to: 30, start: 3, end: 12 }, [30, 30, 100, 100]],
  ['song', 'volume', { to: 30, end: 18 }, { to: 30, end: 8 }, [30, 100, 100, 100]],
  ['song', 'volume', { from: 100, to: 0, start: 3 }, { from: 100, to: 0, start: 7 }, [100, 0, 0, 0]],
  ['song', 'volume', { from: 100, to: 0, start: 3 }, { from: 100, to: 0, start: 15 }, [100, 100, 80, 0]],
  [
    'title',
    'opacity',
    { from: 100, to: 0, start: 5, end: 6 },
    { from: 100, to: 0, start: 12, end: 13 },
    [100, 100, 0, 0],
  ],
  [
    'title',
    'opacity',
    { from: 100, to: 0, start: 12, end: 13 },
    { from: 100, to: 0, start: 5, end: 6 },
    [100, 0, 0, 0],
  ],
  ['title', 'scale', { from: 100, to: 150 }, { from: 100, to: 150, start: 10 }, [100, 100, 130, 150]],
  [
    'title',
    'scale',
    { from: 100, to: 150 },
    { from: 100, to: 120, start: 10, end: 15 },
    [100, 100, 120, 120],
  ],
  ['title', 'scale', { from: 100, to: 130 }, { from: 130, to: 100, start: 10 }, [112, 130, 112, 100]],
  [
    'title',
    'scale',
    { from: 0, to: 100, end: 1 },
    [3, 9, 15].map((start) => ({ from: 120, to: 100, start, duration: 1 })),
    [100, 100, 100, 100],
  ],
])(
  '%s whose %s changes by %j, and then by %j, is seen as it was meant',
  async (id, property, first, then, seen) => {
    const state = project([
      track('titles', [clip('title', 0, 20, { type: 'text', props: { text: 'Hallo' } })]),
      track('sounds', [clip('song', 0, 20, { type: 'audio' })], { type: 'audio' }),
    ])
    const earlier = await callTool('update_clip_prop', { clipId: id, property, value: first }, state)
    const call = { clipId: id, property, value: then }
    const { after } = await callTool('update_clip_prop', call, earlier.after)
    const made = clipOf(after, id)
    // Volume is read through clipVolumeAt, which gives a fraction, and is brought to percent so
    // that both kinds of property fit one table.
    const at = (time: number) =>
      property === 'volume' ? 100 * clipVolumeAt(made, time) : keyframeValueAt(made.keyframes, property, time)
    expect([4, 10, 16, 20].map(at)).toEqual(seen)
  },
)

// The opacity has to drop at 3 s and not glide there: a straight line from 100 at the start would
// leave only about 3 at 2.9 s.
test('a title that gets one keyframe is as it was until then', async () => {
  const keyframes = [{ property: 'opacity', time: 3, value: 0 }]
  const { after } = await callTool('animate_text', { clipId: 'fly', keyframes }, film(0))
  const seen = [0, 2.9, 3].map((time) => keyframeValueAt(clipOf(after, 'fly').keyframes, 'opacity', time))
  expect(seen).toEqual([100, 100, 0])
})

test('a picture is heard quieter at its own moments, also where its sound begins before it', async () => {
  const state = interview(2)
  const call = { clipId: 'p1', property: 'volume', value: { to: 30, start: 2, end: 3 } }
  const { after } = await callTool('update_clip_prop', call, state)
  const sound = clipOf(after, 'p1-camera')
  const { start } = clipOf(after, 'p1')
  // The test depends on this gap. If sound and picture began together, the times of the two clips
  // would be equal and a missing conversion would go unnoticed.
  expect(sound.start).toBeLessThan(start)
  // The moments count from the start of the picture, so each is turned into film time and then
  // into time within the sound clip. The samples at 1.4 and 3.6 s lie just outside the half-second
  // ramps around the quiet span.
  const levels = [1.4, 2, 3, 3.6].map((time) => clipVolumeAt(sound, start + time - sound.start))
  expect(levels.map((level) => level.toFixed(2))).toEqual(['1.00', '0.30', '0.30', '1.00'])
  // Whoever wants that to begin later means what is there.
  const { result } = await callTool('list_state', {}, after)
  const { tracks } = result.state as { tracks: { clips: { id: string; moves?: object[] }[] }[] }
  const told = tracks.flatMap(({ clips }) => clips).find(({ id }) => id === 'p1')
  // The moves are listed at the picture, in its own time, although the sound clip carries the
  // change. The quiet span from 2 to 3 s shows up as two ramps, down from 1.5 to 2 s and up from 3
  // to 3.5 s.
  expect(told?.moves).toMatchObject([
    { property: 'volume', from: 100, to: 30, start: 1.5, duration: 0.5 },
    { property: 'volume', from: 30, to: 100, start: 3, duration: 0.5 },
  ])
})

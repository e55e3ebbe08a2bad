/*
 * Calls the agent's tools by name on small films and checks both what the model is told (ok,
 * error, note, warnings) and the state that comes out. Many tests are tables, with a call and its
 * expected outcome in each row, run on a fresh copy of one sample film; others build just the
 * tracks they need. Where a test takes several steps, the state after one call is the input of the
 * next. Times are in seconds, and tracks are listed from the top of the picture downwards.
 */
import { expect, test } from 'vitest'
import { interview } from '@/common/editing/anyInterview/film'
import { clip, clipOf, layout, project, run, take, track } from '@/common/editing/testing'
import {
  createEditorState,
  type EditorState,
  findClip,
  type MediaItem,
  ROOT_BIN_ID,
  type TimelineTrack,
} from '@/common/project'
import { textOf } from '@/common/text'
import { callTool } from '../testing'
import type { ToolInput } from '../types'

/**
 * The lengths matter further down: 90s of the 60s song are refused, and the photo has no length of
 * its own. Ids and names differ, so that rows can ask for "Foto" or "lied" and see whether the
 * medium is found by its name too.
 */
const media: MediaItem[] = [
  { id: 'm', name: 'Film', type: 'video', duration: 20, url: 'local-media://film.mp4' },
  { id: 'p', name: 'Foto', type: 'image', url: 'local-media://foto.jpg' },
  { id: 's', name: 'Lied', type: 'audio', duration: 60, url: 'local-media://lied.mp3' },
]

/**
 * Turns pairs into linear keyframes: keys([0, 100], [4, 150]) gives value 100 at 0 and 150 at 4.
 * Times are taken as they are, so a test can also hand in times of the film where those of the
 * clip are expected.
 */
const keys = (...values: [time: number, value: number][]) =>
  values.map(([time, value]) => ({ time, value, easing: 'linear' as const }))

/** A film with a bit of everything, where the playhead stands in its first clip. */
const film = (): EditorState =>
  project(
    [
      track(
        'titles',
        [
          clip('title', 4, 2, {
            type: 'text',
            title: 'Hallo',
            props: { text: 'Hallo', textEffect: 'gradient-gold' },
          }),
          clip('typed', 8, 2, {
            type: 'text',
            props: { text: 'Ja' },
            animation: { in: { presetId: 'fade-in', durationMs: 500 } },
            sourceTextKeyframes: [
              { time: 0, value: 'J' },
              { time: 1, value: 'Ja' },
            ],
          }),
        ],
        { type: 'text' },
      ),
      track('t1', [
        clip('a', 0, 6, { mediaId: 'm', keyframes: { scale: keys([0, 100], [4, 150]) } }),
        clip('b', 6, 4, { mediaId: 'm' }),
      ]),
      track('top', [clip('ground', 0, 5, { type: 'solid' })]),
      track('voice', [clip('sound', 0, 6, { type: 'audio', mediaId: 'm' })], { type: 'audio' }),
      track(
        'music',
        [
          clip('song', 0, 5, {
            type: 'audio',
            mediaId: 's',
            audio: { volume: 80 },
            keyframes: { volume: keys([0, 80], [1, 20], [3, 80]) },
          }),
          clip('next', 5, 5, { type: 'audio', mediaId: 's', audio: { volume: 80 } }),
        ],
        { type: 'audio', name: 'Musik' },
      ),
    ],
    {
      media,
      linkedPairs: [{ id1: 'a', id2: 'sound', videoClipId: 'a', audioClipId: 'sound' }],
      playheadPosition: 1,
    },
  )

// Each row has a tool, its input, the clip to look at and what that clip must contain. The clip is
// not always the one that was called: muting the picture a has to show up at its linked sound. A
// single value scales existing keyframes by one factor, so scale 50 turns 100 and 150 into 50 and
// 75, and volume 40 turns 80, 20, 80 into 40, 10, 40. Values beyond the range end at its limit, as
// volume 1000 does at 200.
test.each<[string, ToolInput, string, object]>([
  [
    'update_clip_prop',
    { clipId: 'next', property: 'volume', value: '20%' },
    'next',
    { audio: { volume: 20 } },
  ],
  ['update_clip_prop', { clipId: 'next', property: 'volume', value: 0.5 }, 'next', { audio: { volume: 50 } }],
  ['update_clip_prop', { clipId: 'a', property: 'muted', value: 'ja' }, 'sound', { audio: { muted: true } }],
  ['set_audio_role', { clip_id: 'a', role: 'Sprache' }, 'sound', { props: { isSpeech: true } }],
  [
    'set_transition',
    { clipId: 'b', direction: 'in', kind: 'weiche Blende' },
    'b',
    { transitionIn: { type: 'crossfade' } },
  ],
  [
    'update_clip_prop',
    { clipId: 'ground', property: 'color', value: 'blau' },
    'ground',
    { props: { solidColor: '#0000ff' } },
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'color', value: 'rot' },
    'title',
    { props: { color: '#ff0000', textEffect: null } },
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'title', value: 'Neu' },
    'title',
    { props: { text: 'Neu' } },
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'outline', value: 'schwarz' },
    'title',
    { props: { outlineColor: '#000000' } },
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'background', value: 'rot' },
    'title',
    { props: { bgBoxEnabled: true, bgBoxColor: '#ff0000', bgBoxOpacity: 100 } },
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'backgroundColor', value: 'none' },
    'title',
    { props: { bgBoxEnabled: false } },
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'textEffect', value: 'none' },
    'title',
    { props: { textEffect: '' } },
  ],
  ['update_clip_prop', { clipId: 'b', property: 'flipH', value: 'false' }, 'b', { props: { flipH: false } }],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'italic', value: true },
    'title',
    { props: { fontStyle: 'italic' } },
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'font', value: 'montserrat' },
    'title',
    { props: { fontFamily: 'Montserrat' } },
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'font', value: 'Anton' },
    'title',
    { props: { fontFamily: 'Anton' } },
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'underline', value: 'ja' },
    'title',
    { props: { textDecoration: 'underline' } },
  ],
  [
    'update_clip_prop',
    { clipId: 'a', property: 'scale', value: 50 },
    'a',
    {
      keyframes: {
        scale: [
          { time: 0, value: 50 },
          { time: 4, value: 75 },
        ],
      },
    },
  ],
  [
    'update_clip_prop',
    { clipId: 'a', property: 'scale', value: { from: 120, to: 120 } },
    'a',
    { props: { scale: 120 }, keyframes: { scale: [] } },
  ],
  [
    'update_clip_prop',
    { clipId: 'song', property: 'volume', value: 40 },
    'song',
    { keyframes: { volume: [{ value: 40 }, { value: 10 }, { value: 40 }] } },
  ],
  [
    'update_clip_prop',
    { clipId: 'b', property: 'scale', value: { from: 1, to: 1.3 } },
    'b',
    {
      keyframes: {
        scale: [
          { time: 0, value: 100 },
          { time: 4, value: 130 },
        ],
      },
    },
  ],
  [
    'update_clip_prop',
    { clipId: 'b', property: 'zoom', value: '[{"time": 1, "value": 100}, {"time": 2, "value": 150}]' },
    'b',
    { keyframes: { scale: [{ time: 1 }, { time: 2, value: 150 }] } },
  ],
  [
    'set_transition',
    { clipId: 'song', direction: 'out', kind: 'Kreuzblende', duration: 2 },
    'next',
    { crossfadeIn: { duration: 2, linkedClipId: 'song' } },
  ],
  [
    'set_transition',
    { clipId: 'a', direction: 'out', kind: 'wipe', duration: 1 },
    'a',
    { transitionOut: { type: 'wipe-left' } },
  ],
  [
    'set_transition',
    { clipId: 'a', direction: 'out', kind: 'Kreuzblende', duration: 1 },
    'a',
    { transitionOut: { duration: 0.5 } },
  ],
  [
    'set_transition',
    { clipId: 'a', direction: 'out', kind: 'fade' },
    'b',
    { transitionIn: { type: 'fade', duration: 0.5 } },
  ],
  ['delete_clip', { clipId: 'ground', forceRipple: 'nein' }, 'b', { start: 6 }],
  [
    'update_clip_prop',
    { clipId: 'b', property: 'bgBlur', value: true },
    'b',
    { props: { bgBlur: { enabled: true } } },
  ],
  ['text_preset', { clipId: 'typed', in: 'none' }, 'typed', { animation: { in: null } }],
  ['update_clip_prop', { clipId: 'b', property: 'opacity', value: 500 }, 'b', { props: { opacity: 100 } }],
  ['update_clip_prop', { clipId: 'next', property: 'pan', value: -1 }, 'next', { audio: { pan: -100 } }],
  [
    'update_clip_prop',
    { clipId: 'next', property: 'volume', value: 1000 },
    'next',
    { audio: { volume: 200 } },
  ],
  [
    'animate_text',
    { clipId: 'title', keyframes: [{ property: 'opacity', from: '0%', to: '100%', duration: '800 ms' }] },
    'title',
    {
      keyframes: {
        opacity: [
          { time: 0, value: 0 },
          { time: 0.8, value: 100 },
        ],
      },
    },
  ],
  [
    'trim_clip',
    { clipId: 'song', newStart: 2, newDuration: 3 },
    'song',
    { start: 2, inPoint: 2, outPoint: 5 },
  ],
  [
    'set_color',
    { clip_id: 'b', saturation: -0.3 },
    'b',
    { props: { simpleColor: { adjust: { color: { richness: -30 } } } } },
  ],
  [
    'apply_effect',
    { clip_id: 'b', effect_id: 'colorKey', params: { 'Key-Farbe': 'blau', tolerance: '0,5' } },
    'b',
    { effectInstances: [{ params: { keyColor: '#0000ff', tolerance: 50 } }] },
  ],
  [
    'apply_effect',
    { clip_id: 'b', effect_id: 'Gaußscher Weichzeichner' },
    'b',
    { effectInstances: [{ effectId: 'gaussianBlur' }] },
  ],
  [
    'apply_effect',
    { clip_id: 'b', effect_id: 'grayscale', params: { amount: 100 } },
    'b',
    { effectInstances: [{ params: { amount: -100 } }] },
  ],
])('%s %j is done where the film reads it', async (name, input, id, wanted) => {
  // Every row gets its own film, so no row depends on what another one changed.
  const { result, after } = await callTool(name, input, film())
  expect(result).toMatchObject({ ok: true })
  // toMatchObject ignores further fields of the clip, but a list must have the same length. So
  // `scale: []` proves that the keyframes are gone, and three volume entries prove that none was
  // added.
  expect(clipOf(after, id)).toMatchObject(wanted)
})

// What a model may write for a clip, and what has to become of it. "0:20" is read as 20, start 20
// with end 24 gives a duration of 4, and points 5 to 8 in the medium give 3. Without a length, a
// clip lasts until the film ends at 10: music from 2 gets 8, a text from 7 gets 3. A text at 10
// has no film left over it and gets 5. The photo stays an image even where the call says video.
test.each<[ToolInput, object]>([
  [
    { type: 'Solid', color: 'blue', start: 20 },
    { type: 'solid', props: { solidColor: '#0000ff' } },
  ],
  [
    { text: 'Hi', color: '#ff0000', fontSize: '90', start: '0:20' },
    { start: 20, props: { color: '#ff0000', fontSize: 90 } },
  ],
  [
    { mediaId: 'p', type: 'video', start: 20, end: 24 },
    { type: 'image', duration: 4 },
  ],
  [
    { type: 'shape', start: 20, props: { shape: { shapeType: 'star' }, opacity: '50%' } },
    { props: { shape: { shapeType: 'star' }, opacity: 50 } },
  ],
  [
    { mediaId: 'Foto', start: 20 },
    { type: 'image', mediaId: 'p' },
  ],
  [
    { mediaId: 'm', start: 20, inPoint: 5, outPoint: 8 },
    { duration: 3, inPoint: 5, outPoint: 8 },
  ],
  [
    { mediaId: 'lied', start: 2 },
    { type: 'audio', mediaId: 's' },
  ],
  [
    { type: 'sticker', text: '🔥', start: 2 },
    { type: 'sticker', props: { emoji: '🔥' } },
  ],
  [
    { mediaId: 's', start: 2 },
    { type: 'audio', duration: 8 },
  ],
  [
    { text: 'Hi', start: 20, animation: { in: { preset: 'fade', duration: 1 } } },
    { animation: { in: { durationMs: 1000 } } },
  ],
  [{ text: 'Ende', start: 7 }, { duration: 3 }],
  [{ text: 'Ende', start: 10 }, { duration: 5 }],
  [
    { mediaId: 's', start: 20, duration: 3, volume: 30 },
    { type: 'audio', audio: { volume: 30 } },
  ],
])('add_clip understands %j', async (given, wanted) => {
  const { result, after } = await callTool('add_clip', { clip: given }, film())
  expect(result).toMatchObject({ ok: true })
  // The id is made by the tool, so the new clip can be found by the answer alone.
  expect(clipOf(after, result.clipId as string)).toMatchObject(wanted)
})

// Calls that must fail, each with a part of the message that shows the model another way. Relative
// values are answered with the wording to use instead: "+20%" becomes 120 percent, and "-12 dB"
// becomes 25.1 percent, since 10 to the power of -12/20 is 0.251. "+10" for the font size would
// make 58, so the title is taken to have 48 although the sample film sets no size.
test.each<[string, ToolInput, string]>([
  ['update_clip_prop', { clipId: 'a', property: 'brightness', value: 20 }, 'use set_color with exposure'],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'fadeIn', value: 1 },
    'use set_transition with direction in',
  ],
  ['update_clip_prop', { clipId: 'title', property: 'posX', value: '10%' }, 'must be a number in px'],
  [
    'update_clip_prop',
    { clipId: 'next', property: 'volume', value: '+20%' },
    '120 percent of what it is now',
  ],
  ['update_clip_prop', { clipId: 'next', property: 'volume', value: '-20%' }, '80 percent of what it is now'],
  ['update_clip_prop', { clipId: 'a', property: 'reverse', value: true }, 'Geschwindigkeit › Rückwärts'],
  [
    'update_clip_prop',
    { clipId: 'a', property: 'fontSize', value: 20 },
    'a video clip has no property fontSize',
  ],
  [
    'update_clip_prop',
    { clipId: 'title', property: 'color', value: 'bunt' },
    'must be a colour such as #ff8800',
  ],
  ['add_clip', { clip: { type: 'caption', start: 1, duration: 2 } }, 'clip.type must be one of video'],
  ['add_clip', { clip: { mediaId: 's', start: 20, duration: 90 } }, 'a medium that is 60s long'],
  ['add_clip', { clip: { mediaId: 'm', start: 20, speed: 2 } }, 'use set_speed'],
  ['move_clip', { clipId: 'title', start: 1, trackId: 'Musik' }, 'neither seen nor heard on track music'],
  ['move_clip', { clipId: 'a', start: 5 }, 'stays at 0s: 5s is taken'],
  ['move_clip', { clipId: 'title', start: 1, trackId: 't1', withLater: true }, 'leave trackId out'],
  ['animate_text', { clipId: 'b', keyframes: [{ property: 'scale', to: 150 }] }, 'by update_clip_prop'],
  ['update_clip_prop', { clipId: 'song', property: 'animation', value: 'fade-in' }, 'fadeIn and fadeOut'],
  ['update_clip_prop', { clipId: 'b', property: 'scale', value: { to: 150, start: 6 } }, 'its own start'],
  [
    'update_clip_prop',
    { clipId: 'next', property: 'volume', value: { to: 30, start: 3, end: 1 } },
    'end 1s lies before start 3s',
  ],
  [
    'update_clip_prop',
    { clipId: 'next', property: 'pan', value: { to: 0 } },
    'rotation, volume can change over time',
  ],
  [
    'animate_text',
    { clipId: 'title', keyframes: [{ property: 'opacity', from: 0, to: 100, start: 5 }] },
    'times count from its own start',
  ],
  [
    'animate_text',
    { clipId: 'title', text_over_time: [{ at: 4, text: 'Jetzt' }] },
    'times count from its own start',
  ],
  ['animate_text', { clipId: 'title', count: { from: 0, to: 9, start: 4 } }, 'count: start 4s lies behind'],
  [
    'animate_text',
    { clipId: 'title', keyframes: [{ property: 'posX', from: '-100%', to: 0 }] },
    'from must be a number',
  ],
  ['update_clip_prop', { clipId: 'b', property: 'posX', value: { from: '-50%' } }, 'from must be a number'],
  [
    'update_clip_prop',
    { clipId: 'next', property: 'volume', value: { to: '-12 dB', start: 1 } },
    '25.1 percent of what it is now',
  ],
  [
    'apply_ducking',
    { dialog_track_id: 'voice', music_track_id: 'Musik', amount_db: '50%' },
    'amount_db is no percentage',
  ],
  [
    'apply_effect',
    { clip_id: 'b', effect_id: 'gaussianBlur', params: { radius: '50%' } },
    'from 0 to 100 in px',
  ],
  ['add_clip', { clip: { type: 'text', start: 20 } }, 'missing: clip.text'],
  ['add_clip', { clip: { type: 'sticker', start: 20 } }, 'missing: clip.emoji'],
  ['add_clip', { clip: { type: 'shape', start: 20, shapeType: 'circle' } }, 'use add_shapes'],
  ['add_clip', { clip: { type: 'image', url: '/home/ada/foto.png', start: 20 } }, 'import_media brings'],
  ['update_clip_prop', { clipId: 'music', property: 'volume', value: 20 }, 'set_track_audio changes'],
  ['update_clip_prop', { clipId: 'title', property: 'fontSize', value: 0 }, 'a number from 8 to'],
  ['update_clip_prop', { clipId: 'title', property: 'fontWeight', value: 300 }, 'must be one of 400,500'],
  ['trim_clip', { clipId: 'title' }, 'move_clip gives it another place'],
  ['set_playhead', { time: 99 }, 'the film ends at 10s'],
  ['update_clip_prop', { clipId: 'title', property: 'fontSize', value: '+10' }, '+10 would make it 58'],
  ['set_speed', { clip_id: 'b', rate: -1 }, 'only the user plays backwards'],
  ['set_speed', { clip_id: 'b', rate: 0 }, 'rate must be more than 0'],
  ['set_speed', { clip_id: 'b', rate: 50 }, 'percent are written as "50%"'],
  ['apply_ducking', { dialog_track_id: 'titles', music_track_id: 'Musik' }, 'no (unmuted) clips'],
  [
    'set_color',
    { clip_id: 'b', brightness: 20 },
    'brightness is unknown here — known are clip_id, temperature',
  ],
  ['update_shape', { id: 'title', w: 20 }, 'no shape — use update_clip_prop or animate_text'],
  [
    'set_transition',
    { clipId: 'a', direction: 'out', kind: 'Sternenregen', duration: 1 },
    'kind must be one of fade',
  ],
])('%s %j is refused with the way', async (name, input, error) => {
  // The state after the call is not needed here, as the length of the history tells whether
  // something was changed.
  const { result, history } = await callTool(name, input, film())
  expect(result).toMatchObject({ ok: false, error: expect.stringContaining(error) })
  // The one entry is the state at the beginning. A refused call must add none, or the user could
  // undo a step that did nothing.
  expect(history.historyStack).toHaveLength(1)
})

// The song would overwrite from 0, where the sound of a lies from 0 to 6 on the track voice. With
// audio sent to that track the call is refused and names the clip; without it the song finds
// another place.
test("music deletes no film's own sound, also where the source monitor is patched to that track", async () => {
  const input = { media_id: 's', mode: 'overwrite', timeline_time: 0 }
  // Sends what is inserted as audio to the track voice, as the user may have set it in the editor.
  const patched = { ...film(), trackTargets: { video: null, audio: 'voice' } }
  const { result } = await callTool('insert_from_source', input, patched)
  expect(result.error).toContain("film's own sound there (sound)")
  const { result: placed, after } = await callTool('insert_from_source', input, film())
  // The whole clip is compared, so neither its place nor its length may have changed.
  expect(clipOf(after, 'sound')).toEqual(clipOf(film(), 'sound'))
  // The tracks named in the answer must exist in the new state, since the model will use them in
  // later calls.
  expect(after.tracks.map(({ id }) => id)).toEqual(expect.arrayContaining(placed.tracks as string[]))
})

// The second value is where b starts afterwards. Without a ripple it stays at 6 and leaves a gap;
// with forceRipple it moves up by the 6s of a and starts at 0.
test.each([
  [{}, 6],
  [{ forceRipple: true }, 0],
])('a film that is deleted with %j takes its own sound along', async (how, start) => {
  const { result, after, history } = await callTool('delete_clip', { clipId: 'a', ...how }, film())
  expect(result).toMatchObject({ ok: true, withSounds: ['sound'] })
  // The ids of all tracks are searched, so the sound cannot have slipped onto another track
  // either.
  expect(after.tracks.flatMap(({ clips }) => clips.map(({ id }) => id))).not.toContain('sound')
  expect(clipOf(after, 'b').start).toBe(start)
  // A single undo has to bring back both picture and sound, which shows that they were deleted as
  // one step. The sample film is built anew with the same content, so it can serve as the expected
  // state.
  history.undo()
  expect(history.getState().tracks).toEqual(film().tracks)
})

test('a locked sound that stays without its picture is told', async () => {
  const { tracks } = film()
  // Only the track with the sound is locked. The picture can still be deleted, and then its sound
  // goes on without it, which the model has to hear about.
  const locked = tracks.map((one) => ({ ...one, locked: one.id === 'voice' }))
  const { result } = await callTool('delete_clip', { clipId: 'a' }, { ...film(), tracks: locked })
  expect(result.warnings).toContain('locked, so still heard without its picture: sound')
})

test('a hole in the main track is told, with what closes it', async () => {
  // Three clips without gaps: a from 0 to 6, b to 10 and c to 12. Without a there is nothing to
  // see for the first 6s.
  const clips = [clip('a', 0, 6), clip('b', 6, 4), clip('c', 10, 2)]
  const row = project([track('main', clips, { isMainTrack: true })])
  const { result, after } = await callTool('delete_clip', { clipId: 'a' }, row)
  expect(result.note).toContain('6s without a picture are left there — move_clip the next clip to 0s')
  // Continues on the state with the hole and does what the note advised. c comes along although it
  // was not named: both move by 6, so it goes from 10 to 4.
  const closed = await callTool('move_clip', { clipId: 'b', start: 0 }, after)
  expect(closed.after.tracks[0]!.clips.map(({ id, start }) => [id, start])).toEqual([
    ['b', 0],
    ['c', 4],
  ])
})

// The wanted start counts in the row without the moved clip. Without a that is b 0–4 and c 4–6, so
// 4 puts a between them, and 6 puts it last. A start of 20 lies behind the end and gives the same
// row as 6, without a gap.
test.each([
  ['a', 4, 'b 0–4, a 4–10, c 10–12'],
  ['a', 6, 'b 0–4, c 4–6, a 6–12'],
  ['a', 20, 'b 0–4, c 4–6, a 6–12'],
  ['c', 0, 'c 0–2, a 2–8, b 8–12'],
  ['c', 6, 'a 0–6, c 6–8, b 8–12'],
  ['b', 10, 'a 0–6, c 6–8, b 8–12'],
])('%s of three clips in a row is moved to %ss', async (clipId, start, row) => {
  const clips = [clip('a', 0, 6), clip('b', 6, 4), clip('c', 10, 2)]
  const { after } = await callTool(
    'move_clip',
    { clipId, start },
    project([track('main', clips, { isMainTrack: true })]),
  )
  // layout writes a track as ids with start and end, which checks order, places and lengths in one
  // comparison.
  expect(layout(after, 'main')).toBe(row)
})

// The texts after the input are the warnings that are expected, in their order. With a at half
// speed the film lasts 12 + 4 = 16s while the song still ends at 10. A photo at 15 leaves 5s of
// black behind the film's end at 10. Cutting out 8 to 10 takes away the stretch in which both b
// and the song faded out, so each of them is named.
test.each<[string, ToolInput, ...string[]]>([
  ['delete_clip', { clipId: 'b' }, 'over black', 'b faded out at the end'],
  ['add_clip', { clip: { mediaId: 's', start: 0, duration: 60 } }, 'over black'],
  [
    'add_clip',
    { clip: { mediaId: 'p', start: 15 } },
    'black from 10s to 15s',
    'song ended with the film',
    'and b no longer',
  ],
  [
    'add_clip',
    { clip: { type: 'text', text: 'Ende', start: 15, duration: 2 } },
    'black from 10s to 15s',
    'song ended with the film',
  ],
  ['set_speed', { clip_id: 'a', rate: 0.5 }, 'song ended with the film, which now lasts until 16s'],
  ['extract_range', { in_time: 0, out_time: 2 }, 'title stood there from 0s for 3s'],
  ['extract_range', { in_time: 8, out_time: 10 }, 'b faded out at the end', 'song faded out at the end'],
  [
    'insert_from_source',
    { media_id: 'p', mode: 'insert', timeline_time: 6 },
    'hard cuts now: a to ',
    'song ended with the film',
  ],
])('%s %j tells when the film and what belongs to it no longer fit', async (name, input, ...told) => {
  // The song ends with the film at 10 and fades out over the last 2s, so any change of the film's
  // length makes this ending wrong.
  const song = clip('song', 0, 10, { type: 'audio', mediaId: 's', audio: { fadeOut: 2 } })
  const music = track('music', [song], { type: 'audio' })
  const title = track('w', [clip('title', 0, 3, { type: 'text' })])
  const fade = { type: 'fade', duration: 0.5 }
  // The cut at 6 has the fade on both sides, as the end of a and the beginning of b. A photo
  // inserted there separates the two, which is told as hard cuts; the fade at the end of b belongs
  // to the end of the film.
  const clips = [
    clip('a', 0, 6, { transitionOut: fade }),
    clip('b', 6, 4, { transitionIn: fade, transitionOut: fade }),
  ]
  const row = project([title, track('t1', clips), music], { media })
  const { result } = await callTool(name, input, row)
  // The list has to match as a whole, so a warning too many fails just like a missing one.
  expect(result.warnings).toEqual(told.map((one) => expect.stringContaining(one)))
})

// a ends at 2 after the trim while b still starts at 6. The 4s between are told as black instead
// of being closed silently.
test('a clip of a scene that gets shorter tells of the black behind it', async () => {
  const scene = project([track('scene', [clip('a', 0, 6), clip('b', 6, 4)])])
  const { result } = await callTool('trim_clip', { clipId: 'a', newDuration: 2 }, scene)
  expect(result.warnings).toEqual([expect.stringContaining('black from 2s to 6s')])
})

test.each([
  ['none', null],
  ['fade-in', { presetId: 'fade-in', durationMs: 500 }],
])('a title that comes and goes by one move begins with %s when that is wished', async (preset, begins) => {
  // One combined move stands for both the beginning and the end of the title.
  const animation = { combo: { presetId: 'combo-fade', durationMs: 500 } }
  const title = clip('title', 0, 4, { type: 'text', props: { text: 'Hallo' }, animation })
  const state = project([track('titles', [title], { type: 'text' })])
  const { after } = await callTool('text_preset', { clipId: 'title', in: preset }, state)
  // Choosing a beginning ends the combined move altogether: only `in` may be left. With "none" it
  // is null, which says that no move is wanted.
  expect(clipOf(after, 'title').animation).toEqual({ in: begins })
})

// Three ways to lose the transition between a and b: changing their order, deleting one of them,
// and removing the transition itself.
test.each<[string, ToolInput]>([
  ['move_clip', { clipId: 'b', start: 0 }],
  ['delete_clip', { clipId: 'a', forceRipple: true }],
  ['set_transition', { clipId: 'b', direction: 'in', kind: 'none' }],
])('the noise of a transition goes with it by %s %j, that of the clip stays', async (name, input) => {
  // The transition brings its own noise, named by sfx.id.
  const whip = { type: 'whip-pan', duration: 0.2, sfx: { id: 'whoosh' } }
  const clips = [clip('a', 0, 6, { transitionOut: whip }), clip('b', 6, 4, { transitionIn: whip })]
  // Both noises belong to b and lie across the cut at 6, from 5.7 to 6.4. They differ only in
  // their id, so "whoosh" can be recognised as that of the transition, while "bell" has to stay.
  const noises = ['bell', 'whoosh'].map((id) =>
    track(id, [clip(id, 5.7, 0.7, { type: 'audio', sfxForClipId: 'b', sfxId: id })], { type: 'audio' }),
  )
  const { result, after } = await callTool(name, input, project([track('t1', clips), ...noises]))
  // The first track holds the film, and the others are the two noises. The track of the whoosh may
  // remain empty or be gone; its clip must not be there.
  expect(after.tracks.slice(1).flatMap((one) => one.clips.map(({ id }) => id))).toEqual(['bell'])
  // String also copes with an answer without warnings, which becomes "undefined".
  expect(String(result.warnings)).not.toContain('bell')
})

// The film ends at 10. A song of 60s would fade out long after the last picture, while one of 10s
// fades from 7 to 10 as it should.
test.each([
  [60, 'it fades out at 60s, but the last picture ends at 10s'],
  [10, undefined],
])('music of %ss that is to fade out under a film of 10 s is told: %s', async (duration, warning) => {
  const song = clip('song', 0, duration, { type: 'audio', mediaId: 's' })
  const row = project([track('t1', [clip('a', 0, 10)]), track('music', [song], { type: 'audio' })], { media })
  const call = { clipId: 'song', property: 'fadeOut', value: 3 }
  const { result } = await callTool('update_clip_prop', call, row)
  // Without an expected text the right side is undefined, so the answer must have no warnings at
  // all rather than an empty list.
  expect(result.warnings).toEqual(warning && [expect.stringContaining(warning)])
})

test('a shape whose place was counted in a larger frame is told', async () => {
  // In a picture that is 1920 wide, an x of 2500 lies beyond the right edge, so the shape would be
  // drawn where nobody sees it.
  const shapes = [{ shapeType: 'rect', x: 2500, y: 100, w: 100, h: 100 }]
  const { result } = await callTool('add_shapes', { shapes }, film())
  expect(result.warnings).toEqual([expect.stringContaining('outside of the picture')])
})

// The other captions are typed in capitals, so a corrected one is brought to the same look. This
// is a change of the letters themselves: "ß" becomes "SS".
test('a corrected caption stays in capitals like the others, and who wants small letters hears of it', async () => {
  const said = (id: string, start: number, text: string) =>
    clip(id, start, 2, { type: 'text', isCaption: true, props: { text } })
  const row = project([
    track('said', [said('eins', 0, 'HALLO'), said('zwei', 2, 'AN ALLE')], { type: 'text' }),
  ])
  // Both calls start from the same row, so the second does not see the corrected text of the
  // first.
  const set = (clipId: string, property: string, value: unknown) =>
    callTool('update_clip_prop', { clipId, property, value }, row)
  const { after } = await set('zwei', 'text', 'Grüße an Änne')
  expect(textOf(clipOf(after, 'zwei'))).toBe('GRÜSSE AN ÄNNE')
  // Here the id of the track stands for all its captions. Turning uppercase off cannot make
  // letters small that were typed as capitals, so this is told.
  const { result } = await set('said', 'uppercase', false)
  expect(result.warnings).toEqual([expect.stringContaining('in capitals themselves')])
})

// b lies from 6 to 10. A start of 7 with no length or the old length of 4 would be a move, and is
// refused as such. A start of 7 with 3s keeps the end at 10, so it can only mean that the first
// second is to go.
test('a clip of the main track has no other start, and a later one with the same end cuts off its beginning', async () => {
  const row = project([track('t1', [take('a', 0, 6), take('b', 6, 4)])])
  const trim = (newStart: number, newDuration?: number) =>
    callTool('trim_clip', { clipId: 'b', newStart, newDuration }, row)
  for (const length of [undefined, 4])
    expect((await trim(7, length)).result.error).toContain('move_clip gives it another place')
  // 12 with 3s would end at 15. Neither edge agrees with the clip from 6 to 10, so the tool asks
  // instead of guessing.
  expect((await trim(12, 3)).result.error).toContain('unclear what to cut off from 6s to 10s')
  const { after } = await trim(7, 3)
  // The clip stays at 6 in its row and loses a second at the front: of the seconds 10 to 14 in its
  // medium, 11 to 14 are left.
  expect(clipOf(after, 'b')).toMatchObject({ start: 6, duration: 3, inPoint: 11, outPoint: 14 })
})

test('a fade that goes on behind the end of its title is told', async () => {
  // The fade would run from 1.5 to 3.5, but the title is 2s long. It ends after a quarter of the
  // fade, far from 0.
  const keyframes = [{ property: 'opacity', from: 100, to: 0, start: 1.5, duration: 2 }]
  const { result } = await callTool('animate_text', { clipId: 'title', keyframes }, film())
  expect(result.warnings).toEqual([expect.stringContaining('opacity never gets to 0')])
})

// fadeIn of a film changes its sound. The call is done, yet the warning names the tool for the
// picture, since a model may have meant that.
test('whoever lets the sound of a film fade in hears what its picture needs', async () => {
  const { result } = await callTool('update_clip_prop', { clipId: 'b', property: 'fadeIn', value: 1 }, film())
  expect(result).toMatchObject({ ok: true, warnings: [expect.stringContaining('set_transition lets')] })
})

// The call asks for track t2 of a new project. Where the song really lies is taken from the
// answer, as that can be another track.
test('music for the sound track of a new project is told where it lies', async () => {
  const row = { ...createEditorState(), media }
  const trackId = 't2'
  const { result, after } = await callTool('add_clip', { trackId, clip: { mediaId: 's', duration: 9 } }, row)
  expect(layout(after, result.trackId as string)).toBe(`${result.clipId} 0–9`)
  // Setting the volume of t2 afterwards would miss the song, so the answer has to say that music
  // lies elsewhere.
  const quiet = await callTool('set_track_audio', { track_id: trackId, volume: 30 }, after)
  expect(quiet.result.warnings).toEqual([expect.stringContaining('music lies on other tracks')])
})

// The sound of the film lies on voice, not on its main sound track, which is empty here. Muting
// that one or the film's track t1 therefore leaves the sound as it was, and solo on t1 even
// silences it. Each case has to name voice, so that the model can go on from there.
test.each([
  ['own', { muted: true }, 'track voice, which stays as it is'],
  ['t1', { muted: true }, 'track voice, which stays as it is'],
  ['t1', { solo: true }, 'track voice, which is silent now'],
])('whoever sets the films of %s to %j hears where their sounds are', async (track_id, set, told) => {
  const own = track('own', [], { type: 'audio', isMainAudioTrack: true })
  const state = { ...film(), tracks: [...film().tracks, own] }
  const { result } = await callTool('set_track_audio', { track_id, ...set }, state)
  // Other warnings may come as well, so just one of them has to match.
  expect(result.warnings).toContainEqual(expect.stringContaining(told))
})

// The id of the track stands for its captions where looks are changed or captions are deleted.
// Three of the four are free, and the last one is locked.
test('all captions change their look or go in one call, their words and locked ones never', async () => {
  const said = (id: string, start: number, more = {}) =>
    clip(id, start, 2, { type: 'text', captionData: { text: id }, ...more })
  const words = [said('eins', 0), said('zwei', 2), said('drei', 4), said('vier', 6, { locked: true })]
  const state = project([track('said', words, { type: 'text' })])
  // Starts from the untouched state unless another one is passed in, which lets the calls below be
  // chained or kept apart.
  const set = (clipId: string, property: string, value: unknown, from = state) =>
    callTool('update_clip_prop', { clipId, property, value }, from)
  const one = await set('eins', 'color', 'gelb')
  // Changing one caption works, and the answer tells how to reach the others as well.
  expect(one.result.warnings).toEqual([expect.stringContaining('with clipId said changes all')])
  const { result, after } = await set('said', 'color', 'gelb', one.after)
  expect(result).toMatchObject({
    ok: true,
    captions: 3,
    warnings: [expect.stringContaining('1 locked')],
  })
  const colours = after.tracks[0]!.clips.map(({ captionData }) => captionData!.style?.color)
  // The locked caption has no colour of its own before and must have none afterwards.
  expect(colours).toEqual(['#ffff00', '#ffff00', '#ffff00', undefined])
  // One text for all captions would wipe out what was said. For this property the id of a track is
  // not accepted, so it is looked up as a clip and not found.
  expect((await set('said', 'text', 'Hallo')).result.error).toContain('clip said not found')
  // Deletes from the first state, so the three free captions are there again; the locked one is
  // told as left.
  const none = await callTool('delete_clip', { clipId: 'said' }, state)
  expect(none.result).toMatchObject({ captions: 3, warnings: [expect.stringContaining('1 locked')] })
})

test('who wants larger letters in a fixed frame hears what makes these larger', async () => {
  // The frame has a fixed size and the text fits itself into it, so a larger font size does not
  // make larger letters by itself.
  const textFit = { fixed: true, autoSize: true, w: 400, h: 100 }
  const title = clip('title', 0, 4, { type: 'text', props: { text: 'Sommer am See', textFit } })
  const call = { clipId: 'title', property: 'fontSize', value: 200 }
  const { result } = await callTool('update_clip_prop', call, project([track('t', [title])]))
  expect(result.warnings).toEqual([expect.stringContaining('scale enlarges both')])
})

/** As the editor writes them from what is said. */
const heard = (id: string, start: number, duration = 2) =>
  clip(id, start, duration, {
    type: 'text',
    isCaption: true,
    props: { text: id, fontSize: 48, responsive: { anchorY: 'bottom', marginY: 14 } },
  })

// These captions are marked by isCaption and keep their words in props, unlike those with
// captionData. The tools have to treat both alike.
test('captions that were written from speech change, move and are minded like others', async () => {
  const state = project([
    track('said', [heard('eins', 0), heard('zwei', 2)], { type: 'text' }),
    track('t1', [clip('a', 0, 9)]),
  ])
  const set = (property: string, value: unknown) =>
    callTool('update_clip_prop', { clipId: 'said', property, value }, state)
  const { result, after } = await set('fontSize', 64)
  // `previous` is the 48 that was written into each of them, so the model can go back to it.
  expect(result).toMatchObject({ ok: true, captions: 2, previous: 48 })
  expect(after.tracks[0]!.clips.map(({ props }) => props!.fontSize)).toEqual([64, 64])
  expect((await set('posY', -700)).result.warnings).toEqual([expect.stringContaining('389 pixels from')])
  // A title at 380 stands in the lower part of the picture, where the captions are shown at the
  // same time, and is warned about. One in the middle at 0 gets no warning.
  const add = (posY: number) =>
    callTool('add_clip', { clip: { text: 'Anna', start: 0, duration: 3, props: { posY } } }, state)
  expect((await add(380)).result.warnings).toEqual([expect.stringContaining('captions are shown there')])
  expect((await add(0)).result.warnings).toBeUndefined()
})

// The film is a 0–5, b 5–8 and c 8–12. Without a everything later comes 5s earlier: zwei goes from
// 6 to 1 and drei from 9 to 4. eins lay over a from 3 to 5 and goes with it.
test('captions over the cuts of a film follow, unless a voice goes on; all can be moved in one call', async () => {
  const said = track('said', [heard('eins', 3), heard('zwei', 6, 3), heard('drei', 9, 2)], { type: 'text' })
  const row = track('t1', [clip('a', 0, 5), clip('b', 5, 3), clip('c', 8, 4)])
  // A voice of 12s runs across all the cuts. What it says is not tied to a single picture, so
  // captions have to stay with it.
  const voice = track('v', [clip('voice', 0, 12, { type: 'audio', title: 'Sprecher' })], { type: 'audio' })
  const gone = { clipId: 'a', forceRipple: true }
  const { result, after } = await callTool('delete_clip', gone, project([said, row]))
  expect(result).toMatchObject({ taken_along: '2 captions', deleted_along: '1 caption' })
  expect(layout(after, 'said')).toBe('zwei 1–4, drei 4–6')
  // The same deletion with the voice present leaves the captions at their places.
  const spoken = await callTool('delete_clip', gone, project([said, row, voice]))
  expect(layout(spoken.after, 'said')).toBe('eins 3–5, zwei 6–9, drei 9–11')
  // withLater moves zwei together with what follows it on the track, on the state in which the
  // captions stayed.
  const move = (start: number) =>
    callTool('move_clip', { clipId: 'zwei', start, withLater: true }, spoken.after)
  // At 1 the row would run into eins, which lasts until 5. At 5.5 there is room, and drei moves by
  // the same half second, from 9 to 8.5.
  expect((await move(1)).result.error).toContain('eins lies there until 5s')
  expect(layout((await move(5.5)).after, 'said')).toBe('eins 3–5, zwei 5.5–8.5, drei 8.5–10.5')
})

test('captions of a picture that loses its beginning stay with their words, also those of a voice over it', async () => {
  const said = track('said', [heard('eins', 3)], { type: 'text' })
  const row = track('t1', [clip('a', 0, 6), clip('b', 6, 4)])
  const voice = track('v', [clip('voice', 2.5, 2, { type: 'audio' })], { type: 'audio' })
  // Takes the first 2s away: the medium now runs from 2 to 6 while the clip still starts at 0.
  // What was at 3 in the film is therefore at 1.
  const trim = { clipId: 'a', newStart: 0, newDuration: 4, newInPoint: 2, newOutPoint: 6 }
  // Once with the picture's own words alone and once with a voice over it; the result for the
  // caption has to be the same.
  for (const tracks of [
    [said, row],
    [said, row, voice],
  ]) {
    const { result, after } = await callTool('trim_clip', trim, project(tracks, { media }))
    expect(result.warnings).toBeUndefined()
    expect(layout(after, 'said')).toBe('eins 1–3')
    // The voice also moves by 2, from 2.5 to 0.5, so it still fits the caption. It is checked just
    // where that track exists.
    if (tracks.includes(voice)) expect(layout(after, 'v')).toBe('voice 0.5–2.5')
  }
})

// After a is gone the film lasts 4s. The voice goes along from 6 to 0 and keeps its 4s, and the
// caption its 3s. A tool that trimmed to the new end before moving would cut both off.
test('a voice goes with its picture, and is not to be cut off where the film ends', async () => {
  const said = track('said', [heard('eins', 6, 3)], { type: 'text' })
  const voice = track('v', [clip('voice', 6, 4, { type: 'audio' })], { type: 'audio' })
  const row = project([said, track('t1', [clip('a', 0, 6), clip('b', 6, 4)]), voice])
  const { result, after } = await callTool('delete_clip', { clipId: 'a', forceRipple: true }, row)
  expect(result.warnings).toBeUndefined()
  expect([layout(after, 'said'), layout(after, 'v')]).toEqual(['eins 0–3', 'voice 0–4'])
})

// b goes first, so it lies at 0–4 and a at 4–10. The captions zwei and drei lay over b and move
// back by 6, while eins lay over a and moves on by 4. Their order on the track changes with the
// pictures.
test('what belongs to clips that change places follows them', async () => {
  const said = track('said', [heard('eins', 0, 6), heard('zwei', 6, 2), heard('drei', 8)], { type: 'text' })
  const row = project([said, track('t1', [clip('a', 0, 6), clip('b', 6, 4)])])
  const { after } = await callTool('move_clip', { clipId: 'b', start: 0 }, row)
  expect(layout(after, 'said')).toBe('zwei 0–2, drei 2–4, eins 4–10')
})

test('a locked track below the film takes no clip, and says why', async () => {
  const film = track('t1', [clip('a', 0, 6, { mediaId: 'm' })])
  const row = project([film, track('low', [], { locked: true })], { media })
  // Asks for the locked track by its id. The error has to name the lock, as otherwise the model
  // would look for a fault in the clip.
  const added = { trackId: 'low', clip: { mediaId: 'p', start: 2, duration: 2 } }
  expect((await callTool('add_clip', added, row)).result.error).toContain('unlock')
})

// Without b the film ends at 6 instead of 10. Grounds and logos that ran along with it are
// shortened to that, while a clip that was not there for most of the film is kept and told.
test('grounds and logos last no longer than the film once that is cut, and a short one that does is told', async () => {
  const logo = (id: string, duration: number) =>
    clip(id, 1, duration, { type: 'image', props: { scale: 20 } })
  const row = track('t1', [clip('a', 0, 6), clip('b', 6, 4)])
  const late = { ...logo('late', 5), start: 4 }
  // logo ends at 10 with the film and early ends at 9, shortly before. late lasts from 4 to 9.
  const over = [track('over', [logo('logo', 9)]), track('early', [logo('early', 8)]), track('late', [late])]
  const tracks = [...over, row, track('below', [clip('blue', 0, 10, { type: 'solid' })])]
  const { result, after } = await callTool('delete_clip', { clipId: 'b' }, project(tracks))
  const places = ['below', 'over', 'early'].map((id) => layout(after, id))
  expect(places).toEqual(['blue 0–6', 'logo 1–6', 'early 1–6'])
  // late still ends at 9, so it stands 3s over black once the film ends at 6.
  expect(result.warnings).toContainEqual(expect.stringMatching(/^late now last up to 3s longer/))
})

// Titles follow the pictures they stand over. The film is a 0–6, b 6–10 and c 10–14. Without a
// they come 6s earlier, at half speed 6s later, and a photo at the start moves them by its 5s.
// Cutting out 2s moves them by 2, and a change of opacity by nothing.
test.each<[string, ToolInput, string]>([
  ['delete_clip', { clipId: 'a', forceRipple: true }, 'title 1–3, logo 3–6'],
  ['set_speed', { clip_id: 'a', rate: 0.5 }, 'title 13–15, logo 15–18'],
  ['insert_from_source', { media_id: 'p', mode: 'insert', timeline_time: 0 }, 'title 12–14, logo 14–17'],
  ['move_clip', { clipId: 'b', start: 0 }, 'title 1–3, logo 9–12'],
  ['extract_range', { in_time: 0, out_time: 2 }, 'title 5–7, logo 7–10'],
  ['update_clip_prop', { clipId: 'a', property: 'opacity', value: 50 }, 'title 7–9, logo 9–12'],
])('%s %j leaves titles over their pictures: %s', async (name, input, titles) => {
  // title lies within b. logo begins over b and lasts into c, so it has no single picture to
  // follow when b changes its place.
  const words = [clip('title', 7, 2, { type: 'text' }), clip('logo', 9, 3, { type: 'text' })]
  const row = track('t1', [clip('a', 0, 6), clip('b', 6, 4), clip('c', 10, 4)])
  const own = track('own', [clip('sound', 7, 2, { type: 'audio' })], { type: 'audio' })
  // Ties the title to a sound at the same time, so a title that moves without its sound is
  // noticed.
  const linkedPairs = [{ id1: 'title', id2: 'sound', videoClipId: 'title', audioClipId: 'sound' }]
  const tracks = [track('w', words, { type: 'text' }), row, own]
  const { result, after } = await callTool(name, input, project(tracks, { media, linkedPairs }))
  // Once b is first, title goes along to 1 but logo stays at 9, and that has to be told. The other
  // calls must give no warning.
  const isLeft = name === 'move_clip'
  expect(result.warnings).toEqual(
    isLeft ? [expect.stringMatching(/^logo lay over .* and stayed/)] : undefined,
  )
  expect(layout(after, 'w')).toBe(titles)
  // Compares the two starts with each other, which holds for every row whatever its shift is.
  expect(clipOf(after, 'sound').start).toBe(clipOf(after, 'title').start)
})

// one stands over a from 1 to 3 and is deleted with it. two stands over b and moves by the 4s of
// a, from 5 to 1, so it still comes a second after b begins.
test('a title over a picture that is deleted goes with it, which is told, and leaves the others their places', async () => {
  const said = [clip('one', 1, 2, { type: 'text' }), clip('two', 5, 2, { type: 'text' })]
  const tracks = [track('w', said, { type: 'text' }), track('t1', [clip('a', 0, 4), clip('b', 4, 4)])]
  const { result, after } = await callTool('delete_clip', { clipId: 'a', forceRipple: true }, project(tracks))
  // The call named just a, so the answer has to tell that a title is gone as well.
  expect(result).toMatchObject({ deleted_along: 'one' })
  expect(after.tracks.map(({ id }) => layout(after, id))).toEqual(['two 1–3', 'b 0–4'])
})

// The caption is seen from 1 to 3 near the lower edge. A title meets it if both time and height
// agree: at 250 it stands above it, and from 4 on the caption is gone.
test.each([
  [{ start: 0, posY: 400 }, true],
  [{ start: 0, posY: 250 }, false],
  [{ start: 4, posY: 400 }, false],
])('a title %j that captions would hide is told', async ({ posY, ...times }, isHidden) => {
  const said = clip('said', 1, 2, { type: 'text', captionData: { text: 'Guten Tag' } })
  const state = project([track('w', [said], { type: 'text' }), track('t1', [clip('a', 0, 9)])])
  const title = { text: 'Anna', duration: 3, ...times, props: { posY, fontSize: 90 } }
  const { result } = await callTool('add_clip', { clip: title }, state)
  // The warning also names a height at which there is room, 295, so the model need not try one
  // value after another.
  expect(result.warnings).toEqual(isHidden ? [expect.stringContaining('posY 295')] : undefined)
})

// One picture lasts 12s, with words at 1 and at 8. A photo inserted at 5 pushes the later words on
// by 5, and cutting out a second brings them back by 1. Overwriting, splitting, lifting and adding
// behind the end move no picture, so the words stay.
test.each<[string, ToolInput, string]>([
  ['insert_from_source', { media_id: 'p', mode: 'insert', timeline_time: 5 }, 'one 1–3, two 13–15'],
  ['insert_from_source', { media_id: 'p', mode: 'overwrite', timeline_time: 5 }, 'one 1–3, two 8–10'],
  ['insert_from_source', { media_id: 'p', mode: 'overwrite', timeline_time: 7 }, 'one 1–3, two 8–10'],
  ['split_clip', { clipId: 'a', splitTime: 5 }, 'one 1–3, two 8–10'],
  ['extract_range', { in_time: 5, out_time: 6 }, 'one 1–3, two 7–9'],
  ['lift_range', { in_time: 5, out_time: 6 }, 'one 1–3, two 8–10'],
  ['add_clip', { clip: { mediaId: 'm', start: 12, duration: 12 } }, 'one 1–3, two 8–10'],
])('%s %j within a picture leaves words where they fit: %s', async (name, input, words) => {
  const said = [clip('one', 1, 2, { type: 'text' }), clip('two', 8, 2, { type: 'text' })]
  // inPoint 2 leaves material before the clip, so its position in the medium differs from that in
  // the film. A mix-up of the two would show in the places of the words.
  const row = track('t1', [clip('a', 0, 12, { mediaId: 'm', inPoint: 2, outPoint: 14 })])
  const { result, after } = await callTool(
    name,
    input,
    project([track('w', said, { type: 'text' }), row], { media }),
  )
  expect(result.ok).toBe(true)
  expect(layout(after, 'w')).toBe(words)
})

// A photo over the whole picture hides a for 5s. A film does too, and brings its sound along,
// which is a second warning unless it is muted. At scale 40 the film is still seen around it, and
// from 30 on there is no film left to hide.
test.each([
  [{ mediaId: 'p', start: 0 }, ['it hides a while it lasts']],
  [{ mediaId: 'm', start: 0 }, ['it hides a while it lasts', 'sounds of both are heard']],
  [{ mediaId: 'm', start: 0, muted: true }, ['it hides a while it lasts']],
  [{ mediaId: 'p', start: 0, scale: 40 }, undefined],
  [{ mediaId: 'p', start: 30 }, undefined],
])('a picture %j that hides the film is told, and that both are heard', async (picture, warnings) => {
  const row = project([track('t1', [clip('a', 0, 30)])], { media })
  const { result } = await callTool('add_clip', { clip: { duration: 5, ...picture } }, row)
  // A row without expected texts demands that the answer has no warnings field.
  expect(result.warnings).toEqual(warnings?.map((warning) => expect.stringContaining(warning)))
})

// Clips can be placed where nothing comes of them: below a film that fills the picture, on a
// hidden track or on a muted one. A text from 8 to 12 gets no warning, as the film ends at 10 and
// leaves it 2s to be seen.
test.each<[string, ToolInput, string?]>([
  [
    'add_clip',
    { trackId: 'words', clip: { text: 'Hallo', start: 2, duration: 4 } },
    'a, b, which fill the picture',
  ],
  ['add_clip', { trackId: 'words', clip: { text: 'Hallo', start: 8, duration: 4 } }],
  ['add_clip', { trackId: 'low', clip: { mediaId: 'p', start: 2, duration: 4 } }, 'nobody sees it'],
  ['move_clip', { clipId: 'logo', trackId: 'low', start: 0 }, 'nobody sees it'],
  ['add_clip', { trackId: 'off', clip: { mediaId: 'p', start: 2, duration: 4 } }, 'its track is hidden'],
  ['move_clip', { clipId: 'logo', trackId: 'off', start: 0 }, 'its track is hidden'],
  ['add_clip', { trackId: 'a1', clip: { type: 'audio', mediaId: 'm', start: 2, duration: 4 } }, 'muted'],
])('%s %j where nobody sees or hears it is told so', async (name, input, warning) => {
  const logo = clip('logo', 0, 2, { type: 'image', mediaId: 'p', props: { scale: 20 } })
  const row = track('t1', [clip('a', 0, 4, { mediaId: 'm' }), clip('b', 4, 6, { mediaId: 'm' })])
  const closed = [track('off', [], { hidden: true }), track('a1', [], { muted: true })]
  // Tracks further down lie behind those above. So low and words are covered by the film, while up
  // is in front of it.
  const tracks = [...closed, track('up', [logo]), row, track('low', []), track('words', [], { type: 'text' })]
  const { result } = await callTool(name, input, project(tracks, { media }))
  expect(result.ok).toBe(true)
  // A missing field and an empty list both count as no warning here, as these rows are about the
  // texts.
  expect(result.warnings ?? []).toEqual(warning ? [expect.stringContaining(warning)] : [])
})

// Through a keyed or masked picture one sees what lies below it, so a photo belongs under the
// film. A key that is switched off leaves the picture whole, and then the photo has to lie above
// it.
test.each([
  ['what was filmed before a green screen', { effectInstances: [{ effectId: 'ultraKey' }] }, 't1 *'],
  ['a picture with a mask', { props: { mask: { enabled: true } } }, 't1 *'],
  ['a whole picture', { effectInstances: [{ effectId: 'ultraKey', enabled: false }] }, '* t1'],
])('a photo beside %s is where it is seen with it', async (_name, look, order) => {
  const row = project([track('t1', [clip('a', 0, 10, { mediaId: 'm', ...look } as never)])], { media })
  const added = await callTool('add_clip', { clip: { mediaId: 'p', start: 0 } }, row)
  // The id of a new track is not known beforehand, so it is shown as "*".
  const rows = added.after.tracks.map(({ id }) => (id === 't1' ? id : '*'))
  expect(rows.join(' ')).toBe(order)
  // Asks for the lowest track by name. That is right below a picture one can see through and gives
  // no warning, but is told as unseen below a whole one.
  const low = { ...row, tracks: [...row.tracks, track('low', [])] }
  const { result } = await callTool('add_clip', { trackId: 'low', clip: { mediaId: 'p', start: 0 } }, low)
  expect(result.warnings).toEqual(order === 't1 *' ? undefined : [expect.stringContaining('nobody sees it')])
})

/**
 * Fills the whole picture of 1920 by 1080, so rows can use it as a shape that acts like a ground.
 */
const cover = { shapeType: 'rectangle', x: 0, y: 0, w: 1920, h: 1080, fill: 'blau' }

// Where something new lies depends on what it would hide. A ground as long as the film goes below
// it, one of 2s goes above it with a warning, and a translucent one above without. From 10 on it
// continues the film on t1 itself, with no new track. From 9 to 12 it would cover the last second,
// so it goes below and the answer says how to hide that on purpose.
test.each<[string, ToolInput, string, string?]>([
  [
    'add_clip',
    { clip: { type: 'solid', color: 'blau', start: 0 } },
    'words t1 *',
    'a scale below 100 shows it',
  ],
  ['add_clip', { clip: { type: 'solid', color: 'blau', start: 0, duration: 2 } }, 'words * t1', 'it hides a'],
  ['add_clip', { clip: { type: 'solid', start: 0, duration: 10, opacity: 40 } }, 'words * t1'],
  ['add_clip', { clip: { type: 'solid', start: 0, color: 'rgba(0, 0, 0, 0.4)' } }, 'words * t1'],
  ['add_shapes', { shapes: [{ ...cover, fill: 'rgba(0, 0, 0, 0.4)' }] }, 'words * t1'],
  ['add_clip', { clip: { type: 'solid', start: 10, duration: 2 } }, 'words t1'],
  ['add_clip', { clip: { type: 'solid', start: 9, duration: 3 } }, 'words t1 *', 'to hide them'],
  ['add_clip', { clip: { mediaId: 'p', start: 0, scale: 40 } }, 'words * t1'],
  ['add_clip', { clip: { text: 'Neu', start: 1, duration: 2 } }, '* words t1', 'stand on each other'],
  ['add_clip', { clip: { text: 'Neu', start: 1, duration: 2, posY: 300 } }, '* words t1'],
  ['add_shapes', { shapes: [cover] }, 'words t1 *', 'a scale below 100 shows it'],
  ['add_shapes', { shapes: [{ ...cover, duration: 2 }] }, 'words * t1', 'it hides a'],
  [
    'add_shapes',
    { shapes: [{ shapeType: 'star' }, { ...cover, duration: 2 }] },
    'words star * t1',
    'it hides a',
  ],
])('%s %j is seen where it belongs: %s', async (name, input, order, warning) => {
  // The title lasts from 0 to 2. A new text from 1 to 3 meets it for a second and gets a track of
  // its own, with a warning if both stand at the same height.
  const words = track('words', [clip('title', 0, 2, { type: 'text' })], { type: 'text' })
  const row = project([words, track('t1', [clip('a', 0, 10)])], { media })
  const { result, after } = await callTool(name, input, row)
  // Known tracks keep their ids. A new one with a star is recognised by its German name "Stern",
  // so the row with two shapes can tell which of them lies where.
  const nameOf = ({ id, name }: TimelineTrack) =>
    ['words', 't1'].includes(id) ? id : name.includes('Stern') ? 'star' : '*'
  expect(after.tracks.map(nameOf).join(' ')).toBe(order)
  expect(result.warnings).toEqual(warning && [expect.stringContaining(warning)])
})

// "*" stands for the photo: alone for a new track, behind a name for one that was there. From 6
// the scene covers the film, so the photo goes above the scene, but stays below the logo. From 10
// the film is over and the photo continues it. 9.97 is close enough to 10 to mean the same.
test.each([
  ['above the film, below a logo', { start: 0, duration: 2 }, 'logo scene * film ground'],
  ['above what covers the film', { start: 6, duration: 2 }, 'logo * scene film ground'],
  ['behind the last clip of the film', { start: 10, duration: 2 }, 'logo scene film* ground'],
  ['there also by a rounded time', { start: 9.97, duration: 2 }, 'logo scene film* ground'],
  ['small, above all that is whole', { start: 6, duration: 2, scale: 40 }, '* logo scene film ground'],
])('a photo lands %s', async (_, photo, order) => {
  const row = project(
    [
      track('logo', [clip('l', 0, 12, { type: 'image', mediaId: 'p', props: { scale: 15 } })]),
      track('scene', [clip('s', 6, 3), clip('small', 1, 2, { props: { scale: 40 } })]),
      track('film', [clip('a', 0, 10)], { isMainTrack: true }),
      track('ground', [clip('g', 0, 12, { type: 'solid' })]),
    ],
    { media },
  )
  const { result, after } = await callTool('add_clip', { clip: { mediaId: 'p', ...photo } }, row)
  const isIts = ({ id }: TimelineTrack) => id === result.trackId
  // A track made by this call loses its id here and leaves just the mark, since its id cannot be
  // foreseen.
  const names = after.tracks.map(
    (one) => `${result.madeTrack === one.id ? '' : one.id}${isIts(one) ? '*' : ''}`,
  )
  expect(names.join(' ')).toBe(order)
})

// Both tracks are called Logo, and the first one is taken from 0 to 12. The name has to lead to
// the free one, written with a capital or without, instead of failing at the first match.
test.each(['Logo', 'logo'])('of two tracks with one name, the one with room is “%s”', async (trackId) => {
  const row = project(
    [
      track('full', [clip('l', 0, 12, { type: 'image', mediaId: 'p' })], { name: 'Logo' }),
      track('free', [], { name: 'Logo' }),
      track('film', [clip('a', 0, 10)], { isMainTrack: true }),
    ],
    { media },
  )
  const { result } = await callTool('add_clip', { trackId, clip: { mediaId: 'p', start: 0 } }, row)
  expect(result).toMatchObject({ ok: true, trackId: 'free' })
})

test('a closing card goes on following the film, and so do its words', async () => {
  const row = project([track('t1', [clip('a', 0, 6), clip('b', 6, 4)])], { media })
  // The card starts where the film ends, so it becomes a part of its row.
  const card = await callTool('add_clip', { clip: { type: 'solid', start: 10, duration: 3 } }, row)
  // Runs with the words directly behind the film and again with the words over the card. In both
  // cases they begin at 10 and have to move by the 6s of a to 4.
  for (const film of [row, card.after]) {
    const words = await callTool('add_clip', { clip: { text: 'Danke', start: 10, duration: 3 } }, film)
    const { result, after } = await callTool('delete_clip', { clipId: 'a', forceRipple: true }, words.after)
    expect(result.warnings).toBeUndefined()
    expect(clipOf(after, words.result.clipId as string).start).toBe(4)
    // Just the second round has a card, which must have followed b without a gap.
    if (film !== row) expect(layout(after, 't1')).toBe(`b 0–4, ${card.result.clipId} 4–7`)
  }
})

// The picture is moved by 480 to one side, so a part of the frame is free and shows the ground
// behind it.
test('a ground is seen beside a picture that was pushed aside', async () => {
  const row = project([track('t1', [clip('a', 0, 10, { props: { posX: 480 } })])], { media })
  const { result, after } = await callTool('add_clip', { clip: { type: 'solid', start: 0 } }, row)
  // The last track is the lowest one, so the ground lies behind the film and does not cover it.
  expect(after.tracks.at(-1)!.id).toBe(result.trackId)
  expect(result.warnings).toEqual([expect.stringContaining('a video track at position 0')])
  // Follows the warning word by word: first a track at the top, then the ground moved onto it.
  // This makes sure that the advice can be carried out.
  const over = await callTool('add_track', { track: { id: 'over', type: 'video' }, position: 0 }, after)
  const call = { clipId: result.clipId, start: 0, trackId: 'over' }
  const { after: moved } = await callTool('move_clip', call, over.after)
  expect(moved.tracks[0]!.clips).toHaveLength(1)
})

// The pictures end at 20 and the song at 60. A bar or ground without a length must last 20s, or it
// would stand over black for another 40.
test('what lasts as long as the film ends with its pictures, not with the music', async () => {
  const song = track('music', [clip('song', 0, 60, { type: 'audio', mediaId: 's' })], { type: 'audio' })
  const row = project([track('t1', [clip('a', 0, 20)]), song], { media })
  const bar = { shapeType: 'rectangle', x: 0, y: 900, w: 1920, h: 180 }
  const drawn = await callTool('add_shapes', { shapes: [bar] }, row)
  expect(clipOf(drawn.after, (drawn.result.ids as string[])[0]!).duration).toBe(20)
  const ground = await callTool('add_clip', { clip: { type: 'solid', start: 0 } }, row)
  expect(clipOf(ground.after, ground.result.clipId as string).duration).toBe(20)
  expect(ground.result.warnings).toEqual([expect.stringContaining('a scale below 100 shows it')])
})

// The row is taken at 0, so the card cannot be added there directly. The error names the way over
// another track, and the test then goes that way.
test('a title card gets a place before the film as its answer says, and is not told to be left behind', async () => {
  const card = { type: 'solid', start: 0, duration: 3 }
  const row = project([track('t1', [clip('a', 0, 10)])], { media })
  const refused = await callTool('add_clip', { trackId: 't1', clip: card }, row)
  expect(refused.result.error).toContain('then move_clip it there with trackId t1')
  const { result, after } = await callTool('add_clip', { clip: card }, row)
  const place = { clipId: result.clipId, start: 0, trackId: 't1' }
  const moved = await callTool('move_clip', place, after)
  // The card takes 0 to 3 and pushes the film on by its 3s.
  expect(layout(moved.after, 't1')).toBe(`${result.clipId} 0–3, a 3–13`)
  expect(moved.result.warnings).toBeUndefined()
})

// The logo of 800 by 400 fits the picture at 1920 by 960, so at 15 percent it is 288 by 144. Half
// of what is left over, (1920 - 288) / 2 = 816 and (1080 - 144) / 2 = 468, is as far as it can go
// from the middle. The first row stands exactly on that limit and gets no warning.
test.each([
  [{ mediaId: 'logo', scale: 15, posX: 816, posY: 468 }, undefined],
  [{ mediaId: 'logo', scale: 15, posX: 1700, posY: 950 }, 'posX from -816 to 816 and posY from -468 to 468'],
  [{ mediaId: 'logo', posX: 480 }, undefined],
  [{ text: 'Unten', posY: 900 }, 'posY from -511 to 511'],
])('what would stand outside of the picture is told: %j', async (given, warning) => {
  const logo: MediaItem = { id: 'logo', name: 'Logo', type: 'image', width: 800, height: 400 }
  const empty = project([track('t1', [])], { media: [logo] })
  const { result } = await callTool('add_clip', { clip: { start: 0, ...given } }, empty)
  // No warnings field may be there for places within the picture, also not an empty one.
  expect(result.warnings).toEqual(warning && [expect.stringContaining(warning)])
})

// Cuts one second out at 2 and keeps one track as it is. The music goes on over the cut, while
// film and own sound lose the second.
test('pauses are cut out of the film without music that jumps', async () => {
  const cut = (keep: string) =>
    callTool('extract_range', { in_time: 2, out_time: 3, keep_track_ids: [keep] }, film())
  const { result, after } = await cut('Musik')
  // The volume of the song goes down and up again by keyframes that were made for the old times of
  // speech. As the music stays and the speech moves, they no longer fit.
  expect(result.warnings).toContainEqual(expect.stringContaining('call apply_ducking again'))
  expect(layout(after, 'music')).toBe('song 0–5, next 5–10')
  // a is split in two at 2, and its later part moves up: it had 6s and has 2 + 3 left, so b starts
  // at 5.
  expect(layout(after, 't1')).toBe('a_liftL 0–2, a_liftR 2–5, b 5–9')
  // The track voice holds the sound of a. Kept whole, it would no longer run with its picture, so
  // this is refused.
  expect((await cut('voice')).result.error).toContain('cut with their pictures')
})

test('who cuts out of an interview hears of names that stay over others, and of what flashes up', async () => {
  const talk = interview(2)
  // Sets the lock of the track with the names, so the same cut can be made with names that follow
  // and with names that cannot.
  const names = (locked: boolean) => talk.tracks.map((t) => (t.id === 'names' ? { ...t, locked } : t))
  const cut = async (locked: boolean, in_time: number, out_time: number) =>
    (await callTool('extract_range', { in_time, out_time }, { ...talk, tracks: names(locked) })).result
  // Locked names stay at their old times while the film moves below them, so both are listed.
  // Without the lock they move along and there is nothing to tell.
  expect((await cut(true, 3, 8)).note).toMatch(/locked, .*: name1, name2$/)
  expect((await cut(false, 3, 8)).note).toBeUndefined()
  // A name that is left for 0.4s can hardly be read, so the rest is told with its length.
  expect((await cut(false, 12.4, 14)).warnings).toEqual([
    expect.stringContaining('only 0.4s are left of name1'),
  ])
  // The next picture begins at 6 s, a cutaway at 8 s.
  expect((await cut(false, 4, 5.9)).warnings).toEqual([expect.stringMatching(/^only 0.08s .* p0 /)])
  // Both cuts end or begin 0.1s beside a change of pictures. The answers say 0.08 and 0.12, which
  // are whole multiples of 0.04.
  expect((await cut(false, 8.1, 9.6)).warnings).toEqual([expect.stringMatching(/^only 0.12s .* cutaway1 /)])
})

test('nothing is cut out of a film that a locked clip holds in its place, while captions would move on', async () => {
  // Locks the single clip p3 and not its track, so the tool has to look at the clips as well.
  const lock = { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'p3', props: { locked: true } } } as const
  const cut = (name: string, in_time: number) =>
    callTool(name, { in_time, out_time: in_time + 1 }, run(interview(1), lock))
  // Cutting out closes the gap and would have to move p3, which is not allowed. A cut at 23 does
  // not need to move it, and lifting leaves a gap and moves nothing, so both are done.
  expect((await cut('extract_range', 2)).result.error).toContain('clip p3 of the film is locked')
  expect((await cut('extract_range', 23)).result.ok).toBe(true)
  expect((await cut('lift_range', 2)).result.ok).toBe(true)
})

test('a composition is shown by its name, for its length, and never in itself', async () => {
  const row = project([track('t1', [clip('a', 0, 6), clip('b', 6, 7)])])
  // Puts b, which lasts 7s, into a composition of its own. That length is what a new clip of it
  // should get.
  const nested = run(row, { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['b'], name: 'Vorspann' } })
  const add = (compositionId: string, state = nested) =>
    callTool('add_clip', { clip: { type: 'precomp', compositionId, start: 20 } }, state)
  const { result, after } = await add('Vorspann')
  // The first composition is skipped, as the new one was added behind it.
  const [, inner] = nested.compositions
  expect(clipOf(after, result.clipId as string)).toMatchObject({ compositionId: inner!.id, duration: 7 })
  // An empty track on top is no reason to lay it there, as the film's own track has room at 20.
  const above = run(nested, { type: 'ADD_TRACK', payload: { track: track('above', []), position: 0 } })
  expect((await add('Vorspann', above)).result.trackId).toBe('t1')
  expect((await add('Abspann')).result.error).toContain(`known here: ${inner!.id} "Vorspann"`)
  // With the inner composition open, adding it would put it into itself. So it is not even
  // offered: the list of known ones is empty.
  const open = run(nested, { type: 'OPEN_PRECOMP', payload: { compositionId: inner!.id } })
  expect((await add(inner!.id, open)).result.error).toContain('known here: none')
})

// No bin and the root bin mean the same place, so both calls have to find the bin that the first
// one made there.
test.each([{}, { bin_id: ROOT_BIN_ID }])(
  'a bin that is there already is filled, and not made twice: %j',
  async (where) => {
    // Uses another medium each time, which shows that the second call adds to the content and does
    // not replace it.
    const sort = (name: string, id: string, state: EditorState, more = {}) =>
      callTool('manage_bin', { action: 'create', name, media_ids: [id], ...more }, state)
    const first = await sort('Fotos', 'p', film())
    // The name is written in small letters this time, which must not lead to a second bin.
    const { result, after } = await sort('fotos', 'm', first.after, where)
    expect(result).toMatchObject({ ok: true, bin_id: first.result.bin_id, moved: 1 })
    expect(after.mediaBins.find(({ name }) => name === 'Fotos')!.mediaIds).toEqual(['p', 'm'])
    // Compared with the number after the first call, so bins that a project has from the start do
    // not matter.
    expect(after.mediaBins).toHaveLength(first.after.mediaBins.length)
  },
)

test('a LUT can be taken away again', async () => {
  // A look and a LUT are kept apart. Taking the look away leaves the LUT, so the picture is still
  // coloured and the model has to hear why.
  const graded = await callTool('apply_lut', { clip_id: 'b', lut: 'bw' }, film())
  const plain = await callTool('apply_look', { clip_id: 'b', look: 'none' }, graded.after)
  expect(plain.result.warnings).toEqual([expect.stringContaining('LUT bw still colours it')])
  // "keine" is understood as "none". The third call then finds nothing to remove and says so
  // without changing anything.
  const { result, after } = await callTool('apply_lut', { clip_id: 'b', lut: 'keine' }, graded.after)
  expect(result).toMatchObject({ ok: true, lut: 'none' })
  expect(clipOf(after, 'b').props!.simpleColor).toMatchObject({ lut: null })
  const without = await callTool('apply_lut', { clip_id: 'b', lut: 'none' }, after)
  expect(without.result.note).toBe('war schon so')
})

// The name of a file is found without its ending and in small letters. "v2.1" has a dot of its
// own, which must not be taken for the start of the ending. "warm" is also the name of a preset,
// and there the preset wins unless the ending is given.
test.each([
  ['Kodak v2.1.cube', 'kodak v2.1', undefined],
  ['Warm.cube', 'Warm.cube', undefined],
  ['Warm.cube', 'warm', 'warm'],
])('a user’s own %s is found where the assistant says "%s"', async (file, said, preset) => {
  const lutTable = { size: 1, codes: 'AAAA' }
  const payload = { clipId: 'a', lutFilename: file, lutIntensity: 1, lutTable }
  // The table is known to the project just through clip a, which carries it. The tool has to take
  // it from there to use it on b.
  const graded = run(film(), { type: 'APPLY_LUT', payload })
  const scene = { clipIds: ['a'], name: 'Szene', compositionId: 'scene' }
  // The second state has a inside a composition, so the search must reach clips that are not on
  // the open timeline.
  for (const state of [graded, run(graded, { type: 'PRECOMPOSE_CLIPS', payload: scene })]) {
    const { result, after } = await callTool('apply_lut', { clip_id: 'b', lut: said }, state)
    expect(result.preset).toBe(preset)
    const given = clipOf(after, 'b').props!.simpleColor
    // The grading of b has to equal that of a as a whole, table and strength included.
    if (!preset) expect(given).toEqual(clipOf(graded, 'a').props!.simpleColor)
  }
  // For a name that fits nothing, the error lists the user's own file among what can be chosen.
  const refused = await callTool('apply_lut', { clip_id: 'b', lut: 'Fuji' }, graded)
  expect(refused.result.error).toContain(file)
})

test('a font that may be missing is told', async () => {
  const font = { clipId: 'title', property: 'fontFamily', value: 'Comic Sans' }
  // The font is set all the same; the warning is there because it may look different where it is
  // not installed.
  const { result } = await callTool('update_clip_prop', font, film())
  expect(result.warnings).toEqual([expect.stringContaining("none of the editor's usual fonts")])
})

// The first call silences a sound and the second tries to make it heard. A volume or a clip's own
// mute has no effect while something else keeps it silent, so the answer names what does: the
// clip's mute or that of its track.
test.each<[string, ToolInput, ToolInput, string]>([
  [
    'update_clip_prop',
    { clipId: 'a', property: 'muted', value: true },
    { clipId: 'a', property: 'volume', value: 150 },
    'set muted to false',
  ],
  [
    'set_track_audio',
    { track_id: 'music', muted: true },
    { clipId: 'next', property: 'muted', value: false },
    'track music is muted',
  ],
  [
    'set_track_audio',
    { track_id: 'music', muted: true },
    { clipId: 'next', property: 'volume', value: { to: 80, start: 1 } },
    'track music is muted',
  ],
])('after %s %j, a sound stays silent with %j, and the model hears of it', async (tool, off, on, told) => {
  const { after } = await callTool(tool, off, film())
  const { result } = await callTool('update_clip_prop', on, after)
  expect(result.warnings).toEqual([expect.stringContaining(told)])
})

// In the sample film the volume stands in `audio`, but tools take it as a property of the clip.
// The list has to show it where a model looks for it, here as 80 for both clips.
test('a model reads how loud a clip is, wherever its record says it', async () => {
  const { result } = await callTool('list_state', { track_id: 'Musik' }, film())
  const clips = (result.state as EditorState).tracks.flatMap((one) => one.clips)
  expect(clips.map(({ id, props }) => [id, props!.volume])).toEqual([
    ['song', 80],
    ['next', 80],
  ])
})

test('a title that fades by keyframes still does so without a preset, and the model hears of it', async () => {
  // The fade starts at 1 and names no end; the title lasts 2s.
  const keyframes = [{ property: 'opacity', from: 100, to: 0, start: 1 }]
  const { after } = await callTool('animate_text', { clipId: 'title', keyframes }, film())
  // Takes away the preset for the end, of which there is none. The fade comes from keyframes and
  // goes on, which the model would otherwise believe to be gone.
  const { result } = await callTool('text_preset', { clipId: 'title', out: 'none' }, after)
  expect(result.warnings).toEqual([expect.stringContaining('still moves by its keyframes of opacity')])
})

// The track is not muted, b has no LUT and no transition at its end. Such calls succeed, as the
// wish is fulfilled, but must not add a step for the user to undo.
test.each<[string, ToolInput]>([
  ['set_track_audio', { track_id: 'Musik', muted: false }],
  ['apply_lut', { clip_id: 'b', lut: 'none' }],
  ['set_transition', { clipId: 'b', direction: 'out', kind: 'none', duration: 0 }],
])('what is so already makes no step: %s %j', async (tool, input) => {
  const { result, history } = await callTool(tool, input, film())
  expect(result).toMatchObject({ ok: true, note: 'war schon so' })
  expect(history.historyStack).toHaveLength(1)
})

// `seen` is what is read at 0 and at 1. With "Welt" at 1, the old text stands until then. Where
// the steps spell out "Hallo", the title has to begin with a space, since the finished word would
// otherwise be seen before its first letters.
test.each([
  [[{ at: 1, text: 'Welt' }], ['Hallo', 'Welt']],
  [
    [
      { at: 0.5, text: 'Ha' },
      { at: 1, text: 'Hallo' },
    ],
    [' ', 'Hallo'],
  ],
  [
    [
      { at: 0, text: '' },
      { at: 1, text: 'Hallo' },
    ],
    [' ', 'Hallo'],
  ],
])('a title whose words come by %j begins as it should', async (steps, seen) => {
  const { after } = await callTool('animate_text', { clipId: 'title', text_over_time: steps }, film())
  expect([0, 1].map((time) => textOf(clipOf(after, 'title'), time))).toEqual(seen)
})

test.each([
  [{ from: 3, to: 1, duration: 1.5 }, ['0 3', '0.5 2', '1 1']],
  [{ from: 0, to: 1000, duration: 0.1 }, ['0 0', '0.0333 333', '0.0667 667', '0.1 1000']],
])('the numbers of %j stand equally long', async (count, seen) => {
  const { after } = await callTool('animate_text', { clipId: 'title', count }, film())
  expect(clipOf(after, 'title').sourceTextKeyframes!.map(({ time, value }) => `${time} ${value}`)).toEqual(
    seen,
  )
})

// A count of 2s reaches 1000 just when the title ends, so the result is never seen. With 1.5s it
// stands for the last half second.
test.each([
  [1.5, undefined],
  [2, [expect.stringContaining('nobody can read 1000')]],
])('a title of 2 s whose number counts for %ss says whether its end is seen', async (duration, warnings) => {
  const count = { from: 0, to: 1000, duration }
  const { result } = await callTool('animate_text', { clipId: 'title', count }, film())
  expect(result.warnings).toEqual(warnings)
})

test('a title that is told to count, fade or stand still again forgets how it did before', async () => {
  // 0.1s at 30 frames has room for a few numbers, so the expected lists stay short. The clip has
  // typed text from the start, which the first count has to replace as well.
  const count = (from: number, to: number) => ({
    clipId: 'typed',
    count: { from, to, duration: 0.1, fps: 30 },
  })
  const first = await callTool('animate_text', count(0, 3), film())
  const { after } = await callTool('animate_text', count(100, 102), first.after)
  // Nothing of the count from 0 to 3 may be left among the new numbers.
  expect(clipOf(after, 'typed').sourceTextKeyframes!.map(({ value }) => value)).toEqual(['100', '101', '102'])
  const still = await callTool(
    'update_clip_prop',
    { clipId: 'typed', property: 'text', value: 'Nein' },
    after,
  )
  // A plain text has to end the count. Read at two times, it shows that no later number takes over
  // again.
  expect([0, 1].map((time) => textOf(clipOf(still.after, 'typed'), time))).toEqual(['Nein', 'Nein'])

  // The end is written as 1 and has to be understood as 100 percent.
  const fade = (duration: number) => ({
    clipId: 'title',
    keyframes: [{ property: 'opacity', from: 0, to: 1, duration }],
  })
  const quick = await callTool('animate_text', fade(0.5), film())
  const slow = await callTool('animate_text', fade(1), quick.after)
  // Just two points may be there. A third one at 0.5 would be left over from the quicker fade and
  // would end the new one too early.
  expect(clipOf(slow.after, 'title').keyframes!.opacity).toMatchObject([
    { time: 0, value: 0 },
    { time: 1, value: 100 },
  ])
})

// A new shape goes directly below words that are seen, so it can serve as their ground. Words that
// a film already covers do not count, and the shape goes on top, where it is seen itself.
test.each([
  ['words logo film', 'words NEW logo film'],
  ['logo words film', 'logo words NEW film'],
  ['cutaway words film', 'NEW cutaway words film'],
  ['film words', 'NEW film words'],
])('on the tracks %s, a shape hides no words and is seen', async (before, after) => {
  // One set of tracks for all rows, of which each row picks some in its own order. The logo is
  // small, while cutaway and film fill the picture.
  const all: Record<string, TimelineTrack> = {
    words: track('words', [clip('w', 0, 4, { type: 'text', props: { text: 'Hi' } })], { type: 'text' }),
    logo: track('logo', [clip('l', 0, 4, { type: 'image', mediaId: 'p', props: { scale: 20 } })]),
    cutaway: track('cutaway', [clip('c', 0, 4, { mediaId: 'm' })]),
    film: track('film', [clip('f', 0, 4, { mediaId: 'm' })], { isMainTrack: true }),
  }
  const state = project(
    before.split(' ').map((id) => all[id]!),
    { media },
  )
  const { after: drawn } = await callTool('add_shapes', { shapes: [{ shapeType: 'circle' }] }, state)
  expect(drawn.tracks.map(({ id }) => (id in all ? id : 'NEW')).join(' ')).toBe(after)
})

// A clip of the type shape and a drawn shape have to be stored alike, so that update_shape can
// change both. Width and height are given here under the names of a clip, and later as w.
test('a bar that was put on the timeline as a clip gets another colour and size like one that was drawn', async () => {
  const bar = { type: 'shape', width: 300, height: 100, color: 'red', start: 20, duration: 3 }
  const made = await callTool('add_clip', { clip: bar }, film())
  const id = made.result.clipId as string
  const { after } = await callTool('update_shape', { id, w: 600, fill: 'blue' }, made.after)
  // Only the width was named, so the height must still be 100.
  expect(clipOf(after, id).props).toMatchObject({
    shape: { width: 600, height: 100 },
    fill: { color: '#0000ff' },
  })
})

// A circle is described by its radius and a star by the size of its frame: 300 wide gives an outer
// radius of 150.
test('a circle is as large as its radius says, and a star keeps its size', async () => {
  const shapes = [
    { type: 'circle', radius: 50 },
    { type: 'star', w: 300, h: 300 },
  ]
  const drawn = await callTool('add_shapes', { shapes }, film())
  const [circle, star] = drawn.result.ids as [string, string]
  expect(clipOf(drawn.after, circle).props!.shape).toMatchObject({ radiusX: 50, radiusY: 50 })
  const { after } = await callTool('update_shape', { id: circle, radius: 80 }, drawn.after)
  expect(clipOf(after, circle).props!.shape).toMatchObject({ radiusX: 80, radiusY: 80 })
  // A star cannot be rounded. The refused call must leave its size alone, which is read from the
  // state after it.
  const rounder = await callTool('update_shape', { id: star, cornerRadius: 20 }, after)
  expect(rounder.result.error).toContain('a star has no roundness of its own')
  expect(clipOf(rounder.after, star).props!.shape).toMatchObject({ outerRadius: 150 })
})

// A line has no area, so its colour belongs to the stroke. Both tools have to put it there, and
// the width of 4 must not be lost.
test('a line is coloured, renamed and resized by whatever tool and name a model takes for it', async () => {
  const shapes = [{ shapeType: 'line', w: 400, color: 'rot' }]
  const drawn = await callTool('add_shapes', { shapes }, film())
  const [id] = drawn.result.ids as [string]
  for (const [name, input] of [
    ['update_shape', { id, color: 'blau', name: 'Strich' }],
    ['update_clip_prop', { clipId: id, property: 'color', value: 'blau' }],
  ] as const) {
    const { after } = await callTool(name, input, drawn.after)
    expect(clipOf(after, id).props!.stroke).toMatchObject({ color: '#0000ff', width: 4 })
    // Without a new name the line keeps the one it was given when it was drawn, "Linie".
    expect(clipOf(after, id).title).toBe(name === 'update_shape' ? 'Strich' : 'Linie')
  }
  // The size of a shape is in pixels. A percentage is refused instead of being read as 50.
  const { result } = await callTool('update_shape', { id, w: '50%' }, drawn.after)
  expect(result.error).toBe('w is in pixels, got "50%"')
})

// An alpha of 0.5 is written as 80 at the end of the colour, as 128 of 255 is about a half. "blau"
// names no alpha and keeps it, while "#0000ffff" says ff and makes the bar opaque.
test('a translucent bar stays so in another colour, until it is told to be opaque', async () => {
  const bar = { shapeType: 'rectangle', y: 800, w: 900, h: 100, fill: 'rgba(0, 0, 0, 0.5)' }
  // Both are set again in the loop, so each colour is given to the bar as the one before left it.
  let { result, after } = await callTool('add_shapes', { shapes: [bar] }, film())
  const [id] = result.ids as [string]
  for (const [fill, listed] of [
    [undefined, '#00000080'],
    ['blau', '#0000ff80'],
    ['#0000ffff', '#0000ff'],
  ]) {
    // The first round has no colour and lists the bar as it was drawn.
    if (fill) ({ after } = await callTool('update_shape', { id, fill }, after))
    ;({ result } = await callTool('list_graphic', {}, after))
    // The opacity of the clip stays at 100, as the translucence is kept in the colour and must not
    // be counted twice.
    expect(result.shapes).toMatchObject([{ id, fill: listed, opacity: 100 }])
  }
})

test('a shape that nobody sees, by itself or with its track, is listed as hidden', async () => {
  const { result, after } = await callTool('add_shapes', { shapes: [{ shapeType: 'star' }] }, film())
  const [id] = result.ids as [string]
  const { track, clip } = findClip(after.tracks, id)!
  // The same shape is hidden once by its track and once by being disabled itself. For somebody who
  // watches the film both are the same.
  for (const changed of [
    { ...track, hidden: true },
    { ...track, clips: [{ ...clip, disabled: true }] },
  ]) {
    const tracks = after.tracks.map((one) => (one === track ? changed : one))
    const listed = await callTool('list_graphic', {}, { ...after, tracks })
    expect(listed.result.shapes).toMatchObject([{ id, hidden: true }])
  }
})

// "false" leads to the value that switches the property off: normal for italic, none for the
// others. Turning off underline must not touch a line through the text, which is kept in the same
// property.
test.each([
  ['italic', 'fontStyle', 'italic', 'normal'],
  ['underline', 'textDecoration', 'underline', 'none'],
  ['underline', 'textDecoration', 'line-through', 'line-through'],
  ['uppercase', 'textTransform', 'uppercase', 'none'],
])('"%s: false" turns %s from %s to %s', async (property, name, before, then) => {
  // First sets the stored property by its own name, then switches it off by the short one that a
  // model would use.
  const set = (value: unknown, state: EditorState) =>
    callTool(
      'update_clip_prop',
      { clipId: 'title', property: value === false ? property : name, value },
      state,
    )
  const { result, after } = await set(false, (await set(before, film())).after)
  expect(result).toMatchObject({ ok: true })
  expect(clipOf(after, 'title').props?.[name]).toBe(then)
  // The same short name with false also has to be accepted for a new title.
  const made = await callTool('add_clip', { clip: { text: 'Neu', start: 12, [property]: false } }, film())
  expect(made.result).toMatchObject({ ok: true })
})

// The track music takes no pictures. The photo starts at 10, where the film ends, so it continues
// t1, and the warning explains why it is not where it was asked for.
test('a photo that is asked for among words or sounds lies with the pictures', async () => {
  const input = { trackId: 'music', clip: { mediaId: 'p', start: 10, duration: 4 } }
  const { result } = await callTool('add_clip', input, film())
  expect(result).toMatchObject({ ok: true, trackId: 't1' })
  expect(JSON.stringify(result.warnings)).toContain('track music has no place for it')
})

test('a film laid over another one is heard instead of it; words stay that are heard below a silent one', async () => {
  // Lays the first 2s of the film over the timeline from 2 to 4.
  const input = { media_id: 'm', mode: 'overwrite', source_out: 2, timeline_time: 2 }
  const said = track('said', [clip('u', 1, 4, { type: 'text', isCaption: true })], { type: 'text' })
  const state = { ...film(), tracks: [said, ...film().tracks] }
  // A photo is silent, so what was said goes on below it and the caption stays whole from 1 to 5.
  const below = await callTool('insert_from_source', { ...input, media_id: 'p' }, state)
  expect(layout(below.after, 'said')).toBe('u 1–5')
  const { result, after } = await callTool('insert_from_source', input, state)
  // A film brings its own sound, so the words from 2 to 4 are no longer heard. Their caption and
  // the old sound are cut there. The ids of the pieces are left open, as only their places matter.
  expect(layout(after, 'said')).toMatch(/^\S+ 1–2, \S+ 4–5$/)
  expect(layout(after, 'voice')).toMatch(/^\S+ 0–2, \S+ 4–6$/)
  // The new picture is the second clip, between the two parts of a, and the answer has to name it.
  expect(result.newClipIds).toContain(after.tracks.find(({ id }) => id === 't1')!.clips[1]!.id)
})

// The new sound goes to the same track as the old one. The hole from 2 to 4 must be made first and
// then filled, so three pieces follow each other without a gap.
test('a film laid over another one is heard, too, where its sound goes to the track of the old one', async () => {
  const input = { media_id: 'm', mode: 'overwrite', source_out: 2, timeline_time: 2 }
  const patched = { ...film(), trackTargets: { video: null, audio: 'voice' } }
  const { after } = await callTool('insert_from_source', input, patched)
  expect(layout(after, 'voice')).toMatch(/^\S+ 0–2, \S+ 2–4, \S+ 4–6$/)
})

test('a film takes the place of one shot where the next begins but for the last digits of its time', async () => {
  // Thirtieths of a second cannot be written exactly as binary numbers, so start plus length may
  // differ from `next` in the last digits.
  const [start, next] = [12 / 30, 22 / 30]
  const sound = clip('sound', next, 6, { type: 'audio', mediaId: 'm' })
  const tracks = [
    track('t1', [clip('b', start, 1 / 3, { mediaId: 'm' }), clip('a', next, 6, { mediaId: 'm' })]),
    track('voice', [sound], { type: 'audio' }),
  ]
  const input = { media_id: 'm', mode: 'overwrite', source_out: 1 / 3, timeline_time: start }
  const { result, after } = await callTool('insert_from_source', input, { ...film(), tracks })
  expect(result).toMatchObject({ ok: true })
  // Such a difference must not count as an overlap. Otherwise the sound of the next shot would
  // lose a tiny piece of its beginning, or be refused as in the way.
  expect(clipOf(after, 'sound')).toEqual(sound)
})

test('what a scene shows and says is found, and fills an upright picture with the rest of the film', async () => {
  const wide = media.map((item) => ({ ...item, width: 1920, height: 1080 }))
  // Only a and title are named, but the linked sound is expected inside the scene as well.
  const nest = { clipIds: ['a', 'title'], name: 'Szene', compositionId: 'scene' }
  const state = run({ ...film(), media: wide }, { type: 'PRECOMPOSE_CLIPS', payload: nest })
  // Looks for a text and for the id of a sound. Both lie within the scene, so the answer has to
  // name the scene's clips and say how to open it.
  for (const query of ['hallo', 'sound']) {
    const { result } = await callTool('list_state', { query }, state)
    expect(JSON.stringify(result)).toMatch(
      /"inside":{"clips":\["Hallo","a","sound"\],"help":"[^"]*double click/,
    )
  }
  // The wide film has to fill an upright picture, also where it lies in a composition.
  const { after } = await callTool('set_canvas', { width: 1080, height: 1920, fill: true }, state)
  const inner = after.compositions.find(({ id }) => id === 'scene')!.tracks.flatMap(({ clips }) => clips)
  expect(inner.find(({ id }) => id === 'a')!.props!.fitMode).toBe('cover')
})

// A cut of several cameras has one track for the result and hidden ones for the cameras. It is
// tested as the open timeline and as a composition within a film.
test.each(['open', 'nested'])('a cut of several cameras that is %s fills an upright picture', async (how) => {
  const wide = media.map((item) => ({ ...item, width: 1920, height: 1080 }))
  const cut = { ...track('cut', [clip('a', 0, 8, { mediaId: 'm' })]), isMulticamOutput: true }
  const tracks = [cut, { ...track('angle', [clip('b', 0, 8, { mediaId: 'm' })]), hidden: true }]
  const scene = clip('scene', 0, 8, { type: 'precomp', compositionId: 'cut' })
  const film = project(how === 'open' ? tracks : [track('t1', [scene])], { media: wide })
  // The composition is copied from the first one, with its own id and tracks, so that the clip
  // scene has something to refer to.
  const compositions = [...film.compositions, { ...film.compositions[0]!, id: 'cut', tracks }]
  const fill = { width: 1080, height: 1920, fill: true }
  const { after } = await callTool('set_canvas', fill, how === 'open' ? film : { ...film, compositions })
  // Gathers clips of the open timeline and of all compositions, so one check serves both cases.
  const all = [after, ...after.compositions].flatMap((one) => one.tracks.flatMap(({ clips }) => clips))
  expect(all.filter(({ props }) => props?.fitMode === 'cover').map(({ id }) => id)).toContain('a')
})

test('set_speed of one of several cameras names those that play with it', async () => {
  // c1 and c2 last from 0 to 8 and c3 until 9. Just c2 has the same place and length, which is
  // what marks it as playing together with c1.
  const cameras = ['c1', 'c2', 'c3'].map((id) => track(`t${id}`, [clip(id, 0, id === 'c3' ? 9 : 8)]))
  const { result } = await callTool('set_speed', { clip_id: 'c1', rate: 2 }, project(cameras))
  expect(JSON.stringify(result.warnings)).toContain('c2 played together with it')
})

// The title starts at 9 and its keyframes should count from there. Times from 9 to 12 lie behind
// its 5s, so they can only mean the film and become 0 to 3. Times from 0 to 3 fit as they are.
test.each([
  [
    [9, 12],
    [0, 3],
  ],
  [
    [9, 10],
    [0, 1],
  ],
  [
    [0, 3],
    [0, 3],
  ],
])('keyframes of a new title at 9 s, 5 s long, given for %j s are seen', async ([from, to], times) => {
  const clip = { text: 'Neu', start: 9, duration: 5, keyframes: { opacity: keys([from!, 0], [to!, 100]) } }
  const { result, after } = await callTool('add_clip', { clip }, film())
  expect(clipOf(after, result.clipId as string).keyframes!.opacity!.map(({ time }) => time)).toEqual(times)
})

// At half speed the sound of 4s needs 8. Where the next sound belongs to a picture of its own, it
// cannot give way, so there is room for 4s. Music can move on and leaves room for all 8.
test.each([
  ['that of the next picture', ['a', 'b'], 4],
  ['music', ['a'], 8],
])('a slower sound of a picture is as long as told, before %s', async (_, pictures, duration) => {
  const sounds = [clip('sound_a', 0, 4, { type: 'audio' }), clip('sound_b', 4, 4, { type: 'audio' })]
  // Links just the pictures that the row names, which is the only difference between the two
  // cases.
  const linkedPairs = pictures.map((id) => ({
    id1: id,
    id2: `sound_${id}`,
    videoClipId: id,
    audioClipId: `sound_${id}`,
  }))
  const row = [track('t1', [clip('a', 0, 4), clip('b', 4, 4)]), track('s', sounds, { type: 'audio' })]
  const slower = { clip_id: 'sound_a', rate: 0.5 }
  const { result, after } = await callTool('set_speed', slower, project(row, { linkedPairs }))
  // The length in the answer has to agree with the clip itself, as a model plans its next calls by
  // it.
  expect(result.duration).toBe(duration)
  expect(clipOf(after, 'sound_a').duration).toBe(duration)
})

// Changing a sound alone can leave something behind: a picture that keeps its pace, or a caption
// whose words are no longer heard. A short noise or a sound marked as an effect says no words, so
// deleting it needs no warning although the caption lies at the same time.
test.each<[string, ToolInput, string[]]>([
  ['set_speed', { clip_id: 'sound', rate: 2 }, ['the sound of a, which keeps its pace']],
  ['delete_clip', { clipId: 'voice' }, ['1 caption with its words stayed']],
  ['delete_clip', { clipId: 'door' }, []],
  ['delete_clip', { clipId: 'wind' }, []],
])('%s of a sound alone tells what it leaves behind: %j', async (name, input, warnings) => {
  // Lasts from 6 to 8, just as long as the caption "Hier", so that one clearly belongs to it.
  const spoken = clip('voice', 6, 2, { type: 'audio', props: { isSpeech: true } })
  const noises = [
    clip('door', 6.5, 0.5, { type: 'audio' }),
    clip('wind', 5, 4, { type: 'audio', essentialSoundType: 'sfx' }),
  ]
  // Each sound gets a track of its own, since they overlap in time.
  const tracks = [
    track('cc', [heard('Hier', 6)], { type: 'text' }),
    ...film().tracks,
    ...[spoken, ...noises].map((one) => track(`t-${one.id}`, [one], { type: 'audio' })),
  ]
  const { result } = await callTool(name, input, { ...film(), tracks })
  expect(result.warnings ?? []).toEqual(warnings.map((told) => expect.stringContaining(told)))
})

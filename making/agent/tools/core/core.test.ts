/*
 * Calls the tools by name through callTool on small films built by hand, and checks what a model
 * gets back and what became of the film. A call gives the result, the state after it and, where a
 * test asks for it, the history; longer stories feed that state into the next call. Positions are
 * mostly compared as text from layout, such as "a 0–4, b 4–8". Without a film of its own a call
 * runs on a ready one, in which the clips a and b meet at 4 s.
 */
import { describe, expect, test } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { interview } from '@/common/editing/anyInterview/film'
import { clip, clipOf, layout, project, run, track } from '@/common/editing/testing'
import { keyframeValueAt } from '@/common/keyframes'
import { seenFit } from '@/common/layout'
import { followingKeyframes, PIN_KEYS } from '@/common/motion'
import { canvasOf, clipEnd, type EditorState, sourceRange } from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import { transitionOver } from '@/common/timeline'
import { beach, callTool } from '../../testing'
import type { ToolInput } from '../../types'
import { STATE_CHARACTERS } from '../state/fit'

// Points count from the beginning of the piece: inPoint 2 in the piece 60–66 is second 62 of the
// match. A number larger than the piece is long is expected to be a second of the match itself, so
// source_in 61 stays 61, while source_out 4 beside it becomes 64. In the same way outPoint 20 of
// the 15 s piece 5–20 is its end.
test.each<[string, ToolInput, number[]]>([
  ['add_clip', { clip: { mediaId: 'goal', start: 8 } }, [60, 66]],
  ['add_clip', { clip: { mediaId: 'goal', start: 8, inPoint: 2, duration: 3 } }, [62, 65]],
  ['insert_from_source', { media_id: 'goal', mode: 'insert', timeline_time: 8 }, [60, 66]],
  ['insert_from_source', { media_id: 'goal', mode: 'insert', source_in: 61, source_out: 4 }, [61, 64]],
  ['insert_from_source', { media_id: 'teams', mode: 'insert', source_in: 0, source_out: 7 }, [5, 12]],
  ['add_clip', { clip: { mediaId: 'teams', start: 8, inPoint: 0, outPoint: 20 } }, [5, 20]],
])('%s takes a piece with a name of its own out of its match: %j', async (name, input, [from, to]) => {
  const traits = { microphones: 4 } as never
  const match = { type: 'video', duration: 5700, isSubclip: true, traits } as const
  const media = [
    { ...match, id: 'goal', name: 'Tor 1', subclipIn: 60, subclipOut: 66 },
    { ...match, id: 'teams', name: 'Einlauf', subclipIn: 5, subclipOut: 20 },
  ]
  const { after } = await callTool(name, input, project([track('t1', [clip('a', 0, 8)])], { media }))
  // The tools choose the id of the new clip, so it is found by its medium, on whichever track it
  // was laid.
  const made = after.tracks
    .flatMap(({ clips }) => clips)
    .find(({ mediaId }) => /goal|teams/.test(mediaId ?? ''))!
  // Each who spoke into one of its microphones is heard in the middle.
  expect(made.audio?.effects).toHaveProperty('channelFill')
  expect([made.inPoint, made.outPoint]).toEqual([from, to])
})

// The new clip begins at 8, where a ends, and on the same track: a second track would show up as a
// second list.
test('a film that is laid without a time goes on behind the last picture', async () => {
  const media = [{ id: 'wood', name: 'Holz', type: 'video', duration: 3 } as const]
  const film = project([track('t1', [clip('a', 0, 8)])], { media })
  const { after } = await callTool('add_clip', { clip: { mediaId: 'wood' } }, film)
  expect(after.tracks.map(({ clips }) => clips.map(({ start }) => start))).toEqual([[0, 8]])
})

test('a voice that was made goes along with its picture wherever it is laid', async () => {
  // spokenBy is what tells a made voice from other sounds here; the call itself says nothing about
  // speech.
  const media = [{ id: 'said', name: 'Anna', type: 'audio', duration: 3, spokenBy: 'anna' } as const]
  const film = project([track('t1', [clip('a', 0, 8)])], { media })
  const { after } = await callTool('add_clip', { clip: { mediaId: 'said', start: 2 } }, film)
  const laid = after.tracks.flatMap(({ clips }) => clips).find(({ mediaId }) => mediaId === 'said')
  expect(laid?.props?.isSpeech).toBe(true)
})

// At 3840 × 2160 a text or sticker without a size of its own is expected at scale 200. Once a
// fontSize is given the scale stays 100, and a scale that was given is kept as it is.
test.each<[ToolInput, number]>([
  [{ text: 'Hallo' }, 200],
  [{ type: 'sticker', emoji: '🎉' }, 200],
  [{ text: 'Hallo', fontSize: 90 }, 100],
  [{ text: 'Hallo', props: { scale: 150 } }, 150],
])('%j is as large in a 4K film as in others unless its size is said', async (wanted, scale) => {
  const { canvasSettings } = project([])
  const film = project([track('t1', [])], {
    canvasSettings: { ...canvasSettings, width: 3840, height: 2160 },
  })
  const { after } = await callTool('add_clip', { clip: { ...wanted, start: 0, duration: 3 } }, film)
  expect(after.tracks.flatMap(({ clips }) => clips)[0]!.props?.scale).toBe(scale)
})

// The expected texts are parts of the whole message. Clip a covers 0–4, so 4 is its edge and out
// of range, while 3.99 is inside but too near to the edge for a cut. The second row writes clip_id
// and still fails only at splitTime, so that spelling is accepted. An in point of 3 with an out
// point of 2 would leave -1 s.
test.each<[string, ToolInput, string]>([
  ['split_clip', { clipId: 'a', splitTime: 4 }, 'splitTime 4 is outside clip range [0, 4]'],
  ['split_clip', { clip_id: 'a', splitTime: 'bald' }, 'splitTime must be a number, got "bald"'],
  ['split_clip', { clipId: 'a', splitTime: 3.99 }, 'less than a frame from the edge'],
  ['delete_clip', { clipId: 'z' }, 'clip z not found'],
  [
    'trim_clip',
    { clipId: 'a', newStart: 0, newDuration: 5, newInPoint: 0, newOutPoint: 5 },
    'may not overlap',
  ],
  [
    'import_media',
    { id: 'n', name: 'N', url: 'u', type: 'pdf' },
    'type must be one of video, audio, image, got "pdf"',
  ],
  [
    'import_media',
    { id: 'n', name: 'Musik', url: 'https://musik.example/froh.mp3', type: 'audio' },
    'never make a file up',
  ],
  ['set_canvas', { width: 15, height: 600 }, 'width must be a number >= 16'],
  ['set_playhead', { time: -1 }, 'time must be a non-negative number'],
  ['set_project_name', { name: ' ' }, 'name must be a non-empty string'],
  ['add_track', { track: { id: 'v2', type: 'video' } }, 'track id v2 already exists'],
  [
    'set_transition',
    { clipId: 'a', direction: 'up', kind: 'fade', duration: 1 },
    'direction must be one of in, out, got "up"',
  ],
  ['add_clip', { clip: { type: 'video', start: 1, duration: 'kurz' } }, 'clip.duration must be a number'],
  [
    'add_clip',
    { trackId: 'v2', clip: { id: 'n', type: 'video', start: 3, duration: 2 } },
    'start it at 8s or later',
  ],
  ['add_clip', { clip: { type: 'video', start: 9, duration: 2 } }, 'a video clip needs mediaId'],
  ['add_clip', { clip: { type: 'graphic', start: 9, duration: 2 } }, 'call insert_graphic or create_graphic'],
  [
    'add_clip',
    { clip: { type: 'film', start: 9, duration: 2 } },
    'clip.type must be one of video, audio, image',
  ],
  ['add_clip', { clip: { type: 'video', mediaId: 'x', start: 9, duration: 2 } }, 'media x not found'],
  ['add_clip', { clip: { text: ' ', start: 9 } }, 'missing: clip.text'],
  ['add_clip', { clip: { type: 'text', props: { text: { de: 'Hallo' } }, start: 9 } }, 'missing: clip.text'],
  ['trim_clip', { clipId: 'a', newInPoint: 3, newOutPoint: 2 }, 'newOutPoint behind newInPoint'],
  ['update_clip_prop', { clipId: 'a', property: 'duration', value: 2 }, 'use trim_clip'],
  ['update_clip_prop', { clipId: 'a', property: 'crop', value: 10 }, 'use "cropTop"'],
  ['update_clip_prop', { clipId: 'a', property: 'cropLeft', value: 200 }, 'from 0 to 99, in percent'],
  [
    'add_clip',
    { clip: { type: 'solid', start: 9, duration: 2, animation: 'fade-in' } },
    'opacity with a value',
  ],
  ['update_clip_prop', { clipId: 'a', property: 'borderRadius', value: 10 }, 'Frame › Maskenform'],
  ['fly', {}, 'unknown tool: fly'],
])('%s %j tells the model what to do instead', async (name, input, error) => {
  const { result, history } = await callTool(name, input)
  expect(result).toMatchObject({ ok: false, error: expect.stringContaining(error) })
  // A refused call must add no step to the history, which holds one entry from the beginning.
  expect(history.historyStack).toHaveLength(1)
})

test('something of a picture stays, whatever is cut off on its other side', async () => {
  // With 60 percent gone at the top 40 are left, and the bottom may take 39 of them at most. On an
  // uncropped picture a single side may go up to 99.
  const cropped = project([track('v2', [clip('a', 0, 4, { props: { cropTop: 60 } })])])
  const { result } = await callTool(
    'update_clip_prop',
    { clipId: 'a', property: 'cropBottom', value: 60 },
    cropped,
  )
  expect(result).toMatchObject({ ok: false, error: expect.stringContaining('from 0 to 39') })
})

// A recording seldom lasts whole frames, and models round its ends.
test.each<[string, ToolInput, [string, number, number][]]>([
  [
    'extract_range',
    { in_time: 4.17, out_time: 8.34 },
    [
      ['one', 0, 4.171],
      ['three', 4.171, 4],
    ],
  ],
  [
    'lift_range',
    { in_time: 4.17, out_time: 8.34 },
    [
      ['one', 0, 4.171],
      ['three', 8.342, 4],
    ],
  ],
  [
    'split_clip',
    { clipId: 'one', splitTime: 2.013 },
    [
      ['one_a', 0, 2],
      ['one_b', 2, 2.171],
      ['two', 4.171, 4.171],
      ['three', 8.342, 4],
    ],
  ],
])('%s %j leaves no flash of a clip', async (name, input, expected) => {
  // At 25 fps a frame lasts 0.04 s. The asked 4.17 and 8.34 lie 0.001 and 0.002 s ahead of the
  // cuts at 4.171 and 8.342, so they mean these cuts: extract_range takes out just the second clip
  // and closes up, lift_range leaves its place empty. The split at 2.013 falls on frame 50, which
  // is 2 s, and leaves 2.171 s behind it.
  const clips = [clip('one', 0, 4.171), clip('two', 4.171, 4.171), clip('three', 8.342, 4)]
  const { after } = await callTool(name, input, project([track('t1', clips)], { fps: 25 }))
  const found = after.tracks[0]!.clips.map(({ id, start, duration }) => [id, start, duration])
  // closeTo lets times differ by less than 0.005, so it wouldn't notice a shift of a thousandth.
  // What gives a flash away is the length of the list: a leftover sliver would be one clip too
  // many.
  expect(found).toEqual(expected.map(([id, ...times]) => [id, ...times.map((time) => expect.closeTo(time))]))
})

test.each([
  [{ type: 'effect', effectId: 'flash' }, 'overlay'],
  [{ type: 'graphic', graphicDocument: {} }, 'video'],
  [{ type: '3dModel', modelData: {} }, 'video'],
])('add_clip puts %j on a track of the kind %s', async (fields, kind) => {
  // No track is named in the call, so the tool has to choose or make one. The answer's trackId
  // leads to it.
  const { result, after } = await callTool('add_clip', { clip: { ...fields, start: 90, duration: 2 } })
  expect(after.tracks.find(({ id }) => id === result.trackId)?.type).toBe(kind)
})

// In both cases the existing track has room from 0 to 4 s: it is empty, or its only effect lies at
// 8 s. Music still has to go elsewhere, and as "Audio 1" is taken the new track counts on from it.
test.each([
  ['the sounds of the films', [], { isMainAudioTrack: true }],
  ['effects', [clip('boom', 8, 1, { type: 'audio', essentialSoundType: 'sfx' })], {}],
])('music beside %s gets a track with a name of its own', async (_, clips, more) => {
  const sounds = track('a1', clips, { type: 'audio', name: 'Audio 1', ...more })
  const song = { id: 'song', name: 'Lied', type: 'audio', url: 'local-media://lied.mp3' } as const
  const film = project([track('t1', [clip('a', 0, 4)]), sounds], { media: [song] })
  const music = { type: 'audio', url: song.url, start: 0, duration: 4 }
  const { result, after } = await callTool('add_clip', { clip: music }, film)
  expect(after.tracks.find(({ id }) => id === result.trackId)?.name).toBe('Audio 2')
})

test('a title that is copied with its look has no outline, box or shadow that the other one had not', async () => {
  // The colours are those of a box, a shadow and an outline that are switched off. Laying the copy
  // must not take a colour as a wish to see the thing it belongs to.
  const off = { bgBoxEnabled: false, shadowEnabled: false, outlineWidth: 0 }
  const props = { text: 'Hi', ...off, bgBoxColor: '#112233', shadowColor: '#112233', outlineColor: '#112233' }
  // Inside this test clip is the input for the tool and hides the helper of the same name.
  const clip = { type: 'text', start: 90, duration: 2, props }
  const { result, after } = await callTool('add_clip', { clip })
  expect(clipOf(after, result.clipId as string).props).toMatchObject(off)
})

describe('a text clip', () => {
  // Name and number of clips of each text track, in the order of the tracks, so a new track and
  // its place show up together.
  const texts = (state: ReturnType<typeof beach>) =>
    state.tracks.filter(({ type }) => type === 'text').map(({ name, clips }) => [name, clips.length])

  test('needs nothing but its words: it gets a track of its own and can be read', async () => {
    // The input holds a backslash and an n, as models often write them, and the clip must get a
    // real line break. Type, start and length are left out, too: text alone makes it a text clip
    // of 5 s from 0.
    const { result, after } = await callTool(
      'add_clip',
      { clip: { text: 'Hallo\\nWelt' } },
      beach({ projectDuration: 8 }),
    )
    expect(texts(after)).toEqual([['Text', 1]])
    expect(clipOf(after, result.clipId as string)).toMatchObject({
      type: 'text',
      start: 0,
      duration: 5,
      props: { text: 'Hallo\nWelt' },
    })
  })

  test('moves to another track when its own is taken', async () => {
    // The old title covers 0–5 on this track, so the new one at 1–3 has no room there. It has to
    // get a track of its own ahead of t, while the old one stays alone and unchanged in number.
    const words = { ...track('t', [clip('old', 0, 5, { type: 'text' })]), type: 'text' as const }
    const input = { trackId: 't', clip: { id: 'new', text: 'Neu', start: 1, duration: 2 } }
    const { after } = await callTool('add_clip', input, project([words]))
    expect(texts(after)).toEqual([
      ['Text', 1],
      ['t', 1],
    ])
  })
})

test('a clip plays its medium, and can be trimmed out to all of it', async () => {
  const media = [
    { id: 'm', name: 'Strand.mp4', type: 'video' as const, url: 'local-media://s', duration: 30 },
  ]
  // The out point isn't given and follows from the rest: 5 + 2 = 7. Title, url and the full 30 s
  // come from the medium, and with originalDuration the clip can later be trimmed beyond its 2 s.
  const input = { clip: { type: 'video', mediaId: 'm', start: 9, duration: 2, inPoint: 5 } }
  const { result, after } = await callTool('add_clip', input, beach({ media }))
  expect(clipOf(after, result.clipId as string)).toMatchObject({
    title: 'Strand.mp4',
    url: 'local-media://s',
    originalDuration: 30,
    outPoint: 7,
  })
})

// Both sizes go up to the next even number. The answer has the sizes that were set, not those
// asked for, and the note shows both.
test('odd sizes of the picture are rounded, and the model is told', async () => {
  const { result, after } = await callTool('set_canvas', { width: 1081, height: 607 })
  expect(result).toMatchObject({
    width: 1082,
    height: 608,
    note: expect.stringContaining('1081x607 → 1082x608'),
  })
  expect(after.canvasSettings).toMatchObject({ width: 1082, height: 608 })
})

test('an upright film is filled by the clips that would leave black bars, and the model hears of them', async () => {
  // One picture is wide and one is upright, so in the upright film only clips of the wide one can
  // leave bars above and below.
  const media = [
    { id: 'wide', name: 'Meer.mp4', type: 'video' as const, width: 1920, height: 1080 },
    { id: 'high', name: 'Turm.mp4', type: 'video' as const, width: 1080, height: 1920 },
  ]
  const autoReframe = { enabled: true, targetAspect: '9:16' }
  // Gives 20 at 0 s and -20 at 1 s: a small movement around the centre, which must not count as a
  // place chosen for the picture.
  const wiggling = [0, 1].map((time) => ({ time, value: 20 - 40 * time }))
  // Of these ten, a, f, h, i and j are to be filled. b fits by its shape, c is a small picture set
  // aside, d belongs to a split layout, e is reframed on its own, and g was moved away in height.
  // A shift to the side as in f, a wiggle or a crop doesn't keep a clip from being filled.
  const film = [
    clip('a', 0, 2, { mediaId: 'wide' }),
    clip('b', 2, 2, { mediaId: 'high' }),
    clip('c', 4, 2, { mediaId: 'wide', props: { scale: 40, posX: 300 } }),
    clip('d', 6, 2, { mediaId: 'wide', props: { splitLayout: 'split-left', cropW: 50 } }),
    clip('e', 8, 2, { mediaId: 'wide', props: { quality: { autoReframe } } }),
    clip('f', 10, 2, { mediaId: 'wide', props: { scale: 130, posX: 100 } }),
    clip('g', 12, 2, { mediaId: 'wide', props: { scale: 130, posY: -400 } }),
    clip('h', 14, 2, { mediaId: 'wide', keyframes: { posX: wiggling, posY: wiggling } }),
    clip('i', 16, 2, {
      mediaId: 'wide',
      props: { expressions: { posX: { type: 'wiggle' } } },
    }),
    // Cut square on purpose.
    clip('j', 18, 2, { mediaId: 'wide', props: { cropLeft: 22, cropRight: 22 } }),
  ]
  const state = project([track('t1', film)], { media })
  const phone = { width: 1080, height: 1920 }
  // A finer film of a wide shape brings no bars, so nothing is told, although the size changed.
  const finer = await callTool('set_canvas', { width: 3840, height: 2160 }, state)
  expect(finer.result).not.toHaveProperty('note')
  // Without fill the tool only counts the pictures that would leave bars; the 5 are the same ones
  // that end up as cover below. The second call starts from the film that is upright already, so
  // filling must also work when the size no longer changes.
  const { result, after } = await callTool('set_canvas', phone, state)
  expect(result.note).toMatch(/^5 of the film's pictures .* fill true/)
  const { result: filled, after: then } = await callTool('set_canvas', { ...phone, fill: true }, after)
  expect(filled).not.toHaveProperty('note')
  // Locks a in the film that is upright but not filled yet, so the fill has to pass it by and say
  // so.
  const locked = run(after, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'a', props: { locked: true } } })
  const { result: held } = await callTool('set_canvas', { ...phone, fill: true }, locked)
  expect(held.note).toMatch(/^What is locked keeps its black bars/)
  // In the order of the film from a to j. Undefined means that the clip was left without a
  // fitMode, not that it was set to another one.
  expect(film.map(({ id }) => clipOf(then, id).props?.fitMode)).toEqual([
    'cover',
    undefined,
    undefined,
    undefined,
    undefined,
    'cover',
    undefined,
    'cover',
    'cover',
    'cover',
  ])
})

test.each([
  [3840, 2160],
  [1920, 1920],
])(
  'pictures that were enlarged until they fill the film are not enlarged again at %s × %s',
  async (width, height) => {
    // At 3840 × 2160 the upright picture fits in at 1215 × 2160 and needs a scale of about 316 to
    // reach both sides; in the square 1920 × 1920 it needs about 178. With 320 it fills both
    // already, and cover on top of that would enlarge it again.
    const media = [
      { id: 'high', name: 'Turm.mp4', type: 'video' as const, width: 1080, height: 1920 },
      { id: 'photo', name: 'Foto', type: 'image' as const, width: 4000, height: 3000 },
    ]
    // Both ends of the zoom, 320 and 340, are large enough to fill the frame, so it is never seen
    // with bars. The size has to be read from the moves here, as the clip has no scale among its
    // props.
    const zoom = {
      scale: [
        { time: 0, value: 320 },
        { time: 2, value: 340 },
      ],
    }
    const film = [
      clip('a', 0, 2, { mediaId: 'high', props: { scale: 320 } }),
      clip('b', 2, 2, { mediaId: 'high', keyframes: zoom }),
      clip('c', 4, 2, { type: 'image', mediaId: 'photo' }),
    ]
    const state = project([track('t1', film)], { media })
    const { result, after } = await callTool('set_canvas', { width, height, fill: true }, state)
    expect(result).not.toHaveProperty('note')
    // Compared with cover rather than read as it is, because a clip that was left alone may have
    // no fitMode at all.
    expect(film.map(({ id }) => clipOf(after, id).props?.fitMode === 'cover')).toEqual([false, false, true])
  },
)

// Turned by 90 degrees the photo is seen as 3000 × 4000; without 12.5 percent on both sides it is
// 3000 × 3000. In both cases its shape differs from that of the file, so a fit reckoned from the
// file alone would be wrong.
test.each([{ rotation: 90 }, { frameAspect: '1:1', cropLeft: 12.5, cropRight: 12.5 }])(
  'a photo fills the frame, and is whole in it again, as it is seen with %j',
  async (props) => {
    const photo = { id: 'photo', name: 'Foto', type: 'image', width: 4000, height: 3000 } as const
    const film = project([track('t1', [clip('a', 0, 4, { type: 'image', mediaId: 'photo', props })])], {
      media: [photo],
    })
    // Sets one fit and checks it with seenFit, which tells how the clip is seen and not just what
    // was stored. It gives back the film so that the next fit starts from there.
    const laidAs = async (value: string, state: EditorState) => {
      const set = { clipId: 'a', property: 'fitMode', value }
      const { result, after } = await callTool('update_clip_prop', set, state)
      expect(result).not.toHaveProperty('warnings')
      expect(seenFit(clipOf(after, 'a'), photo, canvasOf(after))).toBe(value)
      return after
    }
    // The inner call runs first, so contain has to undo what cover did to the clip, not merely
    // leave an untouched photo whole.
    await laidAs('contain', await laidAs('cover', film))
  },
)

test('a title that was typed by hand can be copied to the same place', async () => {
  // These props are of the kind that the editor leaves behind after typing, with empty and null
  // values among them. None of them may stop the copy from being laid.
  const lines = { textWidth: 972, wrapToWidth: true }
  const look = { shadowEnabled: true, shadowDistance: 8, wordStyles: [], textPath: null }
  const props = { text: 'Hallo', x: 50, y: 50, posX: 0, posY: -200, fontSize: 60, ...lines, ...look }
  const animation = { in: { presetId: 'fade-in', durationMs: 800 } }
  const film = project([
    track('titles', [clip('t', 0, 3, { type: 'text', props, animation })], { type: 'text' }),
  ])
  // The copy is made from what list_state shows, not from the film itself. Whatever the listing
  // changes or leaves out has to come back right through add_clip, above all the place of the
  // title.
  const { result } = await callTool('list_state', {}, film)
  const [known] = (result.state as EditorState).tracks[0]!.clips
  const copy = { type: 'text', start: 5, duration: 3, props: known!.props, animation: known!.animation }
  const { result: made, after } = await callTool('add_clip', { clip: copy }, film)
  const title = clipOf(after, made.clipId as string)
  expect(title.props).toMatchObject({ posX: 0, posY: -200, shadowDistance: 8 })
  expect(title.animation).toEqual(animation)
})

test('a transition lies on the cut between two clips', async () => {
  const { after, result } = await callTool('set_transition', {
    clipId: 'a',
    direction: 'out',
    kind: 'fade',
    duration: 0.5,
  })
  expect(result).not.toHaveProperty('note')
  expect(clipOf(after, 'a').transitionOut).toMatchObject({ type: 'fade' })
  const { result: listed } = await callTool('list_state', {}, after)
  // The transition belongs to both clips of the cut, so the listing names it twice. Each time it
  // must have the full 0.5 s, not the share on one side of the cut.
  expect(JSON.stringify(listed).match(/"type":"fade","name":"Überblendung","duration":[\d.]+/g)).toEqual(
    Array.from({ length: 2 }, () => '"type":"fade","name":"Überblendung","duration":0.5'),
  )
  // b has nothing behind it, so its out transition plays on b alone, and the note says so along
  // with the side to which the picture leaves.
  const last = await callTool('set_transition', {
    clipId: 'b',
    direction: 'out',
    kind: 'slide-left',
    duration: 0.5,
  })
  expect(last.result.note).toMatch(/no following clip.* leaves to the right/)
})

// At the cut between a and b a transition can take up both clips of 4 s, which makes 8. At the end
// of b there is only b itself, hence 4.
test.each([
  ['a', 'out', 20, 8],
  ['b', 'out', 20, 4],
  ['b', 'in', 2, 2],
])(
  'the transition of clip %s at its %s for %d s is told to last %d s',
  async (clipId, direction, asked, played) => {
    const input = { clipId, direction, kind: 'fade', duration: asked }
    const { result } = await callTool('set_transition', input)
    expect(result.duration).toBe(played)
    // A warning comes exactly when the length that plays isn't the one that was asked for.
    expect('warnings' in result).toBe(asked !== played)
  },
)

test('of a long project a model reads as much as it can take, and finds the clip that was meant', async () => {
  // A thousand clips of 1 s each, numbered like their start, so the place of a clip can be read
  // from its id: c500 lies at the playhead.
  const clips = Array.from({ length: 1000 }, (_, i) =>
    clip(`c${i}`, i, 1, { title: `Aufnahme ${i}`, mediaId: `m${i}` }),
  )
  const media = clips.map(({ mediaId, title }) => ({
    id: mediaId!,
    name: `${title}.mp4`,
    type: 'video' as const,
  }))
  const beats = Array.from({ length: 80 }, (_, i) => ({ id: `beat${i}`, time: i }))
  const state = project([track('v2', clips)], {
    media,
    markers: beats,
    mediaBins: [{ id: 'raw', name: 'Rohmaterial', color: null, parentId: null, mediaIds: ['m1'] }],
    playheadPosition: 500,
    selectedClipIds: ['c7'],
  })
  const { result } = await callTool('list_state', {}, state)
  // The limit holds for the state; the answer around it, with its note, gets another 1000
  // characters.
  expect(JSON.stringify(result).length).toBeLessThan(STATE_CHARACTERS + 1000)
  const shown = JSON.stringify(result.state)
  // Of a shortened listing the selected clip and the one at the playhead must still be part,
  // though they lie almost 500 clips apart.
  expect(shown).toContain('"c7"')
  expect(shown).toContain('"c500"')
  expect(shown).toContain('"Rohmaterial"')
  expect(result.note).toContain('of 1000 clips')
  // Markers have a limit of their own, and the note names both numbers, so the model knows that 30
  // are missing.
  expect(result.note).toContain('Of 80 markers these are the first 50')
  const found = await callTool('list_state', { query: 'aufnahme 912' }, state)
  // The query is written in small letters and still finds the title. It finds the medium by its
  // name, too. The scale of 100 isn't set on the clip, so the listing fills in what holds by
  // default. A list in toMatchObject must have the same length, so no second clip may be found.
  expect(found.result).toMatchObject({
    state: { tracks: [{ clips: [{ id: 'c912', props: { scale: 100 } }] }], media: [{ id: 'm912' }] },
  })
  // The end doesn't count: c22 begins at 22 and isn't shown.
  const range = await callTool('list_state', { from: 20, to: 22 }, state)
  expect(range.result).toMatchObject({ state: { tracks: [{ clips: [{ id: 'c20' }, { id: 'c21' }] }] } })
})

test('a transition that lasts longer stays as it was set, and another one brings its own sound', async () => {
  // A light leak with its own colours and without a sound. A call that names the same kind may
  // change its length only.
  const own = { type: 'light-leak', duration: 0.3, params: { colors: ['#00FF00'], direction: 'up' } }
  const payload = { clipAId: 'a', clipBId: 'b', transition: own }
  const row = run(project([track('t1', [clip('a', 0, 4), clip('b', 4, 4)])]), {
    type: 'ADD_TRANSITION',
    payload,
  })
  const set = { clipId: 'b', direction: 'in', duration: 1 }
  const { after: longer } = await callTool('set_transition', { ...set, kind: 'light-leak' }, row)
  // Of the 1 s asked for, half lies on each side of the cut, so b keeps 0.5 s while colours and
  // direction are those from before.
  expect(clipOf(longer, 'b').transitionIn).toEqual({ ...own, duration: 0.5 })
  // Collects the sfxId of the clips that have one; the empty list makes the others drop out.
  const soundsIn = ({ tracks }: EditorState) =>
    tracks.flatMap(({ clips }) => clips.flatMap(({ sfxId }) => sfxId ?? []))
  expect(soundsIn(longer)).toEqual([])
  // Going from one kind to another brings the whoosh, and going on to a plain crossfade has to
  // take it away again. Otherwise the sound of a transition that is gone would still be heard.
  const { after: whipped } = await callTool('set_transition', { ...set, kind: 'whip-pan' }, longer)
  expect(soundsIn(whipped)).toEqual(['whoosh'])
  const { after: plain } = await callTool('set_transition', { ...set, kind: 'crossfade' }, whipped)
  expect(soundsIn(plain)).toEqual([])
  // Locks the tracks other than t1, and with them the one that holds the whoosh. The picture can
  // still change, but the sound can't be removed, so it stays, the note tells of the lock, and the
  // new crossfade still refers to the sound it has.
  const tracks = whipped.tracks.map((one) => ({ ...one, locked: one.id !== 't1' }))
  const held = await callTool('set_transition', { ...set, kind: 'crossfade' }, { ...whipped, tracks })
  expect([soundsIn(held.after), held.result.note]).toEqual([['whoosh'], expect.stringMatching('gesperrt')])
  expect(clipOf(held.after, 'b').transitionIn).toMatchObject({ type: 'crossfade', sfx: { id: 'whoosh' } })
})

test.each([
  ['a flash', { kind: 'color-flash' }, 0.4],
  ['one that was set already', { kind: 'fade', duration: 0.6 }, 0.6],
])('%s without a length lasts as long as it does elsewhere', async (_, first, lasts) => {
  // Neither second call says how long. The flash gets its usual 0.4 s, while the fade must keep
  // the 0.6 s it was given instead of going back to a usual length.
  const set = { clipId: 'b', direction: 'in' }
  const { after } = await callTool('set_transition', { ...set, ...first })
  const { after: again } = await callTool('set_transition', { ...set, kind: first.kind }, after)
  // The length is spread over both sides of the cut, so the parts are added. Without a transition
  // the sum is 0 and the check fails.
  const { before = 0, after: behind = 0 } = transitionOver(clipOf(again, 'a'), clipOf(again, 'b')) ?? {}
  expect(before + behind).toBeCloseTo(lasts)
})

test('a transition is taken away, not replaced by another', async () => {
  const set = { clipId: 'b', direction: 'in' }
  const { after: faded } = await callTool('set_transition', { ...set, kind: 'crossfade', duration: 1 })
  expect(transitionOver(clipOf(faded, 'a'), clipOf(faded, 'b'))).toMatchObject({ before: 0.5, after: 0.5 })
  // Older projects keep the one of the whole cut with its second clip.
  const later = clip('b', 4, 4, { transition: { type: 'crossfade', duration: 1 } })
  // One film keeps the transition at both clips of the cut, the other in a single field of the
  // second clip. Removing it has to clear either form.
  for (const film of [faded, project([track('v2', [clip('a', 0, 4), later])])]) {
    const { after } = await callTool('set_transition', { ...set, kind: 'none', duration: 0 }, film)
    const { transitionIn, transition } = clipOf(after, 'b')
    // A missing field and one that is null both count as no transition.
    expect([transitionIn ?? null, transition ?? null]).toEqual([null, null])
  }
})

test.each([
  ['that two films carry', []],
  [
    'beside two films',
    ['a', 'b'].map((clipId) => ({ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId } }) as const),
  ],
])('a crossfade of the sounds %s is read, and taken away after that of the pictures', async (_, taken) => {
  const payload = { clipId1: 'a', clipId2: 'b', duration: 1, type: 'constantPower' } as const
  const fade: EditorAction = { type: 'ADD_AUDIO_CROSSFADE', payload }
  // The crossfade is added while the films still carry their sounds. In the second case these are
  // then taken out into clips of their own, and the fade has to go along with them.
  const film = run(project([track('t1', [clip('a', 0, 3), clip('b', 3, 2)])]), fade, ...taken)
  const set = { clipId: 'b', direction: 'in' }
  const listed = async (state: EditorState) =>
    JSON.stringify((await callTool('list_state', {}, state)).result)
  // The quote behind a is left open on purpose, so the id of a sound that was taken out of a fits
  // as well as a itself.
  expect(await listed(film)).toContain('"crossfadeIn":{"with":"a')
  const { after: faded } = await callTool('set_transition', { ...set, kind: 'crossfade', duration: 1 }, film)
  // With a fade of the pictures and one of the sounds on the same cut, a call with none removes
  // that of the pictures first. The note says how to go on, and the same call once more takes the
  // other away.
  const first = await callTool('set_transition', { ...set, kind: 'none', duration: 0 }, faded)
  expect(await listed(first.after)).toContain('"transitionIn":null')
  expect(first.result.note).toContain('the same call again')
  const second = await callTool('set_transition', { ...set, kind: 'none', duration: 0 }, first.after)
  expect(await listed(second.after)).not.toContain('"crossfade')
})

test.each<[string, number, string]>([
  ['a', 4, 'b 0–4, a 4–7, c 7–12, d 12–16'],
  ['a', 7, 'b 0–4, a 4–7, c 7–12, d 12–16'],
  ['a', 9, 'b 0–4, c 4–9, a 9–12, d 12–16'],
  ['a', 13, 'b 0–4, c 4–9, d 9–13, a 13–16'],
  ['d', 3, 'a 0–3, d 3–7, b 7–11, c 11–16'],
])('%s goes to %d s in its row, where that time begins or will begin', async (clipId, start, order) => {
  // Moving a to 4 or to 7 has the same result: 7 is where c begins in the old row, 4 is where a
  // lies once b has moved up by 3. At 9 it goes behind c in the same way, as c ends at 12 and 12 -
  // 3 = 9. For 13 it is d that ends at 16, so a becomes the last.
  const row = [clip('a', 0, 3), clip('b', 3, 4), clip('c', 7, 5), clip('d', 12, 4)]
  const { after } = await callTool('move_clip', { clipId, start }, project([track('t1', row)]))
  expect(layout(after, 't1')).toBe(order)
})

test('clips of the main track change places, and slow motion makes room on others', async () => {
  const film = project([
    track('t1', [clip('a', 0, 3), clip('b', 3, 2)]),
    track('v2', [clip('c', 0, 3), clip('d', 3, 2)]),
  ])
  // The start 0 lies ahead of the middle of a, so b goes before it and a moves back by the 2 s of
  // b.
  const { after, result } = await callTool('move_clip', { clipId: 'b', start: 0 }, film)
  expect(result).toMatchObject({ ok: true, trackId: 't1' })
  expect(['a', 'b'].map((id) => clipOf(after, id).start)).toEqual([2, 0])
  // Starts from the first film again, not from the one with the changed places. At half speed c
  // takes 6 s instead of 3, and d has to move from 3 to 6, though this isn't the main track.
  const slow = await callTool('set_speed', { clip_id: 'c', rate: 0.5 }, film)
  expect(slow.result).toMatchObject({ ok: true })
  expect(['c', 'd'].map((id) => [clipOf(slow.after, id).start, clipOf(slow.after, id).duration])).toEqual([
    [0, 6],
    [6, 2],
  ])
})

test.each<[ToolInput, number, number]>([
  [{ newStart: 1, newDuration: 3 }, 1, 4],
  [{ newDuration: 3 }, 0, 3],
])('a clip with a speed curve shows what is left of it, by %j', async (input, from, to) => {
  // The speed is 0.5 at the beginning, 2 in the middle and 1 at the end. A trim that cut the curve
  // at the wrong place would show other pictures at both ends.
  const points = [0.5, 2, 1].map((v, i) => ({ t: i / 2, v }))
  const speed = { mode: 'curve', curve: { easing: 'smooth', points } } as const
  const whole = clip('a', 0, 4, { speed, ...sourceRange(10, 16) })
  const { after } = await callTool('trim_clip', { clipId: 'a', ...input }, project([track('t1', [whole])]))
  const left = clipOf(after, 'a')
  // What is left is compared with the whole clip moment by moment: its first picture is the one
  // that was seen at from, its last the one at to. In the first case 1 + 3 is the old end, so the
  // beginning is cut off.
  expect(clipTimeToSourceTime(left, 0)).toBeCloseTo(clipTimeToSourceTime(whole, from), 1)
  expect(clipTimeToSourceTime(left, left.duration)).toBeCloseTo(clipTimeToSourceTime(whole, to), 1)
})

test.each<[string, ToolInput, Record<number, number>]>([
  ['longer', { newDuration: 7 }, { 0: 0, 1: 100, 6: 100, 7: 0 }],
  ['shorter', { newDuration: 3 }, { 0: 0, 1: 100, 2: 100, 3: 0 }],
  ['from earlier on', { newStart: 2, newDuration: 7 }, { 0: 0, 1: 100, 6: 100, 7: 0 }],
])(
  'a title that stands %s still comes and goes at its ends, and grows at its time',
  async (_, input, expected) => {
    // The title stands at 4–9, comes within its first second and goes within its last. It grows
    // between seconds 1 and 2, which is from 5 to 6 in the film.
    const keys = (...list: [time: number, value: number][]) => list.map(([time, value]) => ({ time, value }))
    const opacity = keys([0, 0], [1, 100], [4, 100], [5, 0])
    const title = clip('t', 4, 5, { type: 'text', keyframes: { opacity, scale: keys([1, 100], [2, 150]) } })
    const { after } = await callTool('trim_clip', { clipId: 't', ...input }, project([track('t2', [title])]))
    const { start, keyframes } = clipOf(after, 't')
    // The keys of expected are times, but objects hold them as text, so they are turned into
    // numbers here. With 7 s the fade out has to run from 6 to 7, with 3 s from 2 to 3.
    const seen = Object.keys(expected).map((time) => [time, keyframeValueAt(keyframes, 'opacity', +time, 1)])
    expect(Object.fromEntries(seen)).toEqual(expected)
    // The growth isn't bound to the ends but to its time in the film. Taking off the start gives
    // the time inside the clip: 6 is second 2 for a start of 4, and second 4 for a start of 2.
    expect(keyframeValueAt(keyframes, 'scale', 6 - start, 1)).toBe(150)
    expect(keyframeValueAt(keyframes, 'scale', 5 - start, 1)).toBe(100)
  },
)

test.each([{ newDuration: 8 }, { newStart: 1, newDuration: 7 }, { newStart: 3, newDuration: 2 }])(
  'a name stays with whom it follows when it is trimmed to %j',
  async (input) => {
    // The name follows someone who moves by 100 a second from 2 s on, so at 4 s in the film it is
    // at 200. That has to hold for each new start: at 1 the same place is second 3 of the clip, at
    // 3 it is second 1.
    const places = [0, 5].map((time) => ({ time, value: 100 * time }))
    const name = clip('n', 2, 5, { type: 'text', keyframes: { posX: followingKeyframes(places, 'x') } })
    const { after } = await callTool('trim_clip', { clipId: 'n', ...input }, project([track('t2', [name])]))
    const { start, keyframes } = clipOf(after, 'n')
    expect(keyframeValueAt(keyframes, 'posX', 4 - start, 0)).toBeCloseTo(200)
  },
)

test('a photo that grows all the time does so until its new end', async () => {
  // The last key lies exactly at the end of the photo. It goes along to 8 s, so the growth gets
  // slower instead of stopping at 5 s.
  const scale = [100, 130].map((value, index) => ({ time: 5 * index, value }))
  const photo = clip('p', 0, 5, { type: 'image', keyframes: { scale } })
  const { after } = await callTool(
    'trim_clip',
    { clipId: 'p', newDuration: 8 },
    project([track('t1', [photo])]),
  )
  expect(clipOf(after, 'p').keyframes!.scale).toMatchObject([scale[0], { time: 8, value: 130 }])
})

describe('trim_clip on the main track', () => {
  // b shows 2–8 of its source at 4–10, and c lies directly behind it, so any gap or overlap
  // appears in the start of c.
  const film = () =>
    project([
      track('t1', [
        { ...clip('a', 0, 4), mediaId: 'm', inPoint: 1, outPoint: 5 },
        { ...clip('b', 4, 6), mediaId: 'm', inPoint: 2, outPoint: 8 },
        clip('c', 10, 2),
      ]),
    ])
  test.each<[string, object, string, [number, number]]>([
    [
      'the beginning',
      { newStart: 5.2, newDuration: 4.8, newInPoint: 3.2, newOutPoint: 8 },
      '8.8–10.8',
      [3.2, 8],
    ],
    ['the end', { newStart: 4, newDuration: 4.5, newInPoint: 2, newOutPoint: 6.5 }, '8.5–10.5', [2, 6.5]],
    ['both', { newStart: 4, newDuration: 3, newInPoint: 3, newOutPoint: 6 }, '7–9', [3, 6]],
    ['a longer clip', { newStart: 4, newDuration: 7, newInPoint: 1, newOutPoint: 8 }, '11–13', [1, 8]],
  ])('leaves no gap: %s', async (_, input, behind, ends) => {
    const { result, after } = await callTool('trim_clip', { clipId: 'b', ...input }, film())
    expect(result).toMatchObject({ ok: true })
    // c begins where b has to end, so the end of b is taken from the text for c. In the first case
    // newStart is 5.2, but b stays at 4 and gets shorter by 1.2 s, and c moves from 10 to 8.8.
    expect(layout(after, 't1')).toBe(`a 0–4, b 4–${behind.split('–')[0]}, c ${behind}`)
    const { inPoint, outPoint } = clipOf(after, 'b')
    // Rounded to six places, as sums such as 3.2 + 4.8 needn't be exact in floating point.
    expect([inPoint, outPoint].map((time) => Number(time!.toFixed(6)))).toEqual(ends)
  })

  test('shows other pictures of as long a clip, whose moves stay', async () => {
    const opacity = [0, 1].map((time) => ({ time, value: 100 * time, easing: 'linear' as const }))
    // From 2–8 to 3–9 the length stays 6 s. The fade in during the first second belongs to the
    // clip and not to its pictures, so it must not move by that 1 s.
    const state = project([track('t1', [clip('b', 0, 6, { ...sourceRange(2, 8), keyframes: { opacity } })])])
    const { after } = await callTool('trim_clip', { clipId: 'b', newInPoint: 3, newOutPoint: 9 }, state)
    expect(clipOf(after, 'b')).toMatchObject({ start: 0, duration: 6, inPoint: 3, keyframes: { opacity } })
  })

  test.each([
    ['t1', { newOutPoint: 10 }],
    ['music', { newOutPoint: 10 }],
    ['t1', {}],
  ])('cuts as many seconds off a fast clip as were meant, on %s', async (id, end) => {
    const speed = { mode: 'standard', rate: 2 } as const
    const fast = clip('f', 0, 5, { mediaId: 'm', inPoint: 0, outPoint: 10, speed })
    // Without the out point it has to follow from the rest: 3 s at double speed from second 4 on
    // end at second 10, the same as when it is given.
    const input = { clipId: 'f', newStart: 0, newDuration: 3, newInPoint: 2, ...end }
    const { after } = await callTool('trim_clip', input, project([track(id, [fast])]))
    expect(clipOf(after, 'f')).toMatchObject({ start: 0, duration: 3, inPoint: 4, outPoint: 10 })
  })

  test('a composition loses its beginning or end, and has no more than it shows, but one that was longer is still cut', async () => {
    const nested = (length: number) =>
      clip('n', 0, length, { type: 'precomp', compositionId: 'i', ...sourceRange(0, length) })
    // The composition inside is always 6 s long, while the clip that shows it is as long as asked.
    // film(10) is a clip that reaches 4 s beyond its content.
    const film = (length: number) => {
      const state = project([track('t1', [nested(length)])])
      const inner = { ...state.compositions[0]!, id: 'i', tracks: [track('i1', [clip('in', 0, 6)])] }
      return { ...state, compositions: [...state.compositions, inner] }
    }
    // Longer than the content is refused, and the message names both lengths. The later start with
    // 4 s keeps the end at 6, so the beginning goes: the clip still starts at 0 and shows 2–6.
    const longer = await callTool('trim_clip', { clipId: 'n', newDuration: 10 }, film(6))
    expect(longer.result.error).toContain('up to 10s of a composition that is 6s long')
    const later = await callTool('trim_clip', { clipId: 'n', newStart: 2, newDuration: 4 }, film(6))
    expect(clipOf(later.after, 'n')).toMatchObject({ start: 0, duration: 4, inPoint: 2, outPoint: 6 })
    // The clip is too long already, but a cut makes nothing longer and so has to go through.
    const cut = await callTool('split_clip', { clipId: 'n', splitTime: 4 }, film(10))
    expect(layout(cut.after, 't1')).toBe('n_a 0–4, n_b 4–10')
  })
})

// The names of the property and of the field it ends up in can differ: the colour of a 3D model is
// kept as materialColor. In all three cases only the six digits are stored, without the part that
// says how much shows through.
test.each([
  ['a shadow, which has an opacity of its own', 'text', 'shadowColor', 'shadowColor', 'rgb(255, 0, 0)'],
  ['a gradient', 'text', 'fillGradientBottom', 'fillGradientBottom', 'rgba(255, 0, 0, 0.5)'],
  ['a 3D model', '3dModel', 'color', 'materialColor', 'rgba(255, 0, 0, 0.5)'],
] as const)('%s gets its colour without what it lets through', async (_, type, property, kept, value) => {
  const film = project([track('t', [clip('c', 0, 4, { type, props: { text: 'Anna' } })])])
  const { after } = await callTool('update_clip_prop', { clipId: 'c', property, value }, film)
  expect(clipOf(after, 'c').props?.[kept]).toBe('#ff0000')
})

test.each<[string, string, [string, ToolInput][]]>([
  ['its beginning is cut off', 'B 0–92', [['trim_clip', { clipId: 'A', newInPoint: 20, newDuration: 110 }]]],
  [
    'a part is taken out',
    'B_liftL 2–30, B_liftR 30–82',
    [
      ['split_clip', { clipId: 'A', splitTime: 30 }],
      ['split_clip', { clipId: 'A_b', splitTime: 50 }],
      ['delete_clip', { clipId: 'A_b_a', forceRipple: true }],
    ],
  ],
  [
    'a piece gets shorter at both ends',
    'B_a 2–10, B_b_a 10–15, B_b_b 15–97',
    [
      ['split_clip', { clipId: 'A', splitTime: 10 }],
      ['split_clip', { clipId: 'A_b', splitTime: 20 }],
      ['trim_clip', { clipId: 'A_b_a', newInPoint: 23, newDuration: 5 }],
    ],
  ],
  [
    'a piece gets longer',
    'B_a 2–30, B_b 32–104',
    [
      ['split_clip', { clipId: 'A', splitTime: 30 }],
      ['trim_clip', { clipId: 'A_a', newDuration: 32 }],
    ],
  ],
  ['it plays faster', 'B 1–51', [['set_speed', { clip_id: 'A', rate: 2 }]]],
  [
    'a piece becomes the first',
    'B_b_a 0–10, B_a 12–20, B_b_b 20–102',
    [
      ['split_clip', { clipId: 'A', splitTime: 10 }],
      ['split_clip', { clipId: 'A_b', splitTime: 20 }],
      ['move_clip', { clipId: 'A_b_a', start: 0 }],
    ],
  ],
  [
    'a piece plays faster',
    'B_a 2–10, B_b_a 10–15, B_b_b 15–97',
    [
      ['split_clip', { clipId: 'A', splitTime: 10 }],
      ['split_clip', { clipId: 'A_b', splitTime: 20 }],
      ['set_speed', { clip_id: 'A_b_a', rate: 2 }],
    ],
  ],
])('a camera that began later stays in time with the film of a concert: %s', async (_, there, calls) => {
  // A camera's clip has the id of its medium. inPoint says which second of the recording is seen
  // first.
  const camera = (id: string, start: number, inPoint: number, length: number) =>
    clip(id, start, length, { mediaId: id, ...sourceRange(inPoint, inPoint + length) })
  // A shows second 10 at the start of the film, and B begins at 2 s with its second 0. At any
  // common time A is therefore 12 s further on in its recording, and no edit of A may change that.
  let film = project([track('b', [camera('B', 2, 0, 100)]), track('t1', [camera('A', 0, 10, 120)])])
  for (const [name, input] of calls) film = (await callTool(name, input, film)).after
  // With 10 s cut off A, B would have to begin at -8. It begins at 0 instead and loses 8 s: 0–92.
  // At double speed it begins after 1 s instead of 2 and lasts 50 s. Where a piece of A gets 2 s
  // longer, B has nothing to show and leaves 30–32 empty.
  expect(layout(film, 'b')).toBe(there)
  // Finds the clip that lies at this time and asks which second of its recording is seen, with its
  // speed taken into account. It fails where the track has a gap, so the times below are ones at
  // which both cameras have a picture.
  const momentOf = (id: string, at: number) => {
    const one = film.tracks
      .find((row) => row.id === id)!
      .clips.find((it) => it.start <= at && at < clipEnd(it))!
    return clipTimeToSourceTime(one, at - one.start)
  }
  for (const at of [5, 40]) expect(momentOf('t1', at) - momentOf('b', at)).toBeCloseTo(12)
})

test('titles that go or move with a piece of a concert are told, also beside another camera', async () => {
  const title = (id: string, start: number) => clip(id, start, 2, { type: 'text', props: { text: id } })
  // B is the piece at 10–20. Anna lies inside of it and goes with it, while Ende lies over C and
  // moves up. The camera K runs beneath all three pieces and must not keep the tool from telling
  // this.
  const pieces = ['A', 'B', 'C'].map((id, at) => clip(id, 10 * at, 10))
  const film = project([
    track('b', [clip('K', 0, 30)]),
    track('x', [title('Anna', 12), title('Ende', 22)]),
    track('t1', pieces),
  ])
  const { result } = await callTool('delete_clip', { clipId: 'B', forceRipple: true }, film)
  expect(result).toMatchObject({ deleted_along: 'Anna', taken_along: 'Ende' })
})

test('a cutaway that hides a cut stays whole over it when a piece ahead gets shorter', async () => {
  const piece = (id: string, start: number, inPoint: number) =>
    clip(id, start, 30, { mediaId: 'talk', ...sourceRange(inPoint, inPoint + 30) })
  // The cutaway covers 26–34, which is 4 s on each side of the cut at 30.
  const film = project([
    track('b', [clip('harbour', 26, 8, { mediaId: 'h', ...sourceRange(0, 8) })]),
    track('t1', [piece('p1', 0, 0), piece('p2', 30, 50)]),
  ])
  const { after } = await callTool('trim_clip', { clipId: 'p1', newDuration: 28 }, film)
  // The cut is now at 28, and 24–32 again has 4 s on both sides. Had the cutaway stayed or been
  // cut, the jump would show or the 8 s would be shorter.
  expect(layout(after, 'b')).toBe('harbour 24–32')
})

test('a logo on a wall stays there for as long as its take when a part of that is taken out', async () => {
  // The logo moves by 10 a second, counted from its own start at 1 s. The same way serves for all
  // corners, so checking one of them is enough.
  const way = [0, 6].map((time) => ({ id: `k${time}`, time, value: 10 * time }))
  const keyframes = Object.fromEntries(PIN_KEYS.map((name) => [name, way]))
  const wall = { id: 'wall', name: 'Wand', type: 'video', width: 1920, height: 1080, duration: 10 } as const
  let film = project(
    [
      track('b', [clip('logo', 1, 6, { type: 'image', keyframes })]),
      track('t1', [clip('A', 0, 10, { mediaId: 'wall', ...sourceRange(0, 10) })]),
    ],
    { media: [wall] },
  )
  for (const [name, input] of [
    ['split_clip', { clipId: 'A', splitTime: 3 }],
    ['split_clip', { clipId: 'A_b', splitTime: 5 }],
    ['delete_clip', { clipId: 'A_b_a', forceRipple: true }],
  ] as const)
    film = (await callTool(name, input, film)).after
  // Of its 6 s the logo loses the 2 s from 3 to 5 that are taken out of the wall.
  expect(layout(film, 'b')).toBe('logo 1–5')
  const place = (time: number) => keyframeValueAt(clipOf(film, 'logo').keyframes, 'cornerPinTLX', time)
  // Second 3 of the logo is 4 s in the new film, which was 6 s before and so second 5 of its old
  // way: 50. Second 1 lies ahead of the cut and keeps its 10.
  expect([1, 3].map((time) => Math.round(place(time)))).toEqual([10, 50])
})

test.each<[string, [string, ToolInput], string]>([
  ['shorter', ['trim_clip', { clipId: 'p1', newDuration: 5 }], 'p1 0–5, p2 5–15'],
  ['faster', ['set_speed', { clip_id: 'p1', rate: 2 }], 'p1 0–5, p2 5–15'],
  [
    'covered',
    ['add_clip', { clip: { type: 'video', mediaId: 'p2', start: 3, duration: 2 } }],
    'p1 0–10, p2 10–20',
  ],
])(
  'the cut of several cameras has no gap where a piece is %s, and nobody hears of the hidden cameras',
  async (_, call, left) => {
    // Cut and hidden camera share the medium p1, so the camera would be a match for anything that
    // moves along. It is hidden, so the model can't see it and shall not be told of it.
    const piece = (id: string, start: number) => clip(id, start, 10, { mediaId: id })
    const film = project(
      [
        track('cut', [piece('p1', 0), piece('p2', 10)], { isMulticamOutput: true }),
        track('angle', [clip('camera', 2, 18, { mediaId: 'p1' })], { hidden: true }),
      ],
      { media: ['p1', 'p2'].map((id) => ({ id, name: id, type: 'video', duration: 60 })) },
    )
    const { after, result } = await callTool(...call, film)
    // With p1 down to 5 s, p2 follows to 5–15. A clip laid over 3–5 changes nothing in the cut
    // itself.
    expect(layout(after, 'cut')).toBe(left)
    // The whole answer is searched as text, since the name could turn up in a note, a warning or a
    // list.
    expect(JSON.stringify(result)).not.toContain('camera')
  },
)

describe('in an interview with a recorder', () => {
  // Takes the first of five made interviews that has a track called recorder. If none had one, the
  // tests below would fail at once.
  const film = [1, 2, 3, 4, 5]
    .map(interview)
    .find(({ tracks }) => tracks.some(({ id }) => id === 'recorder'))!

  test('whoever silences a picture hears of the recorder beside it', async () => {
    const mute = { clipId: 'p1', property: 'muted', value: true }
    const { result, after } = await callTool('update_clip_prop', mute, film)
    // Muting the picture leaves the recorder audible, and the warning names it. Once that is muted
    // in the film that came out, nothing is left to warn of.
    expect(result.warnings).toEqual([expect.stringContaining('p1-recorder is heard with it')])
    const next = await callTool('update_clip_prop', { ...mute, clipId: 'p1-recorder' }, after)
    expect(next.result).not.toHaveProperty('warnings')
  })

  test.each<[string, ToolInput]>([
    ['set_speed', { clip_id: 'p2-recorder', rate: 0.5 }],
    ['trim_clip', { clipId: 'p2-recorder', newDuration: 20 }],
  ])('a sound that %s makes longer is told to be as long as its place', async (name, input) => {
    const { result, after } = await callTool(name, input, film)
    // The sound can't become as long as asked, so the answer has to give the length it really got,
    // which is read from the clip.
    expect(result.duration).toBe(clipOf(after, 'p2-recorder').duration)
    expect(result.warnings).toContainEqual(expect.stringContaining('is cut off'))
    expect(result).not.toHaveProperty('taken_along')
  })

  test('a sound that is to come later with all behind it is told where it lies', async () => {
    const { start } = clipOf(film, 'p2-recorder')
    const later = { clipId: 'p2-recorder', start: start + 0.5, withLater: true }
    const { result, after } = await callTool('move_clip', later, film)
    // The tool may move the sound or refuse. Either way the start that the caller now believes in
    // must be the real one, and the pictures must not have moved.
    expect(result.ok ? result.start : start).toBe(clipOf(after, 'p2-recorder').start)
    expect(layout(after, 't1')).toBe(layout(film, 't1'))
  })

  test('a picture that its locked sound holds is told to be locked', async () => {
    // Only the recorder's track is locked, not the picture that is to move. The message must name
    // the lock, because one about a taken time would send the model looking for another place.
    const tracks = film.tracks.map((one) => ({ ...one, locked: one.id === 'recorder' }))
    const { result } = await callTool('move_clip', { clipId: 'p2', start: 0 }, { ...film, tracks })
    expect(result.error).toContain('locked')
  })
})

test('a part of a line that a shape does not have is told, until it has one', async () => {
  // The ellipse has a fill but no line, so showing half of its line changes nothing that can be
  // seen. The warning names the property that is missing.
  const props = { shape: { shapeType: 'ellipse' }, fill: { type: 'solid', color: '#ff0000' } }
  const film = project([track('t1', [clip('a', 0, 4, { type: 'shape', props })])])
  const half = { clipId: 'a', property: 'trimPaths.end', value: 50 }
  const first = await callTool('update_clip_prop', half, film)
  expect(first.result.warnings).toEqual([expect.stringContaining('strokeColor')])
  const white = { clipId: 'a', property: 'strokeColor', value: 'white' }
  const { after } = await callTool('update_clip_prop', white, first.after)
  // The same call again, now on the film in which the line has a colour.
  expect((await callTool('update_clip_prop', half, after)).result).not.toHaveProperty('warnings')
})

test.each([
  ['update_clip_prop', { clipId: 'a', property: 'scale', value: 200 }, 1],
  ['update_clip_prop', { clipId: 'a', property: 'opacity', value: 50 }, 0],
  ['update_shape', { id: 'b', rotation: 20 }, 1],
  ['update_shape', { id: 'b', opacity: 20 }, 0],
  ['animate_shape', { id: 'b', animations: [{ property: 'rotation', to: 90, duration: 1 }] }, 1],
])('%s %j tells of an expression that has a say in it, too', async (tool, input, count) => {
  // An expression of its own that turns the value around: what is set as 200 isn't what is seen.
  // Clip a has one for scale, b one for rotation, so a warning is due for these two and not for
  // opacity.
  const custom = { type: 'custom', params: { __customCode: '100 - value' } }
  const film = project([
    track('t1', [
      clip('a', 0, 4, { type: 'text', props: { text: 'Chor', expressions: { scale: custom } } }),
      clip('b', 4, 4, { type: 'shape', props: { expressions: { rotation: custom } } }),
    ]),
  ])
  const { result } = await callTool(tool, input, film)
  // An answer without warnings counts as 0 of them.
  expect(result.warnings ?? []).toHaveLength(count)
})

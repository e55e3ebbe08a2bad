/*
 * Runs the assistant's tools against small projects and checks both what the model is told and
 * what became of the project. Most tests go through callTool, which takes a tool's name, its input
 * and a state and gives back the result, the state after it and the history. Where several calls
 * build on each other, the state after one is handed to the next. The world that the tools reach
 * for panels and media files is shared by the whole module, so a test that swaps a part of it puts
 * the old one back.
 */
import { describe, expect, test } from 'vitest'
import { clipLevelAt, clipVolumeAt, speechSpansOf } from '@/common/audio'
import { createEffectInstance } from '@/common/editing/effects'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import type { EditorState, EffectInstance } from '@/common/project'
import { formatTimecode } from '@/common/time'
import { provideWorld, world } from '@/making/world'
import { callTool, localCheck, openProject } from '../testing'
import type { ToolInput } from '../types'
import { AGENT_TOOLS, offeredTools } from '.'
import { executeToolCall } from './execute'
import { STATE_CHARACTERS } from './state/fit'
import { filmLength } from './tail'

/**
 * Clip a of the film carries this effect from the start, so the cases on updating, removing and
 * keyframing can name fx1. Its params are empty: whatever a later test finds in them was put there
 * by a tool.
 */
const blur: EffectInstance = {
  instanceId: 'fx1',
  effectId: 'gaussianBlur',
  name: 'Blur',
  enabled: true,
  params: {},
  keyframes: {},
}

// The mixer is the one panel that this editor lists. The open_panel rows of the refusals count on
// that, and the test that needs an inspector saves this editor and provides it again.
provideWorld({ editor: { ...world.editor, panels: () => [{ key: 'mixer', label: 'Mixer' }] } })

/** A film with speech, music and a bit of everything else. */
const film = (more: Partial<EditorState> = {}) =>
  project(
    [
      track('t1', [
        clip('a', 0, 8, { effectInstances: [blur], markers: [{ id: 'cm', time: 1, label: 'Kuss' }] }),
        clip('title', 20, 2, { type: 'text', props: { text: 'Ende' } }),
      ]),
      track('a1', [clip('voice', 2, 2, { type: 'audio' })]),
      track('a2', [clip('music', 0, 10, { type: 'audio' })]),
    ],
    {
      media: [
        {
          id: 'm',
          name: 'Strand',
          type: 'video',
          url: 'local-media://%2Fstrand.mp4',
          duration: 10,
          hasAudio: false,
        },
        { id: 'talk', name: 'Stimme', type: 'audio', duration: 4 },
      ],
      markers: [{ id: 'm1', time: 5, label: 'Hier' }],
      trackTargets: { video: null, audio: 'a1' },
      ...more,
    },
  )

// At 23.976 frames a second the timecode counts 24 frames as one second, so it runs slower by 24 /
// 23.976 = 1.001. The text 1:00:00 thus stands for 86400 frames, which is about 3603.6 seconds and
// not 3600.
test('a time that the user reads in the editor leads there, also where seconds are faster', async () => {
  const slow = film({ fps: 23.976 })
  const { after } = await callTool('add_marker', { time: '1:00:00' }, slow)
  // Formatting the stored time back proves that the marker sits on the frame the user reads,
  // whatever number of seconds that is.
  expect(formatTimecode(after.markers.at(-1)!.time, 23.976)).toBe('01:00:00:00')
  const { result } = await callTool('list_state', {}, slow)
  expect(JSON.stringify(result)).toContain('by 1.001')
})

// Each row holds a tool, an input that it must refuse, and a part of the error that helps the
// model on. Relative values are refused with the sum already done: -20% leaves 80 percent, +6 dB
// is a factor of 10^(6/20) = 1.995 and -6 dB one of 0.501. Bounds are met exactly where they
// matter: source_in 10 equals the length of medium m, and second 3 lies inside voice, which runs
// from 2 to 4.
test.each<[string, ToolInput, string]>([
  ['insert_from_source', { media_id: 'x', mode: 'insert' }, 'media x not found'],
  [
    'insert_from_source',
    { media_id: 'm', mode: 'insert', source_in: 10 },
    'source_in 10s is at or past the end of the media (10s)',
  ],
  [
    'insert_from_source',
    { media_id: 'talk', mode: 'insert', timeline_time: 3 },
    'that would interrupt voice for as long as it lasts',
  ],
  [
    'set_color',
    { clip_id: 'title', contrast: 5 },
    'clip title is a text clip — colour applies to video, image',
  ],
  ['set_color', { clip_id: 'a', contrast: 'viel' }, 'contrast must be a number, got "viel"'],
  ['apply_look', { clip_id: 'a', look: 'noir' }, 'look must be one of teal-orange, warm'],
  ['apply_lut', { clip_id: 'a' }, 'missing: lut'],
  [
    'import_media',
    { id: '', name: 'Meer', url: '/meer.mp4', type: 'video' },
    'id, name, url, type are all required',
  ],
  ['import_media', { id: 'n', name: 'Strand', url: '/strand.mp4', type: 'video' }, 'use its id m'],
  ['set_audio_role', { clip_id: 'title', role: 'music' }, 'carries no audio'],
  ['apply_ducking', { dialog_track_id: 'a1', music_track_id: 'a1' }, 'must be different tracks'],
  ['set_loudness_target', {}, 'give preset, or lufs and/or true_peak'],
  ['set_track_audio', { track_id: 'a1', volume: 50, muted: 'halb' }, 'muted must be true or false'],
  ['set_track_audio', { track_id: 'a2', volume: '-20%' }, '80 percent of what it is now'],
  ['set_track_audio', { track_id: 'a2', volume: '+6 dB' }, '6 dB make it 199.5 percent of what it is now'],
  ['update_clip_prop', { clipId: 'music', property: 'volume', value: '-6 dB' }, '-6 dB make it 50.1 percent'],
  ['set_speed', { clip_id: 'title', rate: 2 }, 'speed applies to video, audio and precomp clips'],
  ['add_marker', { time: 1, color: 'bunt' }, 'color must be a hex value'],
  ['update_marker', { marker_id: 'cm', comment: 'x' }, 'a clip marker only takes name and color'],
  ['remove_marker', { marker_id: 'x' }, 'call list_markers for the ids'],
  ['apply_effect', { clip_id: 'a', effect_id: 'Gaussian' }, 'did you mean gaussianBlur'],
  ['apply_effect', { clip_id: 'a', effect_id: 'warpStabilizer' }, 'Stabilisierung › Video analysieren'],
  ['apply_effect', { clip_id: 'a', effect_id: 'stroke-reveal' }, 'no mask to draw along'],
  ['apply_effect', { clip_id: 'a', effect_id: 'differenceMatte' }, 'as referenceLayer'],
  ['update_effect', { clip_id: 'a', instance_id: 'fx1', params: { wow: 1 } }, 'has no parameter "wow"'],
  [
    'apply_effect',
    { clip_id: 'a', effect_id: 'gaussianBlur', params: { radius: 'viel' } },
    'radius must be a number from 0 to',
  ],
  [
    'apply_effect',
    { clip_id: 'a', effect_id: 'gaussianBlur', params: { radius: 5, glow: 1 } },
    'no parameter "glow" (has: radius',
  ],
  ['remove_effect', { clip_id: 'a', instance_id: 'fx9' }, 'it has fx1 (gaussianBlur)'],
  [
    'keyframe_effect',
    { clip_id: 'a', instance_id: 'fx1', param: 'radius', time: 9, value: 1 },
    'outside the clip (0..8s',
  ],
  ['manage_bin', { action: 'move', media_ids: ['m'], name: 'Nix' }, 'bin Nix not found'],
  ['lift_range', { in_time: 12, out_time: 13 }, 'no clip on an unlocked track lies between 12s and 13s'],
  ['open_panel', { tab: 'mixer', inspector_category: 'audio' }, 'only applies to tab "inspector"'],
  ['open_panel', { tab: 'mixer' }, 'tell the user the path instead'],
  ['set_project_notes', {}, 'missing: text'],
  ['set_project_notes', { text: ['Titel', 'Musik'] }, 'text must be a string'],
  ['set_project_name', { name: { title: 'Urlaub' } }, 'name must be a string'],
  ['apply_lut', { clip_id: 'a', lut: false }, 'lut must be a string'],
  ['delete_clip', { clipId: ['a', 'b'] }, 'clipId must be a string'],
  ['export_with_preset', { preset_id: 'custom' }, 'preset_id must be one of youtube-1080p'],
  ['add_clip', { clip: { text: 'Hi', start: -5, duration: 2 } }, 'start is 0 or later'],
  ['add_clip', { clip: { text: 'Hi', duration: 5000000 } }, 'both in seconds'],
  ['add_clip', { clip: { text: 'Hi', id: 'a' } }, 'clip id a already exists'],
  ['add_clip', { clip: { text: 'Hi', keyframes: [{ time: 0 }] } }, 'must be a record of lists'],
  ['add_clip', { clip: { text: 'Hi', effects: 'blur' } }, 'call apply_effect'],
  [
    'trim_clip',
    { clipId: 'a', newStart: 0, newDuration: -4, newInPoint: 0, newOutPoint: 4 },
    'duration more than 0',
  ],
  [
    'update_clip_prop',
    { clipId: 'a', property: 'opacity', value: 'halb' },
    'opacity of clip a must be a number',
  ],
  ['set_canvas', { width: 1920, height: 1080000 }, 'end at 16384'],
  ['update_clip_prop', { clipId: 'title', property: 'lineHeight', value: 60 }, 'a number from 0.5 to 3'],
])('%s %j changes nothing and says what to do instead', async (name, input, error) => {
  const { result, history } = await callTool(name, input, film())
  expect(result).toMatchObject({ ok: false, error: expect.stringContaining(error) })
  // The stack begins with the opened state as its one entry. A second entry would mean that a
  // refused call had still changed something, or left the user an undo step that does nothing.
  expect(history.historyStack).toHaveLength(1)
})

// The medium turns up in the project only while the tool waits for the file to be read. A search
// for duplicates made before that wait can't see it, so the tool has to look at the current media
// again afterwards.
test('a file that an import brings in while the assistant looks at it is in the media once', async () => {
  const { history, project: open } = openProject(film())
  const { read } = world.media
  const payload = { id: 'mine', name: 'Meer', type: 'video', url: 'local-media://%2Fmeer.mp4' } as const
  // Stands in for the reader and adds the same file under another id before it answers, which puts
  // the rival import right in the middle of the call.
  world.media.read = async () => {
    history.dispatch({ type: 'ADD_MEDIA', payload })
    return { width: 1920, height: 1080, duration: 4, thumbnail: null }
  }
  const input = { id: 'n', name: 'Meer', url: '/meer.mp4', type: 'video' }
  const call = { id: 'x', name: 'import_media', input }
  const { result } = await executeToolCall(call, { project: open, check: localCheck })
  // Put back before the expectation, so that a failing one doesn't leave later tests with a reader
  // that adds media to this history.
  world.media.read = read
  // The error names the id that is there already, so the model can go on with that medium instead
  // of importing again.
  expect(result.error).toContain('use its id mine')
})

// A value goes in through update_clip_prop and must come out of list_state under the same name.
// Otherwise the assistant couldn't tell what it had set, and might set it again or deny it.
test.each([
  ['caption', 'color', '#ffee00'],
  ['caption', 'position', 'top'],
  ['photo', 'blendMode', 'multiply'],
  ['photo', 'notes', 'zu hell?'],
])('the assistant can read of a %s its %s, which it has set', async (clipId, property, value) => {
  const caption = clip('caption', 0, 4, { type: 'text', captionData: { text: 'Hallo' } })
  const row = [track('t', [caption], { type: 'text' }), track('t1', [clip('photo', 0, 4, { type: 'image' })])]
  const { after } = await callTool('update_clip_prop', { clipId, property, value }, project(row))
  const { result } = await callTool('list_state', { query: clipId }, after)
  const told = (result.state as EditorState).tracks.flatMap(({ clips }) => clips)
  // Comparing the whole list also proves that the query leaves just the one clip: a second clip in
  // the answer would add an entry and fail.
  expect(told.map(({ props }) => props![property])).toEqual([value])
})

// The last column is the note that the model gets. It is undefined where the selected clip has the
// wanted category, and names what there is instead where it hasn't: voice is a sound without a
// video section, scene a composition without an audio one.
test.each([
  ['a', 'video', undefined],
  ['title', 'animation', undefined],
  ['voice', 'video', 'the selected clip has only Audio/Geschwindigkeit there'],
  ['scene', 'audio', 'the selected clip has only Video/Animation there'],
])(
  'who has clip %s selected and is shown “%s” sees that, or the assistant learns what they see',
  async (selectedClipId, inspector_category, note) => {
    // The editor of the module lists no inspector and so can't be used here. This one is kept
    // aside and provided again before the expectations, so that their failure can't carry the
    // changed panels into other tests.
    const { editor } = world
    const panels = () => [{ key: 'inspector' as const, label: 'Eigenschaften' }]
    provideWorld({ editor: { ...editor, panels, showPanel: () => true } })
    // The film has no composition of its own, so one is added on a further track. It begins at 30,
    // behind everything else, and disturbs no other clip.
    const scene = clip('scene', 30, 8, { type: 'precomp', compositionId: 'inner' })
    const state = film({ selectedClipId })
    const tracks = [...state.tracks, track('t2', [scene])]
    const { result } = await callTool(
      'open_panel',
      { tab: 'inspector', inspector_category },
      { ...state, tracks },
    )
    provideWorld({ editor })
    expect(result).toMatchObject({ ok: true, opened: expect.stringContaining('Eigenschaften › ') })
    expect(result.note).toBe(note)
  },
)

// Three clips of 4 seconds stand at 0, 4 and 8, each with one of the flags. The answer is compared
// by position, so a flag that is missing or told of the wrong clip fails.
test('the assistant knows which clip runs backwards, stands still or is off', async () => {
  const ways = [{ isReversed: true }, { isFreezeFrame: true }, { disabled: true }]
  const row = ways.map((way, at) => clip(`c${at}`, 4 * at, 4, way))
  const { result } = await callTool('list_state', {}, project([track('t1', row)]))
  expect((result.state as EditorState).tracks[0]!.clips).toMatchObject(ways)
})

// The clip changes its source from medium m to medium up, which has no transcript. What is said
// can then be found only by way of the old source, so the clip has to remember it.
test('the assistant learns what is said in a clip that a tool has made larger', async () => {
  const segments = [{ start: 21, end: 22, text: 'Hallo' }]
  const talk = { id: 'm', name: 'Rede', type: 'video', duration: 60 } as const
  const media = [
    { ...talk, metadata: { vdm2: { transcriptSegments: segments } } },
    { ...talk, id: 'up', duration: 5 },
  ]
  const state = project([track('t1', [clip('a', 0, 4, { inPoint: 20, outPoint: 24 })])], { media })
  // sameTakeFrom is the distance between the two sources: second 0.5 of up shows what second 20 of
  // m showed, as 0.5 + 19.5 = 20, and the end fits likewise with 4.5 + 19.5 = 24. The spoken
  // segment from 21 to 22 lies inside that stretch.
  const larger = { clipId: 'a', newMediaId: 'up', newInPoint: 0.5, newOutPoint: 4.5, sameTakeFrom: 19.5 }
  const after = run(state, { type: 'REPLACE_CLIP_SOURCE', payload: larger })
  const { result } = await callTool('list_state', { from: 0, to: 4 }, after)
  const told = result.state as EditorState
  expect(told.tracks[0]!.clips[0]).toMatchObject({ madeOf: { mediaId: 'm', inPoint: 20, outPoint: 24 } })
  expect(JSON.stringify(told.media)).toContain('Hallo')
})

// 900 clips of 4 seconds make 3600 seconds. The last of them, c899, is left out of the answer for
// its length, so a duration taken from the clips that are told would come out too short.
test('of a film that is too long to be told the model knows where it ends', async () => {
  const hour = Array.from({ length: 900 }, (_, at) => clip(`c${at}`, 4 * at, 4))
  const { result } = await callTool('list_state', {}, project([track('t1', hour)]))
  expect(JSON.stringify(result)).not.toContain('"c899"')
  expect(result.state).toMatchObject({ duration: 3600 })
})

// Clip a goes into a composition of 4 seconds, while b still ends the film at 4 + 8 = 12. From
// inside, the tracks give no hint of those 12 seconds, so the answer has to say it.
test('whoever looks into a composition learns that the film around it is longer', async () => {
  const whole = project([track('t1', [clip('a', 0, 4), clip('b', 4, 8)])])
  const nest = { clipIds: ['a'], name: 'Innen', compositionId: 'inner' }
  const nested = run(whole, { type: 'PRECOMPOSE_CLIPS', payload: nest })
  const inside = run(nested, { type: 'OPEN_PRECOMP', payload: { compositionId: 'inner' } })
  const told = async (film: EditorState) => JSON.stringify((await callTool('list_state', {}, film)).result)
  expect(await told(inside)).toMatch(/the inside of .+Innen.+ lasts 12s/)
  // With the film itself open the hint must be missing, or the model would send the user back to
  // where they already are.
  expect(await told(nested)).not.toContain('the inside of')
})

// Texts that change over time are told with the seconds at which they begin, counted from the
// start of the clip: clip z starts at 2, yet the count that begins at 1 and lasts 2 ends at 3. It
// climbs 1500 in 2 seconds, so a thirtieth of a second after its start it shows 25. The long
// middle is told as one “…”.
test.each([
  [{ text_over_time: [0, 1].map((at) => ({ at, text: 'Ja'.slice(0, at + 1) })) }, ['0 J', '1 Ja']],
  [{ count: { from: 0, to: 1500, start: 1, duration: 2 } }, ['0 0', '1.033 25', '…', '3 1500']],
])('whoever wants words to change slower means %j', async (input, told) => {
  const title = track('t', [clip('z', 2, 5, { type: 'text', props: { text: 'Ja' } })], { type: 'text' })
  const { after } = await callTool('animate_text', { clipId: 'z', ...input }, project([title]))
  const { result } = await callTool('list_state', {}, after)
  const { tracks } = result.state as { tracks: { clips: { text_over_time: unknown[] }[] }[] }
  // An entry is a record of time and text, or the plain string that stands for those left out, so
  // both forms have to be read here.
  const texts = tracks[0]!.clips[0]!.text_over_time as ({ at: number; text: string } | string)[]
  expect(texts.map((one) => (typeof one === 'string' ? one : `${one.at} ${one.text}`))).toEqual(told)
})

// The title of this clip is cut short with “…”, and the whole wording is in captionData alone.
// Reading must show the latter, and a correction must land there, because a text written to the
// props would leave the caption as it was.
test('captions from a file are read and corrected where they are seen; what they never show is refused', async () => {
  const text = 'Ein Untertitel mit mehr als fünfundzwanzig Buchstaben'
  const caption = clip('u', 0, 4, { type: 'text', title: 'Ein Untertitel mit meh…', captionData: { text } })
  const state = project([track('t', [caption], { type: 'text' })])
  const { result } = await callTool('list_state', {}, state)
  expect(JSON.stringify(result)).toContain(text)
  const input = { clipId: 'u', property: 'text', value: 'Besser' }
  const { after } = await callTool('update_clip_prop', input, state)
  expect(clipOf(after, 'u').captionData).toEqual({ text: 'Besser' })
  // These requests would be valid for an ordinary title. Here each has to fail with a word about
  // captions, since a result of ok would let the assistant promise something that nobody will see.
  for (const [name, request] of [
    ['animate_text', { text_over_time: [{ at: 1, text: 'A' }] }],
    ['text_preset', { in: { preset: 'fade-in' } }],
    ['apply_effect', { effect_id: 'gaussianBlur' }],
    ['update_clip_prop', { property: 'opacity', value: { from: 0, to: 100 } }],
    ['set_transition', { direction: 'in', kind: 'fade', duration: 1 }],
  ] as const) {
    // The tools don't agree on the name of this field, so both spellings are sent and one loop
    // serves them all.
    const told = await callTool(name, { clipId: 'u', clip_id: 'u', ...request }, state)
    expect(told.result).toMatchObject({ ok: false, error: expect.stringContaining('caption') })
  }
})

// Models often send numbers and booleans as text. '50' has to be stored as the number 50, and
// 'false' has to be read as a word: plain conversion would make true of any text that isn't empty,
// and the new track would be locked.
test('a number written as text counts, and a track comes without clips that were never checked', async () => {
  const scaled = await callTool('update_clip_prop', { clipId: 'a', property: 'scale', value: '50' }, film())
  expect(clipOf(scaled.after, 'a').props!.scale).toBe(50)
  // The clips sent along name only an id and have passed none of the checks that add_clip makes,
  // so the track has to arrive empty.
  const track = { id: 'neu', name: 'Neu', type: 'video', clips: ['a'], locked: 'false' }
  const { after } = await callTool('add_track', { track }, film())
  expect(after.tracks.find(({ id }) => id === 'neu')!).toMatchObject({ clips: [], locked: false })
})

// Order in the list is order in the picture, the first track on top. Without a position the new
// track goes between titles and t1, where it covers the film but not the words; position 0 puts it
// above both.
test('a new track for cutaways lies below the titles of the film, unless another place is asked for', async () => {
  const titled = project([
    track('titles', [clip('T', 1, 3, { type: 'text' })], { type: 'text' }),
    ...film().tracks,
  ])
  // Three ids suffice: the film brings t1, a1 and a2 after titles, and the new track lands among
  // the first three in each case tried here.
  const order = async (input: ToolInput) => {
    const { after } = await callTool('add_track', { track: { id: 'new', type: 'video' }, ...input }, titled)
    return after.tracks.map(({ id }) => id).slice(0, 3)
  }
  expect(await order({})).toEqual(['titles', 'new', 't1'])
  expect(await order({ position: 0 })).toEqual(['new', 'titles', 't1'])
  // Sounds lie below all pictures.
  expect(await order({ track: { id: 'new', type: 'audio' }, position: 0 })).toEqual(['titles', 't1', 'new'])
})

// The signal is raised inside the check, so the change is already worked out but not yet applied.
// Looking at the signal only before the check would miss this and change the film after the user
// has stopped.
test('who stops while a change is being checked gets none', async () => {
  const { history, project: open } = openProject(film())
  const stop = new AbortController()
  const { result } = await executeToolCall(
    { id: 'x', name: 'delete_clip', input: { clipId: 'a' } },
    {
      project: { ...open, signal: stop.signal },
      async check(state, steps) {
        stop.abort()
        // The check still gives its usual answer, so the refusal can't come from a failed check
        // but must come from the signal.
        return localCheck(state, steps)
      },
    },
  )
  expect(result.ok).toBe(false)
  expect(history.historyStack).toHaveLength(1)
})

// Runs for each tool there is, so a new one is covered without a line here. Whether it accepts or
// refuses is left open, as some tools need no input; what counts is that it answers with a result
// and doesn't throw.
test.each(AGENT_TOOLS.map(({ name }) => name))('%s takes whatever a model sends', async (name) => {
  for (const input of [
    {},
    [],
    { clip_id: 5, clip: 7, track: 'x', time: {}, params: [], shapes: {}, id: 3 },
  ]) {
    const { result } = await callTool(name, input as ToolInput, film())
    expect(typeof result.ok).toBe('boolean')
    // An error has to be written for the model. The pattern catches messages of the JavaScript
    // engine that would show that a wrong type got as far as the code behind the checks.
    if (!result.ok)
      expect(result.error).not.toMatch(/undefined \(|is not a function|Cannot read|not iterable/)
  }
})

describe('colours', () => {
  test('a slider is clamped, and everything else of the grade stays', async () => {
    const graded = film()
    // Writes into the fixture directly, which is harmless because film() builds new clips on each
    // call. The LUT and the exposure stand for a grade made earlier, of which set_color has to
    // leave everything but the temperature.
    clipOf(graded, 'a').props!.simpleColor = { lut: { name: 'warm' }, adjust: { light: { exposure: 7 } } }
    const { result, after } = await callTool('set_color', { clip_id: 'a', temperature: '150' }, graded)
    expect(result).toMatchObject({ temperature: 100, checked: true })
    expect(result.warnings).toEqual(['temperature clamped to 100 (range -100..100)'])
    // toEqual allows no further keys, so this also fails if the tool fills in other sliders with
    // defaults. The text '150' became a number first and was then cut to 100, the end of the
    // range.
    expect(clipOf(after, 'a').props!.simpleColor).toEqual({
      lut: { name: 'warm' },
      adjust: { color: { temperature: 100 }, light: { exposure: 7 } },
    })
  })

  // The first look sets the wheels and the second has none of its own. If it merely left them
  // alone, the tint of teal-orange would stay under warm, so the result has to report a reset.
  test('a look brings its colour wheels, and the next one takes them away', async () => {
    const first = await callTool('apply_look', { clip_id: 'a', look: 'Teal & Orange' }, film())
    expect(first.result).toMatchObject({ look: 'teal-orange', farbraeder: 'set' })
    const next = await callTool('apply_look', { clip_id: 'a', look: 'warm' }, first.after)
    expect(next.result).toMatchObject({
      look: 'warm',
      adjust: { color: { temperature: 30 } },
      farbraeder: 'reset',
    })
    const plain = await callTool('apply_look', { clip_id: 'a', look: 'none' }, first.after)
    // One warning may remain, but it must not speak of liftGammaGain: the wheels that came with
    // the look have to go with it and not be reported as something left over.
    expect(plain.result.warnings).toEqual([expect.not.stringContaining('liftGammaGain')])
  })

  // Neither the ending nor the capitals of a file name may stand in the way, so Film.CUBE has to
  // lead to the preset called cinematic.
  test('a LUT is known by its file name too', async () => {
    const { result } = await callTool('apply_lut', { clip_id: 'a', lut: 'Film.CUBE', intensity: 40 }, film())
    expect(result).toMatchObject({ preset: 'cinematic', intensity: 40 })
  })
})

describe('sound', () => {
  // The role is set twice on purpose: dialogue turns isSpeech on, and sfx afterwards has to turn
  // it off again, or music would go on giving way to a mere effect. It is tried on a sound and on
  // a composition that holds one.
  test.each(['voice', 'talk'])('a role marks speech, whatever it was before: %s', async (clipId) => {
    const { tracks } = film()
    const scene = clip('talk', 0, 8, { type: 'precomp' })
    const nested = film({ tracks: [track('scenes', [scene]), ...tracks] })
    const first = await callTool('set_audio_role', { clipId, role: 'dialogue' }, nested)
    expect(clipOf(first.after, clipId).props).toMatchObject({ isSpeech: true, isDuckable: false })
    const { result } = await callTool('set_audio_role', { clipId, role: 'sfx' }, first.after)
    expect(result).toMatchObject({ ok: true, isSpeech: false })
  })

  // The camera can be silent in three ways: muted itself, at volume 0, or on a muted track. In
  // each of them the voice is heard from the linked recorder, so a role given to the picture has
  // to go there.
  test.each([
    ['silent', { audio: { muted: true } }, {}],
    ['turned down', { audio: { volume: 0 } }, {}],
    ['on a silent track', {}, { muted: true }],
  ])('music gives way to a recorder beside a camera that is %s', async (_, camera, lane) => {
    const tracks = [
      track('t1', [clip('a', 0, 8, camera)], lane),
      track('a1', [clip('recorder', 0, 8, { type: 'audio', mediaId: 'r' })]),
    ]
    const linkedPairs = [{ id1: 'a', id2: 'recorder', videoClipId: 'a', audioClipId: 'recorder' }]
    const said = { clip_id: 'a', role: 'dialogue' }
    const { result, after } = await callTool('set_audio_role', said, project(tracks, { linkedPairs }))
    expect(result.clipId).toBe('recorder')
    // This is what music listens to. If the role stayed on the silent camera, nothing would count
    // as speech and the music would keep its level.
    expect(speechSpansOf(after.tracks)).toEqual([{ from: 0, to: 8 }])
  })

  // The amount may be given without its sign: 12 is taken as -12 dB, which is a factor of
  // 10^(-12/20) = 0.251. The lowest point of the drawn volume must therefore be about 25.1
  // percent. Attack and release weren't given and show the defaults.
  test('music goes down under speech', async () => {
    const input = { dialog_track_id: 'a1', music_track_id: 'a2', amount_db: 12 }
    const { result, after } = await callTool('apply_ducking', input, film())
    expect(result).toMatchObject({ amount_db: -12, attack: 0.1, release: 0.3 })
    expect(result.warnings).toHaveLength(1)
    expect(
      Math.min(...clipOf(after, 'music').keyframes!.volume!.map(({ value }) => Number(value))),
    ).toBeCloseTo(25.1, 1)
  })

  // The mute lies in the controls of the mixer and not on the track itself, so a change to the
  // track alone would leave it silent. The volume of 250 is cut to 200.
  test('a track that the mixer muted is heard again', async () => {
    const muted = film({ trackControls: { a1: { muted: true } } })
    const { after } = await callTool('set_track_audio', { track_id: 'a1', muted: false, volume: 250 }, muted)
    expect(after.trackControls.a1).toMatchObject({ muted: false, volume: 200 })
  })

  // Numbers of one's own win over the preset given with them. The result may then no longer carry
  // the name ebu-r128, as it doesn't hold its values. The unit behind '-1 dBTP' is dropped.
  test('own values make a loudness target of their own', async () => {
    const { result } = await callTool(
      'set_loudness_target',
      { preset: 'ebu-r128', lufs: -20, true_peak: '-1 dBTP' },
      film(),
    )
    expect(result).toMatchObject({ preset: 'custom', lufs: -20, true_peak: -1 })
  })
})

// Follows one piece of music through three states. While no clip is marked as speech, the volume
// is lowered under the whole track. Making it music keeps that curve, and only when b is marked as
// dialogue does the curve go, because the music now gives way by itself.
test('music that was lowered under a whole film gives way to those clips alone that are said to speak', async () => {
  const talk = [clip('a', 0, 4), clip('b', 4, 4)]
  const tracks = [track('t1', talk), track('a2', [clip('music', 0, 8, { type: 'audio' })])]
  const duck = { dialog_track_id: 't1', music_track_id: 'a2' }
  const low = await callTool('apply_ducking', duck, project(tracks))
  const music = await callTool('set_audio_role', { clip_id: 'music', role: 'music' }, low.after)
  expect(clipOf(music.after, 'music').keyframes?.volume).not.toHaveLength(0)
  const { result, after } = await callTool('set_audio_role', { clip_id: 'b', role: 'dialogue' }, music.after)
  expect(result.note).toContain('music now gives way by itself')
  const { props, keyframes } = clipOf(after, 'music')
  // Both must be gone: a curve that stayed would lower the music a second time, and under clip a
  // as well, where nobody speaks.
  expect([props!.duckAmount, keyframes?.volume ?? []]).toEqual([undefined, []])
  const lower = await callTool('apply_ducking', { ...duck, amount_db: -20 }, after)
  expect(lower.result.warnings).toEqual([expect.stringContaining('only b of track t1 speaks')])
  // From here on no curve is drawn, and the amount is stored on the clip as a share: -20 dB leaves
  // 10 percent, so 90 are taken away.
  expect(clipOf(lower.after, 'music').props).toMatchObject({ isDuckable: true, duckAmount: 90 })
})

// The silence from second 10 is part of the same volume curve that ducking draws. Silencing needs
// no warning, but ducking again replaces the curve and takes that silence with it, which the user
// has to hear.
test('music that somebody has silenced at its end is no louder there, and whoever draws it anew hears of that', async () => {
  const tracks = [track('t1', [clip('a', 0, 20)]), track('a2', [clip('music', 0, 20, { type: 'audio' })])]
  const duck = { dialog_track_id: 't1', music_track_id: 'a2' }
  const low = await callTool('apply_ducking', duck, project(tracks))
  const silence = { clipId: 'music', property: 'volume', value: { to: 0, start: 10 } }
  const silent = await callTool('update_clip_prop', silence, low.after)
  expect(silent.result.warnings).toBeUndefined()
  const lower = await callTool('apply_ducking', { ...duck, amount_db: -20 }, silent.after)
  expect(lower.result.warnings).toEqual([expect.stringContaining('drawn for music before is gone')])
})

// Anna speaks from 0 to 4 and Ben from 8 to 12, each on a track of their own. The music is
// measured at 2, 6 and 10 seconds, so under Anna, in the pause and under Ben.
test('music gives way to everybody who has a microphone of their own', async () => {
  const voices = ['anna', 'ben'].map((id, i) => track(`t-${id}`, [clip(id, i * 8, 4, { type: 'audio' })]))
  const talk = project([...voices, track('a2', [clip('music', 0, 16, { type: 'audio' })])])
  const duck = (dialogue: unknown, film = talk) =>
    callTool('apply_ducking', { dialog_track_id: dialogue, music_track_id: 'a2' }, film)
  // What is heard is the product of two things: the volume drawn on the clip and the level that it
  // takes by itself under marked speech. Looking at one alone would miss the other way of ducking.
  const levelsIn = ({ after }: Awaited<ReturnType<typeof duck>>) =>
    [2, 6, 10].map((time) => {
      const music = clipOf(after, 'music')
      return Math.round(100 * clipVolumeAt(music, time) * clipLevelAt(music, time, heardIn(after)))
    })
  const heardIn = ({ tracks }: EditorState) => ({ gain: 1, speech: speechSpansOf(tracks) })
  expect(levelsIn(await duck(['t-anna', 't-ben']))).toEqual([30, 100, 30])
  // Ducking draws the music anew for the tracks that are named. Naming Ben after Anna therefore
  // lifts the music under Anna again, and the warning has to say so.
  const { result } = await duck('t-ben', (await duck('t-anna')).after)
  expect(result.warnings).toEqual([expect.stringContaining('loud under anna now')])
  let marked = talk
  for (const [clip_id, role] of Object.entries({ anna: 'dialogue', ben: 'dialogue', music: 'music' }))
    marked = (await callTool('set_audio_role', { clip_id, role }, marked)).after
  // Once the clips have their roles, the music goes by those and no longer by the named track:
  // only t-anna is given, yet it is low under Ben, too.
  expect(levelsIn(await duck('t-anna', marked))).toEqual([30, 100, 30])

  // A muted track gives nobody a reason to lower music. The call is refused instead of leaving a
  // dip under a voice that isn't heard.
  const silent = { ...talk, tracks: talk.tracks.map((one) => ({ ...one, muted: one.id === 't-anna' })) }
  const refused = await duck('t-anna', silent)
  expect(JSON.stringify(refused.result)).toContain('no (unmuted) clips')
})

// Three ways in which speech can shift, vanish or come closer after the music was lowered. The
// curve drawn before would then dip at the old places, so each of these tools has to bring the
// music along.
test.each<[string, ToolInput]>([
  ['move_clip', { clipId: 'a', start: 8 }],
  ['delete_clip', { clipId: 'b', forceRipple: true }],
  ['trim_clip', { clipId: 'a', newStart: 0, newDuration: 6, newInPoint: 0, newOutPoint: 6 }],
])('%s %j: speech lies under low music wherever it comes', async (name, input) => {
  const photos = ['a', 'b', 'c'].map((id, i) => clip(id, i * 8, 8, { type: 'image', mediaId: 'p' }))
  const said = [clip('first', 1, 4), clip('next', 9, 4), clip('late', 18, 5)]
  const lines = said.map((one) => ({ ...one, type: 'audio' as const }))
  const music = track('a2', [clip('music', 0, 24, { type: 'audio' })])
  const tracks = [track('t1', photos), track('a1', lines), music]
  const low = await callTool(
    'apply_ducking',
    { dialog_track_id: 'a1', music_track_id: 'a2' },
    project(tracks),
  )
  const { result, after } = await callTool(name, input, low.after)
  // The music has to follow by itself: a hint to call apply_ducking again would leave to the model
  // what should already have happened.
  expect(JSON.stringify(result.warnings ?? [])).not.toContain('apply_ducking')
  const spoken = after.tracks.find(({ id }) => id === 'a1')!.clips
  // Each spoken clip is measured half a second before it, at its start and at its end. The fall
  // takes far less than half a second, so the music is still full at the first point, and it has
  // to be down as the first word comes and stay down until the last one.
  const levels = spoken.flatMap(({ start, duration }) =>
    [start - 0.5, start, start + duration].map((time) => clipVolumeAt(clipOf(after, 'music'), time)),
  )
  // The expected row is repeated once for each spoken clip that is left, so the comparison also
  // fits the case where deleting takes one away.
  expect(levels.map((level) => level.toFixed(2))).toEqual(spoken.flatMap(() => ['1.00', '0.30', '0.30']))
})

// The curve holds the music at 10 percent, while duckAmount 0 says that it doesn't lower itself. A
// new role for boom makes the tool look at the music again, and it must not take this curve for
// one that it may throw away.
test('music that was lowered under speech stays so when something else becomes an effect', async () => {
  const volume = [{ time: 0, value: 10, easing: 'linear' as const }]
  const low = { type: 'audio', props: { isDuckable: true, duckAmount: 0 }, keyframes: { volume } } as const
  const tracks = [
    track('t1', [clip('talk', 0, 4, { props: { isSpeech: true } }), clip('boom', 4, 1)]),
    track('a2', [clip('music', 0, 8, low)]),
  ]
  const { after } = await callTool('set_audio_role', { clip_id: 'boom', role: 'sfx' }, project(tracks))
  expect(clipOf(after, 'music').keyframes).toEqual({ volume })
})

// The medium is 10 seconds long, so source_out 12 becomes 10 and 10 - 7 = 3 seconds land at 8,
// right behind clip a. Track t1 then has three clips.
test('a stretch of a medium lands on the timeline, and the preview stays as large as it was', async () => {
  const input = { media_id: 'm', mode: 'insert', source_in: 7, source_out: 12, timeline_time: 8 }
  const { result, after } = await callTool('insert_from_source', input, film())
  expect(result).toMatchObject({
    start: 8,
    duration: 3,
    tracks: ['t1'],
    warnings: ['source_out clamped to the media length 10s'],
  })
  expect(after.tracks[0]!.clips).toHaveLength(3)
  // The tool must not leave the medium open as a source, or the user would find the editor laid
  // out differently from before.
  expect(after.sourceMediaId).toBeFalsy()
  const photo = { id: 'p', name: 'Foto', type: 'image' as const, duration: 3 }
  const shown = await callTool(
    'insert_from_source',
    { ...input, media_id: 'p' },
    { ...film(), media: [photo] },
  )
  // A photo has no end that could be reached: its duration of 3 doesn't cut the stretch, and 12 -
  // 7 = 5 seconds stay as asked.
  expect(shown.result).toMatchObject({ start: 8, duration: 5 })
})

// The length is divided by the rate: 8 / 4 = 2 for the film clip and 8 / 2 = 4 for the
// composition, which has no medium of its own to take a length from.
test('speed changes a clip’s length and keeps what was set for its sound', async () => {
  const { result, after } = await callTool('set_speed', { clip_id: 'a', rate: 4, keep_pitch: true }, film())
  expect(result).toMatchObject({ duration: 2, previous_duration: 8, keep_pitch: true })
  expect(clipOf(after, 'a').duration).toBe(2)
  const scene = clip('scene', 0, 8, { type: 'precomp', compositionId: 'inner' })
  const nested = await callTool('set_speed', { clip_id: 'scene', rate: 2 }, project([track('t1', [scene])]))
  expect(nested.result).toMatchObject({ duration: 4 })
})

describe('effects', () => {
  // A list without a filter is cut and therefore comes with the categories as a way to go on. They
  // come as well when nothing is found, but are left out where a category was already chosen.
  test('are found by any of several words, or by category', async () => {
    const all = await callTool('list_effects', {})
    expect(all.result).toMatchObject({ truncated: true, categories: expect.arrayContaining(['keying']) })
    const keying = await callTool('list_effects', { category: 'keying' })
    expect(keying.result.effects).not.toHaveLength(0)
    expect(keying.result).not.toHaveProperty('categories')
    const focus = await callTool('list_effects', { query: 'Schärfentiefe' })
    expect(focus.result.effects).toContainEqual(
      expect.objectContaining({ id: 'dof-3d', note: expect.stringContaining('no depth') }),
    )
    const storm = await callTool('list_effects', { query: 'Blitz' })
    expect(storm.result.effects).toMatchObject([{ id: 'lightning' }])
    const none = await callTool('list_effects', { query: 'Regenbogenfee' })
    expect(none.result).toMatchObject({ total: 0, categories: expect.arrayContaining(['keying']) })
  })

  // Times are moved to the grid, so 1.01 and 1.005 both become 1. The second key then replaces the
  // first, and one key with the value 30 is left instead of two that lie within one picture.
  test('take numbers written as text, and keyframes on the grid', async () => {
    const made = await callTool(
      'apply_effect',
      { clip_id: 'a', effect_id: 'gaussianBlur', params: { radius: '12' } },
      film(),
    )
    const id = made.result.instance_id as string
    expect(made.result.params).toMatchObject({ radius: 12 })
    const key = (time: number, value: number, state: EditorState) =>
      callTool('keyframe_effect', { clip_id: 'a', instance_id: id, param: 'radius', time, value }, state)
    const first = await key(1.01, 20, made.after)
    expect(first.result.time).toBe(1)
    const second = await key(1.005, 30, first.after)
    const { keyframes } = clipOf(second.after, 'a').effectInstances!.find(
      ({ instanceId }) => instanceId === id,
    )!
    expect(keyframes.radius).toMatchObject([{ time: 1, value: 30 }])
    // A fixed value would have no effect beside keyframes on the same parameter. The tool refuses
    // it and names the key and its value, so the model knows what to change instead.
    const update = { clip_id: 'a', instance_id: id, params: { radius: 5 } }
    const { result } = await callTool('update_effect', update, second.after)
    expect(result.error).toContain('30 at 1s — keyframe_effect')
    const told = await callTool('list_state', {}, second.after)
    expect(JSON.stringify(told.result)).toContain('"keyframes":{"radius":[{"time":1,"value":30}]}')
  })
})

// Models tend to give the kind of an effect where its instance id is asked for. That is clear as
// long as the clip has one of the kind, so the call has to reach fx1 both when changing and when
// removing.
test('the only effect of its kind is found by that', async () => {
  const call = { clip_id: 'a', instance_id: 'gaussianBlur' }
  const { after } = await callTool('update_effect', { ...call, params: { radius: 20 } }, film())
  expect(clipOf(after, 'a').effectInstances).toMatchObject([{ instanceId: 'fx1', params: { radius: 20 } }])
  expect(clipOf((await callTool('remove_effect', call, after)).after, 'a').effectInstances).toEqual([])
})

// The place of a twist is stored as a share of the picture, so 25 and 60 are divided by 100.
// Values that both lie within 0 to 1 are taken as shares already and stay. A pointControl keeps
// the numbers as they come.
test.each([
  ['twist', 'center', { x: 25, y: 60 }, { x: 0.25, y: 0.6 }],
  ['twist', 'center', { x: 0.25, y: 1 }, { x: 0.25, y: 1 }],
  ['pointControl', 'value', { x: 25, y: 60 }, { x: 25, y: 60 }],
])('a %s whose %s is told as %o has it at %o', async (effect_id, name, told, place) => {
  const call = { clip_id: 'a', effect_id, params: { [name]: told } }
  const { after } = await callTool('apply_effect', call, film())
  expect(clipOf(after, 'a').effectInstances!.at(-1)!.params).toMatchObject({ [name]: place })
})

// 960 and 540 would be the middle of a picture of 1920 × 1080, but neither fits a percentage.
// Dividing them would give 9.6 and 5.4, far outside, so the tool has to ask for percent.
test('a middle that is told in pixels would lie outside of the picture', async () => {
  const call = { clip_id: 'a', effect_id: 'twist', params: { center: { x: 960, y: 540 } } }
  expect((await callTool('apply_effect', call, film())).result.error).toContain('in percent')
})

// With points drawn by hand the stroke follows those, and an end point would be stored without
// being seen. The tool has to treat it as a parameter that isn't there, while the width still
// works on such a stroke.
test('the assistant doesn’t say that it moves the ends of a stroke that was drawn by hand', async () => {
  const pathPoints = [0, 50, 90].map((x) => ({ x, y: x }))
  const stroke = { ...createEffectInstance('write-on', { pathPoints })!, instanceId: 's' }
  const drawn = project([track('t1', [clip('a', 0, 4, { effectInstances: [stroke] })])])
  const change = async (params: object) =>
    (await callTool('update_effect', { clip_id: 'a', instance_id: 's', params }, drawn)).result
  expect((await change({ endPoint: { x: 5, y: 5 } })).error).toContain('no parameter "endPoint"')
  expect((await change({ strokeWidth: 20 })).ok).toBe(true)
})

// Without an amount the effect is there but changes nothing, which a plain ok would hide. The
// second row makes sure that the warning goes once a value is set.
test.each([
  [{}, [expect.stringContaining('the picture is as before')]],
  [{ amount: 30 }, undefined],
])('contrast with %j tells whether anything is to be seen of it', async (params, warnings) => {
  const { result } = await callTool('apply_effect', { clip_id: 'a', effect_id: 'Kontrast', params }, film())
  expect(result.warnings).toEqual(warnings)
})

// The second sepia is still added, but with a hint to the id of the first, as a model often means
// to change the one that is there.
test('an effect that a clip has already is told, as is what still colours one without a look', async () => {
  const sepia = { clip_id: 'a', effect_id: 'sepia' }
  const first = await callTool('apply_effect', sepia, film())
  expect(first.result.warnings).toBeUndefined()
  const id = first.result.instance_id
  const { result, after } = await callTool('apply_effect', sepia, first.after)
  expect(result.warnings).toEqual([expect.stringContaining(`update_effect with ${id}`)])
  // Taking the look away doesn't touch the effects, so the clip stays brown. The warning has to
  // name the sepia as the reason, or the assistant would say that the colours are as recorded.
  const plain = await callTool('apply_look', { clip_id: 'a', look: 'none' }, after)
  expect(plain.result.warnings).toEqual([expect.stringContaining(`${id} (sepia)`)])
})

test.each([
  [1920, 1080, 100, 'clip a is seen whole as it is turned: its scale is 56.25 now'],
  [1080, 1920, 100, 'clip a is seen whole as it is turned: its scale is 177.78 now'],
  [1920, 1080, 130, 'scale 56 shows all of it'],
])('a film of %s × %s tells how large a clip of scale %s is that is turned upright', async (...row) => {
  const [width, height, scale, told] = row
  const media = [{ id: 'm', name: 'Strand', type: 'video' as const, width: 1920, height: 1080 }]
  const state = project([track('t1', [clip('a', 0, 8, { mediaId: 'm', props: { scale } })])], { media })
  const sized = await callTool('set_canvas', { width, height }, state)
  const turn = { clipId: 'a', property: 'rotation', value: 90 }
  const turned = await callTool('update_clip_prop', turn, sized.after)
  expect(turned.result.warnings).toEqual([expect.stringContaining(told)])
  // The scale is taken from the expected text and set in the next step, which proves that
  // following the advice ends the warning.
  const now = Number(/scale (?:is )?([\d.]+)/.exec(told)![1])
  const size = { clipId: 'a', property: 'scale', value: now }
  expect((await callTool('update_clip_prop', size, turned.after)).result.warnings).toBeUndefined()
})

// A photo of 4:3 fills three quarters of the width of a 16:9 picture, and 1 / 0.75 = 1.333 is
// rounded up to 134 so that no edge stays open. At 120 there are still gaps. At 40 the photo is
// plainly meant as a small picture over the film, and a warning would only be in the way.
test.each([
  [{}, 'blurredBackground true fills them, scale 134 covers them'],
  [{ blurredBackground: true }, undefined],
  [{ scale: 134 }, undefined],
  [{ scale: 120, posY: 80 }, 'scale 134 covers them'],
  [{ scale: 40 }, undefined],
])('a photo %j over a film tells whether that is seen at its sides', async (look, warning) => {
  const media = [{ id: 'p', name: 'Foto', type: 'image' as const, url: 'x', width: 4000, height: 3000 }]
  const row = project([track('t1', [clip('a', 0, 8)], { isMainTrack: true })], { media })
  const photo = { mediaId: 'p', start: 2, duration: 2, ...look }
  const { result } = await callTool('add_clip', { clip: photo }, row)
  const told = ((result.warnings ?? []) as string[]).filter((one) => one.includes('is seen at two sides'))
  expect(told).toEqual(warning ? [expect.stringContaining(warning)] : [])
})

// Alignment moves lines against each other, so with a single line nothing is seen to move. With
// two lines it does what was asked, and there is nothing to tell.
test.each([
  ['Ende', 'left', ['its one line stays in the middle: posX moves it to a side']],
  ['Das\nEnde', 'left', undefined],
])('a title %j that is aligned %s tells what moves it', async (text, value, warnings) => {
  const { after } = await callTool(
    'update_clip_prop',
    { clipId: 'title', property: 'text', value: text },
    film(),
  )
  const { result } = await callTool('update_clip_prop', { clipId: 'title', property: 'align', value }, after)
  expect(result.warnings).toEqual(warnings)
})

// A caption, a box with a width and a fixed fit each give the words an edge to align to. The last
// title has no box, but its posX already puts it at a side.
test('what is aligned by itself, or has its place already, is not told to need one', async () => {
  const aligned = [
    { captionData: { text: 'Hallo' } },
    { props: { text: 'Hallo', textBoxWidth: 800 } },
    { props: { text: 'Hallo', textFit: { fixed: true, w: 800 } } },
  ].map((more, i) => clip(`u${i}`, 2 * i, 2, { type: 'text', ...more }))
  const words = project([track('t', aligned, { type: 'text' })])
  for (const { id: clipId } of aligned) {
    const call = { clipId, property: 'align', value: 'left' }
    expect((await callTool('update_clip_prop', call, words)).result.warnings).toBeUndefined()
  }
  const title = { text: 'Links', start: 8, align: 'left', posX: -600 }
  expect((await callTool('add_clip', { clip: title }, words)).result.warnings).toBeUndefined()
})

// The marker of clip a lies at 1 and that of the film at 5, and they are listed in that order. The
// long id carries the clip, yet the short cm is understood as well.
test('markers of the film and of its clips are listed together and changed each in its way', async () => {
  const { result } = await callTool('list_markers', {}, film())
  expect(result).toMatchObject({ count: 2, markers: [{ id: 'clip:a:cm', clip_id: 'a' }, { id: 'm1' }] })
  const renamed = await callTool('update_marker', { marker_id: 'cm', name: 'Ja', time: 3 }, film())
  expect(renamed.result.warnings).toEqual(['time is not stored on a clip marker — ignored'])
  // Being a chapter is kept in two fields. Both have to change together, or one reader would see a
  // chapter where another sees none.
  const chapter = await callTool('update_marker', { marker_id: 'm1', category: 'chapter' }, film())
  expect(chapter.after.markers[0]).toMatchObject({ category: 'chapter', isChapter: true })
})

// Copying a clip copies the ids of its markers, so cm is there twice. The listed id, which also
// names the clip, is what tells them apart, and both calls have to keep to that clip.
test('a marker of a copied clip is renamed and deleted there, not in the clip that was copied', async () => {
  const [copied] = film().tracks[0]!.clips
  const twice = project([track('t1', [copied!, { ...copied!, id: 'copy', start: 8 }])])
  const { result } = await callTool('list_markers', {}, twice)
  const marker_id = (result.markers as { id: string }[])[1]!.id
  const renamed = await callTool('update_marker', { marker_id, name: 'Ja' }, twice)
  const { after } = await callTool('remove_marker', { marker_id }, renamed.after)
  const labels = (state: EditorState) =>
    state.tracks[0]!.clips.map((one) => one.markers!.map(({ label }) => label))
  expect([renamed.after, after].map(labels)).toEqual([
    [['Kuss'], ['Ja']],
    [['Kuss'], []],
  ])
})

// There are 1001 markers because clip a brings one of its own. The answer stays near the limit for
// a state, with some room for what surrounds the list, and the note says that there are more.
test('of a thousand beats a model reads the first ones, and finds the others', async () => {
  const beats = Array.from({ length: 1000 }, (_, i) => ({
    id: `m${i}`,
    time: i,
    label: `Takt ${i}`,
    category: 'beat' as const,
  }))
  const song = { ...film(), markers: beats }
  const { result } = await callTool('list_markers', {}, song)
  expect(JSON.stringify(result).length).toBeLessThan(STATE_CHARACTERS + 500)
  expect(result).toMatchObject({ count: 1001, note: expect.stringContaining('of 1001') })
  // The text alone would also match Takt 99 at second 99. Together with from 990 it leaves Takt
  // 990 to Takt 999, which are ten.
  const found = await callTool('list_markers', { query: 'takt 99', from: 990 }, song)
  expect(found.result.count).toBe(10)
})

// 400 times five letters make 2000, less the last space 1999. Shortened texts must carry that
// number, or the model would take the beginning for the whole and write it back, losing the rest.
test('what a long film shows of its texts and notes never looks like all of them', async () => {
  const text = 'Wort '.repeat(400).trim()
  const titles = Array.from({ length: 300 }, (_, i) => clip(`t${i}`, i, 1, { type: 'text', props: { text } }))
  const film = project([track('w', titles, { type: 'text' })], { projectNotes: text })
  const told = JSON.stringify((await callTool('list_state', {}, film)).result)
  expect(told).toContain('… (1999 letters)')
  const { result } = await callTool('set_project_notes', { text: 'Neu' }, film)
  expect(result.error).toContain('… (1999 letters)')
})

// The bin is asked for in capitals the second time. It has to be found all the same, and by its
// name alone, as a model often no longer has the id.
test('media go into a new bin, and later into one by its name', async () => {
  const { after, result } = await callTool(
    'manage_bin',
    { action: 'create', name: 'Urlaub', media_ids: ['m'] },
    film(),
  )
  expect(after.mediaBins.find(({ id }) => id === result.bin_id)).toMatchObject({
    name: 'Urlaub',
    mediaIds: ['m'],
  })
  const moved = await callTool('manage_bin', { action: 'move', name: 'URLAUB', media_ids: ['m'] }, after)
  expect(moved.result).toMatchObject({ ok: true, moved: ['m'] })
})

// The filter keeps its own order, so the lists can be compared as they stand. update_shape changes
// what is there and is offered in each case, whereas insert_graphic needs a film, and add_clip is
// missing as soon as graphics is set.
test.each([
  [{ graphics: true }, ['update_shape']],
  [{ graphics: true, drawing: true }, ['update_shape']],
  [{ drawing: true }, ['add_clip', 'update_shape']],
  [{}, ['insert_graphic', 'add_clip', 'update_shape']],
])('with %j, what adds to tracks is offered for films alone', (toolsets, expected) => {
  const names = offeredTools(toolsets, []).map(({ name }) => name)
  expect(['insert_graphic', 'add_clip', 'update_shape'].filter((name) => names.includes(name))).toEqual(
    expected,
  )
})

test('ranges, notes and exports', async () => {
  const cut = await callTool('extract_range', { in_time: 2, out_time: 4.5 }, film())
  expect(cut.result).toMatchObject({ ok: true, closed_gap: 2.5 })
  const notes = await callTool(
    'set_project_notes',
    { text: 'Neu', append: true },
    film({ projectNotes: 'Alt\n\n' }),
  )
  // The empty lines at the end of the old notes are dropped and exactly one break is put between
  // old and new.
  expect(notes.after.projectNotes).toBe('Alt\nNeu')
  const written = (more: ToolInput) =>
    callTool('set_project_notes', { text: 'Neu', ...more }, film({ projectNotes: 'Alt' }))
  // Without a word on append it isn't clear whether the old notes may go, so nothing is written
  // and they are shown. An outspoken false is taken as a decision to replace them.
  expect((await written({})).result.error).toContain('there are notes already: "Alt"')
  expect((await written({ append: false })).after.projectNotes).toBe('Neu')
  // The film runs at 25 frames, the queued export at 30: the rate comes from the preset and not
  // from the project.
  const queued = await callTool('export_with_preset', { preset_id: 'social-vertical' }, film({ fps: 25 }))
  expect(queued.after.backgroundExportQueue).toMatchObject([
    { preset_id: 'social-vertical', fps: 30, source: 'agent' },
  ])
})

test('names as other programs write them and a length alone are enough, and a locked logo ends no film', async () => {
  const logo = clip('logo', 0, 20, { type: 'image', locked: true })
  const film = project([
    track('v2', [logo]),
    track('text', [clip('title', 0, 3, { type: 'text', props: { text: 'Hallo' } })], { type: 'text' }),
    track('t1', [clip('a', 0, 8)]),
  ])
  const larger = await callTool(
    'update_clip_prop',
    { clipId: 'title', property: 'font_size', value: 80 },
    film,
  )
  expect(clipOf(larger.after, 'title').props!.fontSize).toBe(80)
  // Only the length is given, so the rest has to be taken from the clip: it keeps its start and in
  // point, and the out point follows as 0 + 5.
  const shorter = await callTool('trim_clip', { clipId: 'a', newDuration: 5 }, film)
  expect(clipOf(shorter.after, 'a')).toMatchObject({ start: 0, duration: 5, inPoint: 0, outPoint: 5 })
  // The logo still lasts until 20 on a track above. As it is locked beside a film, it isn't
  // counted, and the length follows clip a.
  expect(filmLength(shorter.after)).toBe(5)
})

// 0.04 seconds are so little that a tolerance for cuts could swallow the change or leave a gap of
// that size. Clip b therefore has to begin exactly where a now ends. In the last row the first
// picture is cut away: the source runs from 10.04 to 14, while the clip still starts at 0.
test.each([
  ['shorter', { newDuration: 3.96 }, [10, 13.96]],
  ['longer', { newDuration: 4.04 }, [10, 14.04]],
  ['later', { newInPoint: 10.04, newDuration: 3.96 }, [10.04, 14]],
])('one frame %s leaves no gap and moves no picture', async (_, input, [inPoint, outPoint]) => {
  const source = { inPoint: 10, outPoint: 14 }
  const cut = project([track('t1', [clip('a', 0, 4, source), clip('b', 4, 4, source)])])
  const { after } = await callTool('trim_clip', { clipId: 'a', ...input }, cut)
  const { start, ...a } = clipOf(after, 'a')
  expect([start, a.inPoint, a.outPoint]).toEqual([0, expect.closeTo(inPoint!), expect.closeTo(outPoint!)])
  expect(clipOf(after, 'b').start).toBeCloseTo(input.newDuration)
})

// The start of a sound is moved without its picture. For 1.5 it begins at 5.5, lasts 2.5 and reads
// from 11.5; for -1 it begins at 3, lasts 5 and reads from 9. In both cases its end stays at 8, so
// each sound is still heard at the moment it was recorded.
test.each([1.5, -1])('the sound of a picture that begins %s s later stays in step with it', async (later) => {
  const source = { inPoint: 10, outPoint: 14 }
  const cut = project(
    [
      track('t1', [clip('x', 0, 4), clip('a', 4, 4, source)]),
      track('a1', [clip('s', 4, 4, source)], { type: 'audio' }),
    ],
    { linkedPairs: [{ id1: 'a', id2: 's', videoClipId: 'a', audioClipId: 's' }] },
  )
  const { after } = await callTool('trim_clip', { clipId: 's', newStart: 4 + later }, cut)
  expect(clipOf(after, 's')).toMatchObject({
    start: 4 + later,
    duration: 4 - later,
    inPoint: 10 + later,
    outPoint: 14,
  })
  expect(clipOf(after, 'a')).toMatchObject({ start: 4, duration: 4 })
  // The same trim told by in point and length, without a start. The start has to be worked out
  // from the in point, as leaving it at 4 would shift the sound against its picture.
  const byLength = { clipId: 's', newInPoint: 10 + later, newDuration: 4 - later }
  expect(clipOf((await callTool('trim_clip', byLength, cut)).after, 's')).toEqual(clipOf(after, 's'))
})

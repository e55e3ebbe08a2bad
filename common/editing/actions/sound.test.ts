import { describe, expect, test } from 'vitest'
import {
  clipLevelAt,
  clipPanAt,
  clipVolumeAt,
  drawnAt,
  isTrackMuted,
  speechSpansOf,
  trackLevelOf,
} from '@/common/audio'
import { keyframeValueAt } from '@/common/keyframes'
import type { EditorState, TimelineTrack } from '@/common/project'
import { planSounds } from '@/common/timeline'
import { linkPair } from '../ops/links'
import { soundBeside } from '../ops/sound'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, project, round, run, track } from '../testing'

test('the sound of a clip gets a track of its own and stays linked', () => {
  const video = clip('V', 1, 5, {
    title: 'Zug',
    inPoint: 2,
    outPoint: undefined,
    speed: { rate: 2 },
    props: { volume: 80 },
  })
  const split = run(project([track('t1', [video])]), {
    type: 'EXTRACT_AUDIO_FROM_CLIP',
    payload: { clipId: 'V', trackId: 't1' },
  })
  expect(clipOf(split, 'V_audio')).toMatchObject({
    title: 'Audio - Zug',
    start: 1,
    outPoint: 12,
    speed: { rate: 2 },
    audio: { volume: 80 },
  })
  expect(split.linkedPairs).toEqual([linkPair('V', 'V_audio')])
  expect(clipOf(split, 'V').audio!.muted).toBe(true)
  expect(run(split, { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'V' } })).toBe(split)
})

test('of several chosen clips all get their sounds beside them but for a locked one', () => {
  const clips = [clip('a', 0, 2), clip('b', 2, 2, { locked: true }), clip('c', 4, 2)]
  const split = run(project([track('t1', clips)]), {
    type: 'EXTRACT_AUDIO_FROM_CLIP',
    payload: { clipIds: ['a', 'b', 'c'] },
  })
  expect(split.linkedPairs).toEqual([linkPair('a', 'a_audio'), linkPair('c', 'c_audio')])
})

test('nothing is taken out of a film that was recorded without sound', () => {
  const media = [{ id: 'drone', name: 'Drohne', type: 'video' as const, hasAudio: false }]
  const film = project([track('t1', [clip('V', 0, 5, { mediaId: 'drone' })])], { media })
  expect(run(film, { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'V' } })).toBe(film)
})

test.each([
  ['picture: its sound is still the one beside it', { muted: true }, 'V_audio'],
  ['speaking film: that is heard itself', { muted: false }, undefined],
])('a tool has given a clip another %s', (_, audio, expected) => {
  const replace = { clipId: 'V', newMediaId: 'made', newInPoint: 0, newOutPoint: 5, sameTakeFrom: 2 }
  const changed = run(
    project([track('t1', [clip('V', 0, 5, { inPoint: 2, outPoint: 7 })])]),
    { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'V' } },
    { type: 'REPLACE_CLIP_SOURCE', payload: replace },
    { type: 'UPDATE_CLIP_AUDIO', payload: { clipId: 'V', audio } },
  )
  expect(soundBeside(changed, clipOf(changed, 'V'))?.id).toBe(expected)
})

test('a recording that takes the place of a test tone is heard instead of it', () => {
  const tone = run(project([track('a1', [], { type: 'audio' })]), { type: 'ADD_TONE_CLIP', payload: {} })
  const payload = { clipId: tone.selectedClipId!, newMediaId: 'horn', newPath: '/horn.wav' }
  const replaced = run(tone, { type: 'REPLACE_CLIP_SOURCE', payload })
  const { isToneGenerator, toneParams, path } = clipOf(replaced, payload.clipId)
  expect([isToneGenerator, toneParams, path]).toEqual([undefined, undefined, '/horn.wav'])
})

test('of a recording with several sounds each lies beside its picture, cut as that is', () => {
  const pieces = [
    clip('A', 0, 3, { mediaId: 'm' }),
    clip('B', 3, 4, { mediaId: 'm', inPoint: 9, outPoint: 13 }),
  ]
  const voice = { id: 'voice', url: 'voice.m4a', path: null }
  const tracks = [{ title: 'Spiel' }, { title: 'Mikrofon', medium: voice }]
  const split = run(
    project([track('t1', pieces)]),
    { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'A', tracks } },
    { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'B', tracks } },
  )
  const rows = split.tracks
    .slice(1)
    .map(({ clips }) => clips.map((one) => [one.title, one.mediaId, one.inPoint]))
  expect(rows).toEqual([
    [
      ['Spiel', 'm', 0],
      ['Spiel', 'm', 9],
    ],
    [
      ['Mikrofon', 'voice', 0],
      ['Mikrofon', 'voice', 9],
    ],
  ])
  const trimmed = run(split, { type: 'TRIM_CLIP', payload: { clipId: 'B', trackId: 't1', newDuration: 2 } })
  expect(trimmed.tracks.map(({ clips }) => clips[1]!.duration)).toEqual([2, 2, 2])
})

test.each<[string, Partial<TimelineTrack>, EditorState['trackControls']]>([
  ['is turned down', { gauge: 50 }, { v: { volume: 50 }, main: { volume: 60 } }],
  ['fades', { automationKeyframes: { volume: [1, 5].map((time) => ({ time, value: 20 * time })) } }, {}],
  ['is heard alone', { solo: true }, {}],
  ['is muted', { muted: true }, {}],
  ['is hidden', { hidden: true }, {}],
  ['is muted in the mixer', {}, { v: { muted: true } }],
])('the sound of a clip is as loud beside it, whose track %s', (_, more, trackControls) => {
  const tracks = [
    { ...track('v', [clip('V', 0, 5, { mediaId: 'm' })]), ...more },
    { ...track('main', []), type: 'audio' as const, isMainAudioTrack: true },
    { ...track('music', []), type: 'audio' as const },
  ]
  const medium = { id: 'm', type: 'video' as const, duration: 9, hasAudio: true }
  const heard = (state: EditorState) =>
    planSounds({ ...state, mediaById: new Map([['m', medium]]) }).map(({ levelAt }) => round(levelAt(3)))
  const film = project(tracks, { trackControls })
  const beside = run(film, { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'V' } })
  expect([heard(beside), clipOf(beside, 'V').audio?.muted]).toEqual([heard(film), true])
})

test('a sound on a track of its own is heard as it was', () => {
  const video = clip('V', 1, 5, {
    audio: { volume: 60, fadeIn: 1, effects: { reverb: { enabled: true } }, clipGain: 150 },
    keyframes: { pan: [{ time: 0, value: -100 }], scale: [{ time: 0, value: 50 }] },
    props: { volume: 100, isDuckable: true, scale: 20 },
    isReversed: true,
    reversedMediaPath: '/back.mp4',
  })
  const split = run(project([track('t1', [video])]), {
    type: 'EXTRACT_AUDIO_FROM_CLIP',
    payload: { clipId: 'V' },
  })
  const sound = clipOf(split, 'V_audio')
  for (const time of [0.5, 3])
    expect([clipVolumeAt(sound, time), clipPanAt(sound, time)]).toEqual([
      clipVolumeAt(video, time),
      clipPanAt(video, time),
    ])
  expect(sound).toMatchObject({ audio: { effects: { reverb: {} } }, reversedMediaPath: '/back.mp4' })
  expect([sound.props, sound.keyframes]).toEqual([
    { volume: 100, isDuckable: true },
    { pan: video.keyframes!.pan },
  ])
})

test('a volume that older edits left among the properties holds when the sound is set up', () => {
  const state = project([track('t1', [clip('V', 0, 5, { props: { volume: 40, pan: -50 } })])])
  const before = clipOf(state, 'V')
  const after = clipOf(run(state, { type: 'SET_CLIP_GAIN', payload: { clipId: 'V', gain: 100 } }), 'V')
  expect([clipVolumeAt(after, 1), clipPanAt(after, 1)]).toEqual([
    clipVolumeAt(before, 1),
    clipPanAt(before, 1),
  ])
})

describe('sound', () => {
  test('a track that the mixer has muted is heard again by its header, and the other way round', () => {
    const toggle = { type: 'TOGGLE_MUTE', payload: { trackId: 'a1' } } as const
    const muted = run(project([track('a1', [])]), toggle)
    expect(muted.tracks[0]!.muted).toBe(true)
    const heard = run(muted, { type: 'UPDATE_TRACK', payload: { trackId: 'a1', updates: { muted: false } } })
    expect(isTrackMuted(heard.tracks[0]!, heard.trackControls)).toBe(false)
    const older = run({ ...heard, trackControls: { a1: { muted: true } } }, toggle)
    expect(isTrackMuted(older.tracks[0]!, older.trackControls)).toBe(false)
  })

  test.each([
    ['speech', []],
    [
      'speech that was taken out of its film',
      [{ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'speech' } } as const],
    ],
  ])('music keeps its volume and its fades when it gives way to %s', (_, taken) => {
    const audio = { volume: 40, fadeIn: 1, fadeOut: 4 }
    const film = project([
      track('a1', [clip('speech', 4, 2)]),
      track('a2', [clip('music', 0, 20, { type: 'audio', props: { volume: 100 }, audio })]),
    ])
    const state = run(film, ...taken)
    const params = { duckAmount: -20, attack: 1, release: 1, holdTime: 0 }
    const payload = { dialogTrackId: 'a1', musicTrackId: 'a2', params }
    const music = clipOf(run(state, { type: 'APPLY_AUDIO_DUCKING', payload }), 'music')
    const levels = [0, 0.5, 2, 5, 10, 18, 20].map((time) => Math.round(clipVolumeAt(music, time) * 100))
    expect(levels).toEqual([0, 20, 40, 4, 40, 20, 0])
  })

  test.each([
    ['music', { isDuckable: true }, {}],
    ['what becomes music later', {}, { isDuckable: true }],
  ])('%s goes down under speech once, and comes back', (_, before, later) => {
    const state = project([
      track('a1', [
        clip('speech', 4, 2),
        clip('photo', 8, 2, { type: 'image' }),
        clip('silent', 12, 2, { audio: { muted: true } }),
      ]),
      track('a2', [clip('music', 2, 20, { type: 'audio', props: { volume: 100, ...before } })]),
    ])
    const ducked = run(
      state,
      {
        type: 'APPLY_AUDIO_DUCKING',
        payload: {
          dialogTrackId: 'a1',
          musicTrackId: 'a2',
          params: { duckAmount: -20, attack: 0.5, release: 1, holdTime: 0.5 },
        },
      },
      { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'music', props: later } },
    )
    expect(clipOf(ducked, 'music').keyframes!.volume!.map(({ time, value }) => [time, value])).toEqual([
      [0, 100],
      [1.5, 100],
      [2, 10],
      [4.5, 10],
      [5.5, 100],
      [20, 100],
    ])
    const speech = speechSpansOf([
      { ...ducked.tracks[0]!, clips: [clip('talk', 4, 2, { props: { isSpeech: true } })] },
    ])
    expect(clipLevelAt(clipOf(ducked, 'music'), 3, trackLevelOf({ id: 'a2' }, null, speech))).toBe(1)
  })

  const LOWERED: EditorAction = {
    type: 'APPLY_AUDIO_DUCKING',
    payload: {
      dialogTrackId: 'a1',
      musicTrackId: 'a2',
      params: { duckAmount: -20, attack: 0.1, release: 0.1, holdTime: 0 },
    },
  }

  test.each<[string, string, EditorAction[], EditorAction]>([
    [
      'goes along',
      '0:10 4:10 4.1:100 20:100',
      [],
      { type: 'DELETE_CLIP', payload: { clipId: 'a', forceRipple: true } },
    ],
    ['comes back', '', [], { type: 'DELETE_CLIP', payload: { clipId: 'b' } }],
    ['comes back', '', [], { type: 'TOGGLE_MUTE', payload: { trackId: 'a1' } }],
    ['comes back', '', [], { type: 'DELETE_TRACK', payload: { trackId: 'a1' } }],
    [
      'comes back',
      '',
      [],
      { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'b', props: { isSpeech: false } } },
    ],
    ['comes back', '', [], { type: 'UPDATE_CLIP_AUDIO', payload: { clipId: 'b', audio: { muted: true } } }],
    [
      'stays low under who is heard again',
      '0:100 3.9:100 4:10 8:10 8.1:100 20:100',
      [{ type: 'TOGGLE_MUTE', payload: { trackId: 'a1' } }],
      { type: 'TOGGLE_MUTE', payload: { trackId: 'a1' } },
    ],
    [
      'stays low under what gets a track of its own',
      '0:100 3.9:100 4:10 8:10 8.1:100 20:100',
      [],
      {
        type: 'INSERT_TRACK_AND_MOVE_CLIP',
        payload: { clipId: 'b', newStart: 4, insertIndex: 0, newTrack: track('own', []) },
      },
    ],
    [
      'goes low under who speaks again on a track of its own',
      '0:100 3.9:100 4:10 8:10 8.1:100 20:100',
      [{ type: 'TOGGLE_MUTE', payload: { trackId: 'a1' } }],
      {
        type: 'INSERT_TRACK_AND_MOVE_CLIP',
        payload: { clipId: 'b', newStart: 4, insertIndex: 0, newTrack: track('own', []) },
      },
    ],
    [
      'stays as somebody has drawn it since',
      '0:100 3.9:100 4:30 8:10 8.1:100 20:100',
      [
        {
          type: 'UPDATE_AUDIO_KEYFRAME',
          payload: { clipId: 'music', property: 'volume', index: 2, value: 30 },
        },
      ],
      { type: 'DELETE_CLIP', payload: { clipId: 'a', forceRipple: true } },
    ],
  ])(
    'music that was lowered under speech %s when the film is cut, muted or loses its role by hand',
    (_, levels, drawn, cut) => {
      const film = project([
        track('a1', [clip('a', 0, 4, { audio: { muted: true } }), clip('b', 4, 4)]),
        track('a2', [clip('music', 0, 20, { type: 'audio' })]),
      ])
      const { keyframes } = clipOf(run(film, LOWERED, ...drawn, cut), 'music')
      expect(keyframes!.volume!.map(({ time, value }) => `${time}:${value}`).join(' ')).toBe(levels)
    },
  )

  test('each song is low where speech moves to, and one that no longer gives way stays loud when that comes back', () => {
    const film = project([
      track('a1', [clip('b', 4, 4)]),
      track('a2', [clip('music', 0, 10, { type: 'audio' }), clip('next', 10, 10, { type: 'audio' })]),
    ])
    const away: EditorAction = { type: 'MOVE_CLIP', payload: { clipId: 'b', newStart: 12 } }
    const back: EditorAction = { type: 'MOVE_CLIP', payload: { clipId: 'b', newStart: 4 } }
    const free: EditorAction = {
      type: 'UPDATE_CLIP_PROPS',
      payload: { clipId: 'music', props: { isDuckable: false } },
    }
    const levelsAfter = (...edits: EditorAction[]) =>
      ['music', 'next'].map((id) => clipOf(run(film, LOWERED, ...edits), id).keyframes!.volume!.length)
    expect([levelsAfter(away), levelsAfter(away, back), levelsAfter(away, free, back)]).toEqual([
      [0, 6],
      [6, 0],
      [0, 0],
    ])
  })

  test('music goes along with its speech, also once all of it was made quieter', () => {
    const film = project([
      track('a1', [clip('a', 0, 3), clip('b', 6, 2)]),
      track('a2', [clip('music', 0, 20, { type: 'audio' })]),
    ])
    const params = { duckAmount: -10.5, attack: 0.1, release: 0.3, holdTime: 0.3 }
    const payload = { dialogTrackId: 'a1', musicTrackId: 'a2', params }
    const low = run(film, { type: 'APPLY_AUDIO_DUCKING', payload })
    const volume = drawnAt(clipOf(low, 'music'), 50, 100)
    const moved = run(
      low,
      { type: 'UPDATE_CLIP_KEYFRAMES', payload: { clipId: 'music', keyframes: { volume } } },
      { type: 'UPDATE_CLIP_AUDIO', payload: { clipId: 'music', audio: { volume: 50 } } },
      { type: 'MOVE_CLIP', payload: { clipId: 'b', newStart: 12 } },
    )
    const levels = [1, 7, 13].map((time) => clipVolumeAt(clipOf(moved, 'music'), time))
    expect(levels).toEqual([0.149, 0.5, 0.149])
  })

  test('music comes back where nobody speaks in a nested scene', () => {
    const scene = ['a', 'b'].map((id, i) => clip(id, 8 * i, 2))
    const film = project([track('a1', scene), track('a2', [clip('music', 0, 20, { type: 'audio' })])])
    const nested: EditorAction = { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['a', 'b'], name: 'Szene' } }
    const music = clipOf(run(film, LOWERED, nested), 'music')
    expect([1, 5, 9, 12].filter((time) => clipVolumeAt(music, time) < 0.2)).toEqual([1, 9])
  })

  test('a song that is copied behind itself is low under who speaks there', () => {
    const film = project([
      track('a1', [clip('a', 1, 2), clip('b', 16, 2)]),
      track('a2', [clip('music', 0, 10, { type: 'audio' })]),
    ])
    const { tracks } = run(film, LOWERED, {
      type: 'DUPLICATE_CLIP',
      payload: { clipId: 'music', trackId: 'a2' },
    })
    const lowAt = tracks[1]!.clips.map((song) => [2, 7].filter((time) => clipVolumeAt(song, time) < 0.2))
    expect(lowAt).toEqual([[2], [7]])
  })

  test.each<[string, EditorAction]>([
    [
      'on a track of its own',
      {
        type: 'INSERT_TRACK_AND_MOVE_CLIP',
        payload: { clipId: 'b', newStart: 6, insertIndex: 0, newTrack: track('own', []) },
      },
    ],
    ['in a nested clip', { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['b'], name: 'Innen' } }],
  ])('music stays low under speech that lies %s now, also after the next cut', (_, leave) => {
    const film = project([
      track('a1', [clip('a', 0, 2), clip('b', 6, 2)]),
      track('a2', [clip('music', 0, 20, { type: 'audio' })]),
    ])
    const left = run(film, LOWERED, leave)
    const { id, start } = left.tracks.flatMap(({ clips }) => clips).find((one) => one.start === 6)!
    const moved = run(left, { type: 'MOVE_CLIP', payload: { clipId: id, newStart: start + 4 } })
    const lowAt = (state: EditorState) =>
      [1, 7, 11].filter((time) => clipVolumeAt(clipOf(state, 'music'), time) < 0.2)
    expect([lowAt(left), lowAt(moved)]).toEqual([
      [1, 7],
      [1, 11],
    ])
  })

  test.each([
    [{}, 0.3],
    [{ duckAmount: 50 }, 0.5],
  ])(
    'music of a run gives way once to its voice and to a later one when it is said to be music: %j',
    (amount, left) => {
      const voice = track('a1', [clip('voice', 2, 2, { type: 'audio', props: { isSpeech: true } })])
      const music = track('a2', [clip('music', 0, 20, { type: 'audio' })])
      const { tracks } = run(
        project([voice, music, track('a3', [clip('later', 10, 2, { type: 'audio' })])]),
        LOWERED,
        { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'music', props: { isDuckable: true } } },
        { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'later', props: { isSpeech: true } } },
        { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'music', props: amount } },
      )
      const level = trackLevelOf({ id: 'a2' }, null, speechSpansOf(tracks))
      const levels = [3, 7, 11].map((time) => clipLevelAt(tracks[1]!.clips[0]!, time, level))
      expect(levels).toEqual([expect.closeTo(left), 1, expect.closeTo(left)])
    },
  )

  test('music that was lowered for a voice is as loud as ever without a role, and gives way once as music, also when a later clip speaks', () => {
    const voice = track('a1', [clip('voice', 2, 2, { type: 'audio', props: { isSpeech: true } })])
    const music = track('a2', [clip('music', 0, 20, { type: 'audio', props: { isDuckable: true } })])
    const as = (isDuckable: boolean) =>
      ({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'music', props: { isDuckable } } }) as const
    const later = track('a3', [clip('later', 10, 2, { type: 'audio' })])
    const low = run(project([voice, music, later]), LOWERED)
    const heard = ({ tracks }: EditorState) => {
      const level = trackLevelOf({ id: 'a2' }, null, speechSpansOf(tracks))
      const lowered = tracks[1]!.clips[0]!
      return clipVolumeAt(lowered, 3) * clipLevelAt(lowered, 3, level)
    }
    const [without, again] = [run(low, as(false)), run(low, as(false), as(true))]
    const undraw = { clipId: 'music', property: 'volume', keyframes: [] }
    const undrawn = run(low, { type: 'SET_KEYFRAMES', payload: undraw }, as(true))
    const spoken = { clipId: 'later', props: { isSpeech: true } }
    const beside = run(low, { type: 'UPDATE_CLIP_PROPS', payload: spoken })
    const left = [expect.closeTo(0.1), 1, ...[0.3, 0.3, 0.3].map((level) => expect.closeTo(level))]
    expect([low, without, again, undrawn, beside].map(heard)).toEqual(left)
  })

  test('what somebody has drawn into music of a run stays when that is said to be music', () => {
    const voice = track('a1', [clip('voice', 2, 2, { type: 'audio', props: { isSpeech: true } })])
    const music = track('a2', [clip('music', 0, 20, { type: 'audio' })])
    const keyframe = { time: 15, value: 40 }
    const { tracks } = run(
      project([voice, music]),
      LOWERED,
      { type: 'ADD_KEYFRAME', payload: { clipId: 'music', property: 'volume', keyframe } },
      { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'music', props: { isDuckable: true } } },
    )
    expect(tracks[1]!.clips[0]!.keyframes!.volume).toContainEqual(keyframe)
  })

  test('music that a run has lowered for talk of which nobody says that it is speech stays low there beside a later voice', () => {
    const talk = track('a1', [clip('talk', 2, 2, { type: 'audio' })])
    const music = track('a2', [clip('music', 0, 20, { type: 'audio' })])
    const { tracks } = run(
      project([talk, music, track('a3', [clip('later', 10, 2, { type: 'audio' })])]),
      LOWERED,
      { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'music', props: { isDuckable: true } } },
      { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'later', props: { isSpeech: true } } },
    )
    const [lowered] = tracks[1]!.clips
    const level = trackLevelOf({ id: 'a2' }, null, speechSpansOf(tracks))
    const heardAt = (time: number) =>
      Number(keyframeValueAt(lowered!.keyframes, 'volume', time)) * clipLevelAt(lowered!, time, level)
    expect([3, 7, 11].map(heardAt)).toEqual([10, 100, expect.closeTo(30)])
  })

  test('clearing one crossfade leaves the next one alone', () => {
    const fade = (clipId1: string, clipId2: string): EditorAction => ({
      type: 'ADD_AUDIO_CROSSFADE',
      payload: { clipId1, clipId2, duration: 1, type: 'constantPower' },
    })
    const clear = (clipId: string, linkedClipId?: string): EditorAction => ({
      type: 'REMOVE_AUDIO_CROSSFADE',
      payload: { clipId, linkedClipId },
    })
    const state = run(
      project([track('a1', [clip('A', 0, 4), clip('B', 4, 4), clip('C', 8, 4)])]),
      fade('A', 'B'),
      fade('B', 'C'),
    )
    for (const cleared of [run(state, clear('A'), clear('B')), run(state, clear('B', 'A'))]) {
      expect(clipOf(cleared, 'A').crossfadeOut).toBeNull()
      expect(clipOf(cleared, 'B').crossfadeIn).toBeNull()
      expect(clipOf(cleared, 'B').crossfadeOut).toMatchObject({ linkedClipId: 'C' })
    }
  })
})

test('a fade for long and short sounds lasts no longer than each, and what a cut has left of one stays', () => {
  const audio = { fadeIn: 5, fadeOut: 0 }
  const state = project([track('a', [clip('song', 0, 8), clip('word', 8, 2)], { type: 'audio' })])
  const faded = ['song', 'word'].reduce(
    (now, clipId) => run(now, { type: 'UPDATE_CLIP_AUDIO', payload: { clipId, audio } }),
    state,
  )
  expect(['song', 'word'].map((id) => clipOf(faded, id).audio!.fadeIn)).toEqual([5, 2])
  const cut = run(faded, { type: 'SPLIT_CLIP', payload: { clipId: 'song', splitTime: 3 } })
  const { id: clipId, audio: begun } = cut.tracks[0]!.clips[0]!
  const quieter = run(cut, {
    type: 'UPDATE_CLIP_AUDIO',
    payload: { clipId, audio: { ...begun, volume: 50 } },
  })
  expect(clipOf(quieter, clipId).audio!.fadeIn).toBe(5)
})

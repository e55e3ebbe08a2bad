import { expect, test } from 'vitest'
import {
  type EditorState,
  type MediaItem,
  sourceRange,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { linkPair } from '../ops/links'
import type { EditorAction } from '../reducer/table'
import { soundTypeActions } from '../soundType'
import { clip, clipOf, layout, project, run, take, track } from '../testing'

const sound = (id: string, start: number, duration: number) => clip(id, start, duration, { type: 'audio' })

/** Pictures with their sounds, a title and music that keep in step with them, and a clip that doesn't. */
const film = (titles: TimelineClip[] = [clip('T', 1, 1), clip('U', 9, 1)]): EditorState =>
  project(
    [
      track('titles', titles, { syncLock: true }),
      track('v3', []),
      track('v2', [clip('X', 9, 1)]),
      track('t1', [clip('A', 0, 4), clip('B', 4, 4, sourceRange(10, 14)), clip('C', 8, 4)]),
      track('a1', [sound('b', 4, 4), sound('c', 8, 4), sound('music', 13, 2)]),
    ],
    {
      trackControls: { a1: { syncLock: true } },
      linkedPairs: [linkPair('B', 'b'), linkPair('C', 'c')],
    },
  )

const remove = (clipId: string): EditorAction => ({
  type: 'DELETE_CLIP',
  payload: { clipId, forceRipple: true },
})

test('a flash stays at its picture when something is cut out before it, and the others when it is deleted', () => {
  const flash = (id: string, start: number): EditorAction => ({
    type: 'ADD_CLIP_TO_TRACK',
    payload: { trackId: 'looks', clip: clip(id, start, 1, { type: 'effect', effectId: 'flash' }) },
  })
  const looks = track('looks', [], { type: 'overlay' })
  const before = run(film(), { type: 'ADD_TRACK', payload: { track: looks } }, flash('F', 5), flash('G', 9))
  expect(layout(run(before, remove('A')), 'looks')).toBe('F 1–2, G 5–6')
  const left = run(before, remove('F'))
  expect([layout(left, 'looks'), layout(left, 'a1')]).toEqual(['G 9–10', layout(before, 'a1')])
})

test.each<[string, number, EditorAction]>([
  ['a clip is deleted', -4, remove('B')],
  [
    'a clip is deleted with its sound',
    -4,
    { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B', 'b'], forceRipple: true } },
  ],
  [
    'an end is trimmed',
    -1,
    { type: 'RIPPLE_TRIM_CLIP', payload: { clipId: 'B', newDuration: 3, newInPoint: 10, newOutPoint: 13 } },
  ],
  [
    'a start is trimmed',
    -1,
    { type: 'RIPPLE_TRIM_START', payload: { clipId: 'B', newDuration: 3, newInPoint: 11, newOutPoint: 14 } },
  ],
  [
    'a clip gets faster',
    -2,
    { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'B', speed: { mode: 'standard', rate: 2 } } },
  ],
  ['a picture is frozen', 2, { type: 'FREEZE_FRAME', payload: { clipId: 'B', freezeTime: 6, duration: 2 } }],
  [
    'a clip is taken off the main track',
    -4,
    { type: 'MOVE_CLIP_BETWEEN_TRACKS', payload: { clipId: 'B', targetTrackId: 'v3', newStart: 20 } },
  ],
])('tracks with Sync Lock go along when %s', (_, by, edit) => {
  const edited = run(film(), edit)
  expect(layout(edited, 't1')).toContain(`C ${8 + by}–${12 + by}`)
  expect(layout(edited, 'titles')).toBe(`T 1–2, U ${9 + by}–${10 + by}`)
  expect(layout(edited, 'a1')).toContain(`c ${8 + by}–${12 + by}, music ${13 + by}–${15 + by}`)
  expect(layout(edited, 'v2')).toBe('X 9–10')
})

test('they cover nothing that stays, and a locked track stays as a whole', () => {
  const crowded = film([
    clip('early', 3, 4),
    clip('held', 9, 1, { locked: true }),
    clip('late', 10.5, 1),
    clip('last', 16, 1),
  ])
  const { tracks } = run(crowded, remove('B'))
  const rows = tracks
    .filter(({ name }) => name.startsWith('titles'))
    .map(({ id, name }) => `${name}: ${layout({ tracks } as never, id)}`)
  expect(rows).toEqual(['titles 2: late 6.5–7.5', 'titles: early 3–7, held 9–10, last 12–13'])
  const locked = run(
    film(),
    { type: 'UPDATE_TRACK', payload: { trackId: 'titles', updates: { locked: true } } },
    remove('B'),
  )
  expect([layout(locked, 't1'), layout(locked, 'titles')]).toEqual(['A 0–4, C 4–8', 'T 1–2, U 9–10'])
})

test('cutaways go with the pictures below them, none is deleted with these, and no edit of words moves them', () => {
  const layers = (state: EditorState) => [layout(state, 'v2'), layout(state, 'titles')]
  const locked = run(film(), {
    type: 'UPDATE_TRACK',
    payload: { trackId: 'v2', updates: { syncLock: true } },
  })
  expect(layers(run(locked, remove('B')))).toEqual(['X 5–6', 'T 1–2, U 5–6'])
  expect(layers(run(locked, remove('C')))).toEqual(['X 8–9', 'T 1–2, U 8–9'])
  expect(layers(run(locked, remove('T')))).toEqual(['X 9–10', 'U 9–10'])
})

test.each([
  ['just before it', 3.5, '3.5–5.5'],
  ['in the part that goes', 4.5, '4–6'],
])(
  'a cutaway that begins %s is at the same place whichever way the head of a shot is cut off',
  (_, start, now) => {
    const over = track('v2', [clip('X', start, 2)], { syncLock: true })
    const state = project([over, track('t1', [take('A', 0, 4), take('B', 4, 4), take('C', 8, 4)])])
    const cut: EditorAction = { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 5 } }
    const ways = [
      [{ type: 'TRIM_AWAY_BEFORE', payload: { clipId: 'B', time: 5 } } as const],
      [cut, remove('B_a')],
    ]
    expect(ways.map((way) => layout(run(state, ...way), 'v2'))).toEqual([`X ${now}`, `X ${now}`])
  },
)

test.each(['A', 'B'])(
  'a photo that lies over all of %s is cut short with it, however the ends are rounded',
  (clipId) => {
    const start = clipId === 'A' ? 0 : 4
    const over = track('v2', [clip('X', start, 4.0000004)], { syncLock: true })
    const state = project([over, track('t1', [take('A', 0, 4), take('B', 4, 4), take('C', 8, 4)])])
    const edited = run(state, { type: 'TRIM_AWAY_BEHIND', payload: { clipId, time: start + 3 } })
    expect(layout(edited, 'v2')).toBe(`X ${start}–${start + 3}`)
  },
)

test('a picture that is linked to a title moves up when its head is cut off, and lies under no other one', () => {
  const state = project([track('v2', [clip('T', 1, 2)]), track('t1', [take('A', 0, 4), take('B', 4, 4)])])
  const linked = run(state, { type: 'LINK_CLIPS', payload: { clipId1: 'T', clipId2: 'A' } })
  const trim = { type: 'TRIM_AWAY_BEFORE', payload: { clipId: 'A', time: 1 } } as const
  expect(layout(run(linked, trim), 't1')).toBe('A 0–3, B 3–7')
})

test('a sound stays with its picture when a track without it ripples', () => {
  expect(layout(run(film(), remove('X')), 'a1')).toBe('b 4–8, c 8–12, music 12–14')
})

const atRate = (rate: number, ...clipIds: string[]): EditorAction => ({
  type: 'UPDATE_CLIP_SPEED',
  payload: { clipIds, speed: { mode: 'standard', rate } },
})

test.each<[string, EditorAction, string]>([
  [
    'is cut out',
    { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['A', 'a'], forceRipple: true } },
    'x 2–3, c 4–8, y 9–10',
  ],
  [
    'is cut short',
    { type: 'TRIM_CLIP', payload: { clipId: 'A', newDuration: 1 } },
    'a 0–1, x 3–4, c 5–9, y 10–11',
  ],
  ['gets slower', atRate(0.25, 'A'), 'a 0–20, x 22–23, c 24–28, y 29–30'],
  ['gets faster and another one slower', atRate(1, 'A', 'B'), 'a 0–5, x 7–8, c 21–25, y 26–27'],
])(
  'effects stay over their pictures, beside the sounds of others, when one before them %s',
  (_, edit, sounds) => {
    const played = (rate: number) => ({ speed: { mode: 'standard', rate } as const })
    const pictures = [clip('A', 0, 10, played(0.5)), clip('B', 10, 4, played(4)), clip('C', 14, 8)]
    const heard = [
      { ...sound('a', 0, 10), ...played(0.5) },
      sound('x', 12, 1),
      sound('c', 14, 4),
      sound('y', 19, 1),
    ]
    const tracks = [track('t1', pictures), track('a1', heard, { syncLock: true })]
    const state = project(tracks, { linkedPairs: [linkPair('A', 'a'), linkPair('C', 'c')] })
    expect(layout(run(state, edit), 'a1')).toBe(sounds)
  },
)

test.each([
  ['belongs to the cut behind it', 'B', 'whoosh 0–0.4, pop 1–1.2, bell 7–7.2'],
  ['was laid there by hand', undefined, 'pop 1–1.2, whoosh 3.7–4.4, bell 7–7.2'],
])('a noise at the end of what is cut out holds up none of the later ones when it %s', (_, owner, now) => {
  const whoosh = { ...sound('whoosh', 3.7, 0.7), ...(owner && { sfxForClipId: owner }) }
  const state = project([
    track('t1', [clip('A', 0, 4), clip('B', 4, 8)]),
    track('a1', [whoosh, sound('pop', 5, 0.2), sound('bell', 11, 0.2)], { type: 'audio', syncLock: true }),
  ])
  expect(layout(run(state, remove('A')), 'a1')).toBe(now)
})

test('the noise at the beginning of a clip is deleted with it, and that of the next one comes to its place', () => {
  const noise = (at: number, sfxForClipId: string) => ({
    ...sound(`to-${sfxForClipId}`, at, 0.5),
    sfxForClipId,
  })
  const pictures = track('t1', [clip('A', 0, 4), clip('B', 4, 8), clip('C', 12, 4)])
  const noises = track('a1', [noise(3.8, 'B'), noise(11.8, 'C')], { type: 'audio', syncLock: true })
  expect(layout(run(project([pictures, noises]), remove('B')), 'a1')).toBe('to-C 3.8–4.3')
  const locked = { ...noises, locked: true }
  expect(layout(run(project([pictures, locked]), remove('B')), 'a1')).toBe('to-B 3.8–4.3, to-C 11.8–12.3')
})

test('noises come to the beginnings of their clips in a new order, also where another sound lies there', () => {
  const noise = (at: number, sfxForClipId: string) => ({
    ...sound(`to-${sfxForClipId}`, at, 0.5),
    sfxForClipId,
  })
  const pictures = track('t1', [take('A', 0, 4), take('B', 4, 4), take('C', 8, 4)], { isMainTrack: true })
  const heard = [sound('bell', 0.2, 1), noise(3.8, 'B'), noise(7.8, 'C')]
  const state = project([pictures, track('a1', heard, { type: 'audio', syncLock: true })])
  const { tracks } = run(state, {
    type: 'MOVE_CLIP',
    payload: { clipId: 'C', newStart: 0, beforeClipId: 'A' },
  })
  const rows = tracks.map(({ id }) => layout({ tracks } as EditorState, id))
  expect(rows).toEqual(['C 0–4, A 4–8, B 8–12', 'to-C 0–0.3', 'bell 0.2–1.2, to-B 7.8–8.3'])
})

test.each<[string, Partial<TimelineTrack>, boolean]>([
  ['titles', { type: 'text' }, true],
  ['subtitles', { type: 'caption' }, true],
  ['a voice', { type: 'audio', clips: [{ ...sound('v', 0, 2), props: { isSpeech: true } }] }, true],
  ['a sound effect', { type: 'audio', clips: [{ ...sound('s', 0, 2), essentialSoundType: 'sfx' }] }, true],
  ['music', { type: 'audio', name: 'Musik' }, false],
  ['pictures', { type: 'video' }, true],
  ['titles, switched off', { type: 'text', syncLock: false }, false],
])('a new track for %s begins as it should', (_, more, isOn) => {
  const added = run(film(), { type: 'ADD_TRACK', payload: { track: track('new', [], more) } })
  expect(added.tracks.find(({ id }) => id === 'new')!.syncLock === true).toBe(isOn)
})

test('all tracks get Sync Lock on which all are said to be voices at once, and one with music does not', () => {
  const audio = (id: string, ...clips: TimelineClip[]) => track(id, clips, { type: 'audio' })
  const props = { isSpeech: true, isDuckable: false }
  const [first, ...others] = ['v', 'w', 'x', 'y'].map((clipId) => ({ clipId, props }))
  const spoken = run(
    project([
      audio('a1', sound('v', 0, 2)),
      audio('a2', sound('w', 0, 2), sound('song', 2, 9)),
      audio('a3', sound('x', 0, 2), sound('y', 3, 2)),
    ]),
    { type: 'UPDATE_CLIP_PROPS', payload: { ...first!, others } },
  )
  expect(spoken.tracks.map(({ syncLock }) => syncLock)).toEqual([true, undefined, true])
})

test.each([
  ['sfx', true],
  ['music', undefined],
] as const)('the track of what is marked as %s by hand gets Sync Lock as it should', (soundType, isOn) => {
  const state = project([track('v', [clip('a', 0, 4)]), track('a1', [sound('s', 1, 2)], { type: 'audio' })])
  expect(run(state, ...soundTypeActions([{ id: 's' }], soundType)).tracks[1]!.syncLock).toBe(isOn)
})

test.each([
  ['song', 30, 30],
  ['bell', 11.5, 7.5],
])('a pasted copy of a %s begins where it should after a shorter cut before it', (id, pasteTime, start) => {
  const bell = { ...sound('bell', 11, 1), essentialSoundType: 'sfx' as const }
  const state = project([
    track('v', [clip('A', 0, 4), clip('B', 4, 40)]),
    track('a1', [sound('song', 10, 30)], { type: 'audio' }),
    track('a2', [bell], { type: 'audio', syncLock: true }),
  ])
  const pasted = run(
    state,
    { type: 'SELECT_CLIPS', payload: [id] },
    { type: 'COPY_CLIPS' },
    { type: 'PASTE_CLIPS', payload: { pasteTime } },
  )
  expect(clipOf(run(pasted, remove('A')), pasted.selectedClipId!).start).toBe(start)
})

test.each<[string, EditorAction, number]>([
  ['a tone over a word', { type: 'ADD_TONE_CLIP', payload: { start: 5, duration: 1 } }, 1],
  ['an effect', { type: 'ADD_MEDIA_TO_TIMELINE', payload: { mediaId: 'freesound', time: 5 } }, 1],
  ['music', { type: 'ADD_MEDIA_TO_TIMELINE', payload: { mediaId: 'jamendo', time: 5 } }, 5],
  ['a generated voice', { type: 'ADD_MEDIA_TO_TIMELINE', payload: { mediaId: 'said', time: 5 } }, 1],
  [
    'an effect from its monitor',
    { type: 'OVERWRITE_FROM_SOURCE', payload: { mediaId: 'freesound', targetTime: 5 } },
    1,
  ],
  [
    'a generated voice from there',
    { type: 'OVERWRITE_FROM_SOURCE', payload: { mediaId: 'said', targetTime: 5 } },
    1,
  ],
  ['music from there', { type: 'OVERWRITE_FROM_SOURCE', payload: { mediaId: 'jamendo', targetTime: 5 } }, 5],
])('%s that was just added begins where it should after a shorter cut before it', (_, add, start) => {
  const media: MediaItem[] = ['freesound', 'jamendo'].map((id) => ({
    id,
    name: id,
    type: 'audio',
    source: id,
  }))
  media.push({ id: 'said', name: 'Satz', type: 'audio', spokenBy: 'Anna' })
  const song = track('a1', [sound('song', 9, 5)], { type: 'audio' })
  const bell = { ...sound('bell', 0, 1), essentialSoundType: 'sfx' as const }
  const effects = track('a1', [bell], { type: 'audio', syncLock: true })
  for (const others of [[], [song], [effects]]) {
    const state = project([track('v', [clip('A', 0, 4), clip('B', 4, 4)]), ...others], { media })
    const after = run(state, add, remove('A'))
    const added = after.tracks
      .slice(1)
      .flatMap(({ clips }) => clips.filter(({ id }) => !['song', 'bell'].includes(id)))
    expect(added.map((one) => one.start)).toEqual([start])
  }
})

import { expect, test } from 'vitest'
import type { PropsPatch, TimelineClip } from '@/common/project'
import { linkPair } from '../ops/links'
import { isHeldByLock } from '../reducer/reducer'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, layout, project, run, track } from '../testing'

const title = (id: string, start: number, more: Partial<TimelineClip> = {}) =>
  clip(id, start, 2, { type: 'text', props: { text: 'Hallo', opacity: 100 }, ...more })

const film = () =>
  project(
    [
      track('v1', [
        title('A', 0),
        title('held', 2, { locked: true }),
        title('B', 4),
        title('C', 6),
        title('last', 8, { locked: true }),
      ]),
      track('v2', [title('D', 3)]),
    ],
    { selectedClipIds: ['A', 'held', 'B'], clipboard: [title('source', 0, { props: { opacity: 40 } })] },
  )

test.each<[string, EditorAction, (state: ReturnType<typeof film>) => unknown, unknown]>([
  [
    'pasting attributes',
    { type: 'PASTE_ATTRIBUTES', payload: { attributes: { opacity: true } } },
    (state) => ['A', 'held', 'B'].map((id) => clipOf(state, id).props!.opacity),
    [40, 100, 40],
  ],
  [
    'replacing words',
    { type: 'BATCH_REPLACE_TEXT', payload: { search: 'Hallo', replace: 'Tschüss' } },
    (state) => ['A', 'held', 'B'].map((id) => clipOf(state, id).props!.text),
    ['Tschüss', 'Hallo', 'Tschüss'],
  ],
  [
    'lifting a range',
    { type: 'LIFT_RANGE', payload: { inTime: 1, outTime: 5 } },
    (state) => layout(state, 'v1'),
    'A_liftL 0–1, held 2–4, B_liftR 5–6, C 6–8, last 8–10',
  ],
  [
    'extracting a range',
    { type: 'EXTRACT_RANGE', payload: { inTime: 1, outTime: 5 } },
    (state) => [layout(state, 'v1'), layout(state, 'v2')],
    ['A_liftL 0–1, held 2–4, B_liftR 4–5, C 5–7, last 8–10', ''],
  ],
  [
    'joining titles',
    { type: 'MERGE_CLIPS', payload: { clipIds: ['B', 'C', 'last'] } },
    (state) => layout(state, 'v1'),
    'A 0–2, held 2–4, B 4–8, last 8–10',
  ],
  [
    'making a composition',
    {
      type: 'PRECOMPOSE_CLIPS',
      payload: { clipIds: ['B', 'C', 'last'], name: 'Innen', compositionId: 'in' },
    },
    (state) => state.compositions.at(-1)!.tracks.map(({ clips }) => clips.map(({ id }) => id)),
    [['B', 'C']],
  ],
])('%s leaves a locked clip as it is and changes all others', (_, action, seen, expected) => {
  expect(seen(run(film(), action))).toEqual(expected)
})

test('a locked clip takes a note, and nothing else with it', () => {
  const write = (props: PropsPatch) =>
    run(film(), { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'held', props } })
  expect(clipOf(write({ notes: 'Zu dunkel' }), 'held').notes).toBe('Zu dunkel')
  expect(clipOf(write({ notes: 'Zu dunkel', opacity: 50 }), 'held')).toEqual(clipOf(film(), 'held'))
})

test('a gap under a locked logo is closed by extracting it', () => {
  const tracks = [
    track('logos', [title('logo', 0, { locked: true, duration: 9 })]),
    track('v1', [title('A', 0), title('B', 4)]),
  ]
  const closed = run(project(tracks), { type: 'EXTRACT_RANGE', payload: { inTime: 2, outTime: 4 } })
  expect(layout(closed, 'v1')).toBe('A 0–2, B 2–4')
})

const DRAWN = {
  A: { x: 0, y: 0, width: 100, height: 100 },
  logo: { x: 500, y: 0, width: 100, height: 100 },
}
const source = {
  selectedClipIds: ['A', 'logo'],
  clipboard: [title('source', 0, { props: { opacity: 40 } })],
  colorClipboard: { simpleColor: { contrast: 20 }, effects: [] },
  media: [{ id: 'm', name: 'Film', type: 'video' as const, duration: 9 }],
  sourceMediaId: 'm',
  sourceMarks: { m: { in: 2, out: 5 } },
}

test.each<[string, EditorAction]>([
  ['lifting', { type: 'LIFT_RANGE', payload: { inTime: 3, outTime: 4 } }],
  ['extracting', { type: 'EXTRACT_RANGE', payload: { inTime: 3, outTime: 4 } }],
  ['cutting all tracks', { type: 'SPLIT_ALL_AT_TIME', payload: { time: 3 } }],
  ['nudging', { type: 'NUDGE_CLIPS', payload: { clipIds: ['logo'], by: 1 } }],
  ['making a composition', { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['A'], name: 'Innen' } }],
  ['inserting', { type: 'INSERT_FROM_SOURCE', payload: { targetTime: 3 } }],
  ['overwriting', { type: 'OVERWRITE_FROM_SOURCE', payload: { targetTime: 3 } }],
  ['pasting colours', { type: 'PASTE_COLOR_GRADE' }],
  ['pasting attributes', { type: 'PASTE_ATTRIBUTES', payload: { attributes: { opacity: true } } }],
  ['grouping', { type: 'GROUP_CLIPS', payload: { clipIds: ['A', 'logo'] } }],
  ['aligning', { type: 'ALIGN_CLIPS', payload: { clipIds: ['A', 'logo'], alignType: 'left', drawn: DRAWN } }],
  ['following another clip', { type: 'SET_PARENT_CLIP', payload: { clipId: 'logo', parentClipId: 'A' } }],
])('%s where only locked clips are meant is told to be held back by that', (_, action) => {
  const tracks = [
    track('logos', [title('logo', 2, { type: 'image', locked: true })]),
    track('t1', [title('A', 0), title('B', 2)], { locked: true }),
  ]
  const state = project(tracks, source)
  expect(isHeldByLock(state, action)).toBe(true)
  expect(run(state, action)).toBe(state)
})

test('two pictures of which one is locked are held back by that, not by their sounds', () => {
  const picture = (id: string, start: number, more = {}) => clip(id, start, 2, { type: 'video', ...more })
  const sound = (id: string, start: number) => clip(id, start, 2, { type: 'audio' })
  const state = project(
    [
      track('v1', [picture('A', 0), picture('B', 2, { locked: true })]),
      track('a1', [sound('a', 0), sound('b', 2)]),
    ],
    { linkedPairs: [linkPair('A', 'a'), linkPair('B', 'b')] },
  )
  const join: EditorAction = { type: 'MERGE_CLIPS', payload: { clipIds: ['A', 'B', 'a', 'b'] } }
  expect(isHeldByLock(state, join)).toBe(true)
  expect(run(state, join)).toBe(state)
})

test.each([
  ['LIFT_RANGE', { locked: true }, {}],
  ['EXTRACT_RANGE', { locked: true }, {}],
  ['EXTRACT_RANGE', {}, { locked: true }],
] as const)(
  '%s leaves the sound that outlasts a locked picture (clip %j, track %j)',
  (type, ofClip, ofTrack) => {
    const state = project(
      [
        track('v1', [clip('picture', 0, 2, { type: 'video', ...ofClip })], ofTrack),
        track('a1', [clip('sound', 0, 4, { type: 'audio' })]),
      ],
      { linkedPairs: [linkPair('picture', 'sound')] },
    )
    for (const trackIds of [undefined, ['v1', 'a1']])
      expect(layout(run(state, { type, payload: { inTime: 3, outTime: 4, trackIds } }), 'a1')).toBe(
        'sound 0–4',
      )
  },
)

test.each([
  [['B', 'b'], 'a 0–2, b 3–5, music 6–8'],
  [['B', 'b', 'music'], 'a 0–2, b 3–5, music 7–9'],
])('nudging %j leaves a sound beside its locked picture', (clipIds, sounds) => {
  const state = project(
    [
      track('v2', [clip('A', 0, 2), clip('B', 3, 2, { locked: true })]),
      track('a1', [clip('a', 0, 2), clip('b', 3, 2), clip('music', 6, 2)], { type: 'audio' }),
    ],
    { linkedPairs: [linkPair('A', 'a'), linkPair('B', 'b')] },
  )
  const nudge: EditorAction = { type: 'NUDGE_CLIPS', payload: { clipIds, by: 1 } }
  expect(layout(run(state, nudge), 'a1')).toBe(sounds)
  expect(isHeldByLock(state, nudge)).toBe(clipIds.length === 2)
})

const ofClip = (type: string, more = {}) => ({ type, payload: { clipId: 'A', ...more } }) as EditorAction

test.each<[string, EditorAction, boolean]>([
  ['moved', { type: 'NUDGE_CLIPS', payload: { clipIds: ['A'], by: 1 } }, false],
  ['slipped', ofClip('SLIP_CLIP', { slipAmount: 1 }), false],
  ['sped up', ofClip('UPDATE_CLIP_SPEED', { speed: { mode: 'standard', rate: 2 } }), false],
  ['run backwards', ofClip('UPDATE_CLIP_REVERSED', { isReversed: true, reversedMediaPath: '/b.mp4' }), false],
  ['moved by its sound', { type: 'NUDGE_CLIPS', payload: { clipIds: ['a'], by: 1 } }, false],
  ['cut', ofClip('SPLIT_CLIP', { splitTime: 5 }), true],
  ['deleted', ofClip('DELETE_CLIP'), true],
])('a picture beside its locked sound can be %s: %j, %s', (_, action, isDone) => {
  const source = { mediaId: 'film', inPoint: 10, sourceIn: 10, outPoint: 14, sourceOut: 14 }
  const state = project(
    [
      track('v2', [clip('A', 4, 4, { type: 'video', ...source })]),
      track('a1', [clip('a', 4, 4, { type: 'audio', ...source })], { type: 'audio', locked: true }),
    ],
    {
      linkedPairs: [linkPair('A', 'a')],
      media: [{ id: 'film', name: 'Film', type: 'video', duration: 60 }],
    },
  )
  expect(run(state, action) !== state).toBe(isDone)
  expect(isHeldByLock(state, action)).toBe(!isDone)
})

test.each([true, false])('the volume of a track is drawn unless that is locked: %s', (locked) => {
  const state = project([track('a1', [clip('song', 0, 9, { type: 'audio' })], { type: 'audio', locked })])
  const payload = { trackId: 'a1', param: 'volume', time: 2, value: 50 }
  const draw = { type: 'ADD_AUTOMATION_KEYFRAME', payload } as const
  expect([run(state, draw) === state, isHeldByLock(state, draw)]).toEqual([locked, locked])
})

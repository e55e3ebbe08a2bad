/*
 * Checks what a dry run answers for single steps and for chains of them, and what the check of a
 * whole timeline finds. The steps run against small made-up projects, and the expectations name
 * only the parts of a result that matter.
 */
import { expect, test } from 'vitest'
import type { MediaItem } from '@/common/project'
import { linkPair } from '../ops/links'
import { clip, project, track } from '../testing'
import { type DryRunStep, dryRun } from './simulate'
import { validateTimeline } from './validate'

/**
 * Two kinds of lock: b is locked itself, c only through its track. On v2, a fills 0 to 4 and b 5
 * to 8, so a new clip of 2 s wanted at 1 doesn't fit the gap of 1 s between them and lands at 8.
 */
const state = project([
  track('v2', [clip('a', 0, 4), clip('b', 5, 3, { locked: true })]),
  track('v3', [clip('c', 0, 2)], { locked: true }),
])
const step = (type: string, payload: unknown): DryRunStep => ({ id: 'x', type, payload })

// Each row holds the words for the title, the action, its payload and the part of the result that
// must match. Stretching a to 6 is an overlap because b begins at 5.
test.each([
  [
    'a cut names its pieces',
    'SPLIT_CLIP',
    { clipId: 'a', splitTime: 2 },
    { status: 'ok', resolved: { newClipIds: ['a_a', 'a_b'] } },
  ],
  ['a cut outside of the clip', 'SPLIT_CLIP', { clipId: 'a', splitTime: 9 }, { status: 'no_effect' }],
  ['a locked clip', 'DELETE_CLIP', { clipId: 'b' }, { status: 'rejected', code: 'LOCKED' }],
  [
    'a locked track',
    'UPDATE_CLIP_PROPS',
    { clipId: 'c', property: 'scale', value: 5 },
    { status: 'rejected', code: 'LOCKED' },
  ],
  [
    'a clip that is gone',
    'UPDATE_CLIP_PROPS',
    { clipId: 'z', property: 'scale', value: 5 },
    { status: 'rejected', code: 'CLIP_NOT_FOUND' },
  ],
  [
    'a clip over another',
    'TRIM_CLIP_FULL',
    { clipId: 'a', newStart: 0, newDuration: 6, newInPoint: 0, newOutPoint: 6 },
    { status: 'rejected', code: 'OVERLAP' },
  ],
  ['what is so already', 'SET_SOURCE_OUT', { mediaId: 'm', time: null }, { status: 'same' }],
  ['an action that does not exist', 'BREAK', {}, { status: 'rejected', code: 'UNKNOWN_ACTION' }],
  ['a payload of another form', 'ADD_TRACK', undefined, { status: 'rejected', code: 'INVALID' }],
  [
    'a clip where another lies',
    'ADD_CLIP_TO_TRACK',
    { trackId: 'v2', clip: clip('n', 1, 2) },
    { status: 'ok', resolved: { start: 8, relocated: true } },
  ],
])('a dry run tells of %s', (_, type, payload, result) => {
  expect(dryRun(state, [step(type, payload)]).results[0]).toMatchObject(result)
})

// The clips share the time from 3 to 4 before any step runs; an overlap that was already there
// must not get later steps refused.
test('clips that fade into each other on one track can be cut like all others', () => {
  const faded = project([track('v2', [clip('a', 0, 4), clip('b', 3, 4)])])
  const steps = [
    step('SPLIT_CLIP', { clipId: 'b', splitTime: 5 }),
    step('LIFT_RANGE', { inTime: 1, outTime: 2 }),
  ]
  expect(dryRun(faded, steps).results.map(({ status }) => status)).toEqual(['ok', 'ok'])
})

// The cut makes a_a and a_b, the first delete removes a_b, and the second no longer finds it. That
// refusal is the one in the report.
test('each step sees what the ones before it did, and the project stays as it is', () => {
  const before = structuredClone(state)
  const { results, report } = dryRun(state, [
    step('SPLIT_CLIP', { clipId: 'a', splitTime: 2 }),
    step('DELETE_CLIP', { clipId: 'a_b' }),
    step('DELETE_CLIP', { clipId: 'a_b' }),
  ])
  expect(results.map(({ status }) => status)).toEqual(['ok', 'ok', 'rejected'])
  expect(report).toEqual({ steps: 3, refused: 1 })
  expect(state).toEqual(before)
})

// Here a and b share 3 to 4, and c points to a medium that isn't in the list. The findings must be
// exactly these two, in this order.
test('a check of the whole timeline names clips that lie on each other or have lost their medium', () => {
  const media: MediaItem[] = [{ id: 'm', name: 'Strand', type: 'video', duration: 10 }]
  const tracks = [track('v2', [clip('a', 0, 4), clip('b', 3, 3), clip('c', 9, 1, { mediaId: 'weg' })])]
  expect(validateTimeline({ tracks, media })).toMatchObject({
    errorCount: 1,
    warningCount: 1,
    findings: [
      { message: 'Clip „c“ hat kein Medium mehr im Projekt.' },
      { message: expect.stringContaining('„a“ und „b“') },
    ],
  })
})

// The picture moves to 5, and its linked sound would then fill 5 to 9 on a1, where music begins at
// 6. The step must still pass instead of being refused as an overlap.
test('a sound that would follow its picture onto another one finds a track, as in the editor', () => {
  const audio = { type: 'audio' as const }
  const tracks = [
    track('v2', [clip('a', 0, 4)]),
    track('a1', [clip('s', 0, 4, audio), clip('music', 6, 4, audio)]),
  ]
  const linked = project(tracks, { linkedPairs: [linkPair('a', 's')] })
  const { results } = dryRun(linked, [step('MOVE_CLIP', { clipId: 'a', newStart: 5 })])
  expect(results[0]).toMatchObject({ status: 'ok' })
})

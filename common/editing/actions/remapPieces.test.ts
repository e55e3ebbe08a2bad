import { expect, test } from 'vitest'
import type { EditorState, Keyframe, SpeedSettings } from '@/common/project'
import { playedPiece } from '@/common/speed'
import { sourceTimeAt } from '@/common/timeline'
import { linkPair } from '../ops/links'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, project, run, track } from '../testing'

const LENGTH = 8
const piece = { inPoint: 12, outPoint: 20, sourceIn: 12, sourceOut: 20 }
const plain: Keyframe<number>[] = [0, LENGTH].map((time) => ({ time, value: time, easing: 'linear' }))

/** A picture and its sound, of which the remap is ticked before both are cut in the middle. */
const cut = (speed?: SpeedSettings) =>
  run(
    project(
      [
        track('v2', [clip('A', 0, LENGTH, { ...piece, speed })]),
        track('a1', [clip('S', 0, LENGTH, { ...piece, speed, type: 'audio' })]),
      ],
      { linkedPairs: [linkPair('A', 'S')] },
    ),
    { type: 'SET_TIME_REMAP', payload: { clipId: 'A', enabled: true, keyframes: plain } },
    { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: LENGTH / 2 } },
  )

const switched = (state: EditorState, clipId: string, enabled: boolean) =>
  run(state, {
    type: 'SET_TIME_REMAP',
    payload: { clipId, enabled, keyframes: clipOf(state, clipId).timeRemap!.keyframes },
  })

const shownBy = (state: EditorState, id: string) =>
  [0, 1, 2, 3].map((time) => Math.round(sourceTimeAt(clipOf(state, id), time) * 100) / 100)

const curve: SpeedSettings = {
  mode: 'curve',
  rate: 1,
  curve: {
    points: [
      { t: 0, v: 0.5 },
      { t: 1, v: 2 },
    ],
    easing: 'linear',
  },
}

test.each<[string, SpeedSettings | undefined]>([
  ['its own speed', undefined],
  ['a speed curve', curve],
])(
  'a piece at %s shows the same with its remap, without it and with it again, and so it sounds',
  (_, speed) => {
    const remapped = cut(speed)
    for (const [picture, sound] of [
      ['A_a', 'S_a'],
      ['A_b', 'S_b'],
    ] as const) {
      const shown = shownBy(remapped, picture)
      const off = switched(remapped, picture, false)
      const again = switched(off, picture, true)
      for (const state of [remapped, off, again]) {
        expect(shownBy(state, picture)).toEqual(shown)
        expect(shownBy(state, sound)).toEqual(shown)
      }
    }
  },
)

test('a piece of a remapped clip plays its own part of the source', () => {
  expect(playedPiece(clipOf(cut(), 'A_b'))).toEqual({ in: 16, out: 20 })
})

test.each<[string, EditorAction[], string]>([
  ['cut', [{ type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 3 } }], 'A_b'],
  ['trimmed', [{ type: 'TRIM_CLIP_LEFT', payload: { clipId: 'A', newStart: 3 } }], 'A'],
  [
    'cut and joined',
    [
      { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 3 } },
      { type: 'MERGE_CLIPS', payload: { clipIds: ['A_a', 'A_b'] } },
    ],
    'A_a',
  ],
])('a remap that was off while the clip was %s leads to the same pictures as before', (_, edits, id) => {
  const keyframes = [
    { time: 0, value: 0 },
    { time: 4, value: 2 },
    { time: LENGTH, value: LENGTH },
  ]
  const drawn = clip('A', 0, LENGTH, { ...piece, timeRemap: { enabled: false, keyframes } })
  const state = switched(run(project([track('v2', [drawn])]), ...edits), id, true)
  const { start } = clipOf(state, id)
  const shown = [3, 4, 6, 7].map((time) => sourceTimeAt(clipOf(state, id), time - start))
  expect(shown).toEqual([13.5, 14, 17, 18.5])
})

test('a remap that was off while the clip became twice as fast leads to the same pictures as before', () => {
  const [first] = cut().tracks
  const whole = project([{ ...first!, clips: [clip('A', 0, LENGTH, piece)] }])
  const ticked = run(whole, {
    type: 'SET_TIME_REMAP',
    payload: { clipId: 'A', enabled: true, keyframes: plain },
  })
  const faster = run(switched(ticked, 'A', false), {
    type: 'UPDATE_CLIP_SPEED',
    payload: { clipId: 'A', speed: { mode: 'standard', rate: 2 } },
  })
  expect(shownBy(switched(faster, 'A', true), 'A')).toEqual([12, 14, 16, 18])
})

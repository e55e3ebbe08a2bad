import { expect, test } from 'vitest'
import { clipEnd, type EditorState, sourceRange } from '@/common/project'
import { clip } from '@/common/project/testing'
import { sourceTimeAt } from '@/common/timeline'
import { linkPair } from '../../ops/links'
import type { EditorAction } from '../../reducer/table'
import { clipOf, project, round, run, track } from '../../testing'

const film = (id: string, start: number, duration: number, from = 10) => {
  const to = from + duration
  return clip(id, start, duration, {
    mediaId: id.toLowerCase(),
    inPoint: from,
    sourceIn: from,
    outPoint: to,
    sourceOut: to,
  })
}

/** B's voice is heard from 1 s before its picture until 2 s behind it. */
const start = (): EditorState =>
  project(
    [
      track('t1', [film('A', 0, 4), film('B', 4, 4), film('C', 8, 4)]),
      track('a1', [{ ...film('b', 3, 7, 9), type: 'audio' }], { type: 'audio' }),
    ],
    { linkedPairs: [linkPair('B', 'b')], media: [] },
  )

const split = (clipId: string, splitTime: number): EditorAction => ({
  type: 'SPLIT_CLIP',
  payload: { clipId, splitTime },
})
const backwards: EditorAction = {
  type: 'UPDATE_CLIP_REVERSED',
  payload: {
    clipId: 'B',
    isReversed: true,
    reversedMediaPath: '/back.mp4',
    reversedSourceIn: 10,
    reversedSourceOut: 14,
  },
}

test.each<[string, EditorAction[]]>([
  ['cut where its picture ends', [split('b', 8)]],
  ['cut where its picture begins', [split('b', 4)]],
  ['cut there, and its picture after that', [split('b', 8), split('B', 6)]],
  [
    'frozen at the end of its picture',
    [{ type: 'FREEZE_FRAME', payload: { clipId: 'B', freezeTime: 8, duration: 2 } }],
  ],
  ['lifted across the cut', [{ type: 'LIFT_RANGE', payload: { inTime: 7, outTime: 9 } }]],
  [
    'extracted from twice',
    [
      { type: 'EXTRACT_RANGE', payload: { inTime: 7, outTime: 9 } },
      { type: 'EXTRACT_RANGE', payload: { inTime: 5, outTime: 6 } },
    ],
  ],
  ['turned round and cut', [backwards, split('B', 6)]],
])('a voice that reaches beyond its picture and is %s goes on with it', (_, edits) => {
  const edited = run(start(), ...edits)
  const pieces = edited.tracks.flatMap(({ clips }) =>
    clips.filter(({ type, mediaId }) => type === 'audio' && mediaId === 'b'),
  )
  expect(pieces.length).toBeGreaterThan(0)
  const moved = run(edited, { type: 'DELETE_CLIP', payload: { clipId: 'A', forceRipple: true } })
  // What was heard before the film began is cut off.
  const heard = pieces.filter((piece) => clipEnd(piece) > 4)
  const left = moved.tracks.flatMap(({ clips }) =>
    clips.filter(({ id }) => pieces.some((one) => one.id === id)),
  )
  expect(left).toHaveLength(heard.length)
  const shifts = heard.map(({ id, start: was }) => round(clipOf(moved, id).start - was))
  expect(shifts.filter((by) => by !== -4 && by !== -3)).toEqual([])
})

const whole = [0, 10].map((time) => ({ time, value: time, easing: 'linear' as const }))

test.each<[string, EditorAction, number]>([
  ['all of it plays faster', { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'B', speed: { rate: 2 } } }, 2],
  [
    'all of it plays slower',
    { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'B', speed: { rate: 0.5 } } },
    0.5,
  ],
  [
    'its time is remapped',
    { type: 'SET_TIME_REMAP', payload: { clipId: 'B', enabled: true, keyframes: whole } },
    1,
  ],
])('a slow voice beside one shot of a composition stays at that when %s', (_, edit, rate) => {
  const speed = { rate: 0.5 }
  const voice = clip('b', 0, 6, { type: 'audio', speed, ...sourceRange(10, 13) })
  const scene = project([track('t1', [film('B', 0, 10)]), track('a1', [voice], { type: 'audio' })], {
    linkedPairs: [linkPair('B', 'b')],
  })
  const after = clipOf(run(scene, edit), 'b')
  const seconds = [0, 1, 2].map((time) => round(sourceTimeAt(after, time / rate)))
  expect([after.start, after.duration, ...seconds]).toEqual([0, 6 / rate, 10, 10.5, 11])
})

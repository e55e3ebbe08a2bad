import { expect, test } from 'vitest'
import { createEditorHistory, type EditorAction } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import { keyframeValueAt } from '@/common/keyframes'
import { followingKeyframes, PIN_CORNERS } from '@/common/motion'
import { clipEnd, type KeyframeMap, type TimelineClip } from '@/common/project'
import { mediumTime, shownFrameTime } from '@/common/timeline'

const medium = {
  id: 'm',
  name: 'Lauf',
  type: 'video' as const,
  width: 1920,
  height: 1080,
  duration: 60,
  fps: 30,
}

/** Where a runner is in the film, who begins slowly. */
const runnerAt = (moment: number) => 12 * moment * moment - 400

/** A name above him from the first second to the seventh, as tracking makes it; or a sign on what he carries. */
function followed(from: number, to: number, isPinned: boolean): KeyframeMap {
  const times = Array.from({ length: 30 * (to - from) + 1 }, (_, i) => i / 30)
  const way = (shift: number, by: number) =>
    followingKeyframes(
      times.map((time) => ({ time, value: shift + by * runnerAt(from + time) })),
      'x',
    )
  if (!isPinned) return { posX: way(0, 1), posY: followingKeyframes([{ time: 0, value: -100 }], 'y') }
  const corners = PIN_CORNERS.map((corner, i) => [`${corner}X`, way(50 + (i % 3 ? 5 : -5), 100 / 1920)])
  return Object.fromEntries([
    ...corners,
    ...PIN_CORNERS.map((corner, i) => [`${corner}Y`, way(i < 2 ? 40 : 60, 0)]),
  ])
}

const placeOf = ({ keyframes }: TimelineClip, time: number) =>
  keyframes!.cornerPinTLX
    ? ((keyframeValueAt(keyframes, 'cornerPinTLX', time, 0) - 45) * 1920) / 100
    : keyframeValueAt(keyframes, 'posX', time, 0)

const speed = (more: object): EditorAction => ({
  type: 'UPDATE_CLIP_SPEED',
  payload: { clipId: 'film', speed: { mode: 'standard', rate: 1, ...more } },
})
const backwards: EditorAction = {
  type: 'UPDATE_CLIP_REVERSED',
  payload: {
    clipId: 'film',
    isReversed: true,
    reversedMediaPath: '/back.mp4',
    reversedSourceIn: 0,
    reversedSourceOut: 8,
  },
}
const still = (freezeTime: number): EditorAction => ({
  type: 'FREEZE_FRAME',
  payload: { clipId: 'film', freezeTime, duration: 2 },
})
const remap = (...points: [number, number][]): EditorAction => ({
  type: 'SET_TIME_REMAP',
  payload: { clipId: 'film', enabled: true, keyframes: points.map(([time, value]) => ({ time, value })) },
})
const cut = (clipId: string, splitTime: number): EditorAction => ({
  type: 'SPLIT_CLIP',
  payload: { clipId, splitTime },
})
const remove = (...clipIds: string[]): EditorAction => ({
  type: 'DELETE_SELECTED_CLIPS',
  payload: { clipIds, forceRipple: true },
})
const slip = (slipAmount: number): EditorAction => ({
  type: 'SLIP_CLIP',
  payload: { clipId: 'film', slipAmount },
})
const ramp = {
  points: [
    { t: 0, v: 0.5 },
    { t: 1, v: 3 },
  ],
  easing: 'linear',
}

test.each<[string, seconds: number, ...EditorAction[]]>([
  ['twice as fast', 3, speed({ rate: 2 })],
  ['half as fast, and as before again', 6, speed({ rate: 0.5 }), speed({})],
  ['along a curve', 3.8, speed({ mode: 'curve', curve: ramp })],
  ['with a still in its middle', 8, still(4)],
  ['backwards with a still', 8, backwards, still(3)],
  [
    'with a still that is made longer',
    9,
    still(3),
    { type: 'TRIM_CLIP', payload: { clipId: 'film_freeze', newDuration: 3 } },
  ],
  ['with a time remap', 5, remap([0, 0], [6, 3], [8, 8])],
  ['there and back', 3, remap([0, 0], [4, 8], [8, 0])],
  [
    'without its first two seconds',
    5,
    { type: 'RIPPLE_TRIM_START', payload: { clipId: 'film', newDuration: 6, newInPoint: 2, newOutPoint: 8 } },
  ],
  ['without a first piece', 4, cut('film', 3), remove('film_a')],
  ['without a piece from its middle', 4, cut('film', 3), cut('film_b', 5), remove('film_b_a')],
  ['two seconds later', 4, slip(2)],
  ['two seconds later, and as before again', 6, slip(2), slip(-2)],
])('a name and a sign stay on the runner when the film plays %s', (_, seconds, ...edits) => {
  for (const isPinned of [false, true]) {
    const name = clip('name', 1, 6, {
      type: isPinned ? 'image' : 'text',
      mediaId: 'sign',
      keyframes: followed(1, 7, isPinned),
    })
    const tracks = [
      track('t', [name], { syncLock: true }),
      track('v', [clip('film', 0, 8)], { isMainTrack: true }),
    ]
    const history = createEditorHistory(project(tracks, { media: [medium] }))
    for (const edit of edits) history.apply([edit])
    const now = clipOf(history.getState(), 'name')
    const films = history.getState().tracks.find(({ id }) => id === 'v')!.clips
    let seen = 0
    for (let time = now.start + 0.02; time < clipEnd(now); time += 0.1) {
      const film = films.find((one) => one.start <= time && time < clipEnd(one))
      const moment = film && mediumTime(film, shownFrameTime(film, time - film.start, medium))
      // Nobody has followed him before and behind.
      if (moment === undefined || moment < 1 || moment > 7) continue
      seen++
      const miss = Math.abs(placeOf(now, time - now.start) - runnerAt(moment))
      expect({ time, moment, miss: miss < 15 || miss }).toEqual({ time, moment, miss: true })
    }
    expect(seen).toBeGreaterThanOrEqual(10 * seconds)
  }
})

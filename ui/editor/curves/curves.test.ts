/*
 * Checks how keyframes are read, drawn, dragged, pasted, eased, roved and smoothed in the graph.
 * Small helpers build keyframes and clips as plain data; the edit functions turn them into
 * actions, and many tests run these against a project and look at the clip that results. Others
 * look only at the actions, or call the plotting and velocity functions directly. Keyframes are
 * named by property and index, as in 'posX:1', and since an index shifts when the list changes,
 * several tests follow a chosen keyframe by its moment instead.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { describe, expect, test } from 'vitest'
import { clipVolumeAt } from '@/common/audio'
import type { EditorAction } from '@/common/editing'
import { clipOf as found, project, run, track } from '@/common/editing/testing'
import {
  constantVelocityTimes,
  KeyframeEngine,
  keyframeValueAt,
  simplifyAndSmoothKeyframes,
  simplifyKeyframeIndices,
} from '@/common/keyframes'
import type { BezierHandles, Keyframe, SpeedSettings, TimelineClip } from '@/common/project'
import {
  dragHandle,
  dragKeyframes,
  pasteKeyframes,
  removeKeyframes,
  rove,
  setEasing,
  setHandles,
  setVelocity,
} from './edits'
import { chosenMoments, curvesOf, keyframesWith, keysAt, momentOf, speedAt, valueAt } from './graph/curves'
import { GraphCurves } from './graph/GraphCurves'
import { handlesOf, keyframeAt, plotOf, rangeOf, valueLines } from './graph/plot'
import { handlesOfVelocity, velocityOf } from './tools/velocity'

/**
 * Each point is time, value and, if need be, further fields such as easing or handles.
 */
const frames = (...points: [number, number, Partial<Keyframe>?][]): Keyframe<number>[] =>
  points.map(([time, value, rest]) => ({ time, value, ...rest })) as Keyframe<number>[]
/**
 * Its id 'a' is the one that the tests look up after an edit, and its 5 seconds are the duration
 * that they pass to plots and speeds.
 */
const clipOf = (rest: Partial<TimelineClip>): TimelineClip => ({
  id: 'a',
  type: 'video',
  start: 0,
  duration: 5,
  ...rest,
})
const graph = (curves: ReturnType<typeof curvesOf>) =>
  plotOf({ width: 600, height: 200 }, 5, rangeOf(curves, Object.keys(curves), 'value', 5))

// The easing sits on the keyframe where a stretch begins, so only the first one gets it. 'bezier'
// is tried without handles, which has to fall back to the same curve as in the film.
test('a curve shows what the film does, old curves without handles too', () => {
  const easings: Keyframe['easing'][] = ['linear', 'ease-in', 'ease-out', 'ease-in-out', 'hold', 'bezier']
  for (const easing of easings) {
    const list = frames([0, 0, { easing }], [2, 100])
    const film = new KeyframeEngine().interpolate(list, 0.5)
    const clip = clipOf({ keyframes: { posX: list, volume: list } })
    expect(valueAt(curvesOf(clip), 'posX', 0.5)).toBe(film)
    // The graph counts volume in percent while clipVolumeAt gives a share of one, hence the
    // division; it may round, so this isn't compared exactly.
    expect(valueAt(curvesOf(clip), 'volume', 0.5) / 100).toBeCloseTo(clipVolumeAt(clip, 0.5))
  }
})

// 216,000 keyframes are 60 a second for 3600 seconds. A list of that length can overflow the stack
// when it is spread into one call such as Math.min.
test('an hour with a keyframe at each picture can be shown and made calmer', () => {
  const posX = Array.from(
    { length: 216_000 },
    (_, i) => ({ time: i / 60, value: i % 100 }) as Keyframe<number>,
  )
  // The values go from 0 to 99. A tenth of that is 9.9, and -9.9 and 108.9 widen to -10 and 109.
  expect(rangeOf({ posX }, ['posX'], 'value', 3600)).toMatchObject({ min: -10, max: 109 })
  // The tolerance is far larger than any change in value, so nothing but the two ends is left.
  expect(simplifyAndSmoothKeyframes(posX, 100_000)).toHaveLength(2)
})

// Equal values have no span to take a margin from, yet the range must not be empty: 50 gets 10 on
// either side. The upper bound is compared loosely because it can carry a rounding.
test.each([
  ['without keyframes', {}, 'value', { min: -10, max: 110 }],
  ['at one value', { posX: frames([0, 50], [1, 50]) }, 'value', { min: 40, max: 60 }],
  ['of a speed that is nought', { posX: frames([0, 50], [1, 50]) }, 'speed', { min: 0, max: 115 }],
] as const)('the range %s', (_, keyframes, mode, { min, max }) => {
  const curves = curvesOf(clipOf({ keyframes }))
  const range = rangeOf(curves, Object.keys(curves), mode, 5)
  expect([range.min, range.max]).toEqual([min, expect.closeTo(max, 6)])
})

test.each([
  ['large values', { min: -20_000, max: 20_000 }, [-20_000, -10_000, 0, 10_000, 20_000]],
  ['a zoom of two percent a second', { min: 0, max: 3.45 }, [0, 1, 2, 3]],
  ['a turn by 90 degrees', { min: -10, max: 100 }, [0, 25, 50, 75, 100]],
])('%s get a few lines', (_, range, lines) => {
  // As strings 0 and -0 are the same, which toEqual would tell apart.
  expect(valueLines(range).map(String)).toEqual(lines.map(String))
})

test('what roves changes at one speed, a position along its path', () => {
  // Sums of frames differ by a rounding.
  const [posX, posY] = [frames([0, 0], [0.1 + 0.2, 30], [5, 60]), frames([0, 0], [0.3, 40], [5, 40])]
  const clip = clipOf({ keyframes: { scale: frames([0, 40], [1, 50], [4, 140]), posX, posY } })
  const timesAfter = (...properties: string[]) => {
    const { keyframes } = found(run(project([track('v', [clip])]), ...rove(clip, ...properties)), 'a')
    return properties.map((property) => keyframes![property]!.map(({ time }) => time))
  }
  // The way from 40 over 50 to 140 is 100 long, and the middle keyframe comes after 10 of it: 10 /
  // 100 of 4 seconds is 0.4.
  expect(timesAfter('scale')).toEqual([[0, 0.4, 4]])
  // The path counts both directions together: from (0, 0) to (30, 40) is 50, on to (60, 40) is 30.
  // The middle is reached after 50 / 80 of 5 seconds, which is 3.125. The two middle times, a
  // rounding apart, have to count as one, or there would be four keyframes.
  expect(timesAfter('posX', 'posY')).toEqual([
    [0, 3.125, 5],
    [0, 3.125, 5],
  ])
})

// Roving may change when a place is reached but not the way itself. posX has keyframes at 0, 3 and
// 8, posY at 0, 1, 5 and 10, so bent, eased and held stretches get cut in the middle by a keyframe
// of the other direction.
test('a way whose directions have keyframes at different times stays the same where it roves', () => {
  const bent = { easing: 'bezier' as const, bezierHandles: { outX: 0.3, outY: 0.6, inX: 0.7, inY: 0.9 } }
  const posX = frames([0, 0, bent], [3, 300, { easing: 'ease-in' }], [8, 700])
  const posY = frames([0, 0], [1, 200, bent], [5, 0, { easing: 'hold' }], [10, 90])
  const before = clipOf({ keyframes: { posX, posY } })
  const after = found(run(project([track('v', [before])]), ...rove(before, 'posX', 'posY')), 'a')
  const placesOf = ({ keyframes }: TimelineClip, from: number, to: number) =>
    [0, 0.3, 0.6, 0.9].map((part) =>
      ['posX', 'posY'].map((name) => keyframeValueAt(keyframes, name, from + part * (to - from))),
    )
  const times = after.keyframes!.posX!.map(({ time }) => time)
  // Both directions get a keyframe at each moment of either, since they can only move in time
  // together.
  expect(after.keyframes!.posY!.map(({ time }) => time)).toEqual(times)
  // The stretches between the joined times 0, 1, 3, 5, 8 and 10. Each is compared with the stretch
  // of the same rank after roving, at the same parts of its length, and may be off by less than
  // 0.05.
  for (const [i, [from, to]] of [
    [0, 1],
    [1, 3],
    [3, 5],
    [5, 8],
    [8, 10],
  ].entries())
    expect(placesOf(after, times[i]!, times[i + 1]!).flat()).toEqual(
      placesOf(before, from!, to!)
        .flat()
        .map((value) => expect.closeTo(value, 1)),
    )
})

test('speed counts per second', () => {
  const curves = curvesOf(clipOf({ keyframes: { posX: frames([0, 0], [2, 100]) } }))
  expect(speedAt(curves, 'posX', 1, 5)).toBeCloseTo(50, 6)
  // There is no earlier side to measure at the first keyframe, but the speed must still be the
  // full 100 / 2.
  expect(speedAt(curves, 'posX', 0, 5)).toBeCloseTo(50, 6)
})

describe('dragging keyframes', () => {
  // The first index in moving is the keyframe under the pointer; the others are shifted along with
  // it. Gives back the points of the list and the indices that the moved ones have in it
  // afterwards.
  const drag = (
    list: Keyframe<number>[],
    moving: number[],
    pointer: { time: number; value?: number },
    snaps = true,
  ) => {
    const curves = curvesOf(clipOf({ keyframes: { posX: list } }))
    const refs = moving.map((index) => ({ property: 'posX', index }))
    const { lists, moved } = dragKeyframes(
      { curves, grabbed: refs[0]!, moving: refs },
      graph(curves),
      ['posX'],
      { value: 0, ...pointer },
      snaps,
    )
    return [lists.get('posX')!.map(({ time, value }) => [time, value]), moved.map(({ index }) => index)]
  }
  const still = frames([0, 0], [1, 0], [3, 0])

  test('keyframes that a cut has left outside of the clip hold nothing up', () => {
    // The clip ends at 5, so -2 and 7 lie outside. Moving 1 to 1.5 shifts all three by 0.5; if the
    // bounds of the clip held for the outer ones too, the drag would be stuck.
    const cut = frames([-2, 0], [1, 0], [7, 0])
    expect(drag(cut, [1, 0, 2], { time: 1.5 })[0]).toEqual([
      [-1.5, 0],
      [1.5, 0],
      [7.5, 0],
    ])
  })

  // All start from keyframes at 0, 1 and 3. With snapping, 1.03 becomes 1 and the keyframe there
  // is replaced; without it both stay and the moved one is now second. In the last case 4 would
  // take the keyframe at 3 to 7, so the shift stops at 2, where that one reaches the end at 5.
  test.each([
    [
      'takes the time of a neighbour in reach, which gives way',
      [0],
      1.03,
      true,
      [
        [1, 0],
        [3, 0],
      ],
      [0],
    ],
    [
      'goes where it is led without',
      [0],
      1.03,
      false,
      [
        [1, 0],
        [1.03, 0],
        [3, 0],
      ],
      [1],
    ],
    [
      'stays the same keyframe beyond its neighbour',
      [0],
      2,
      true,
      [
        [1, 0],
        [2, 0],
        [3, 0],
      ],
      [1],
    ],
    [
      'takes all selected ones along, inside of the clip',
      [0, 2],
      4,
      true,
      [
        [1, 0],
        [2, 0],
        [5, 0],
      ],
      [1, 2],
    ],
  ])('%s', (_, moving, time, snaps, list, indices) => {
    expect(drag(still, moving, { time }, snaps)).toEqual([list, indices])
  })

  // posX is the one grabbed and takes the pointer's value, while opacity moves from 1 to 2 and
  // keeps its 100.
  test('of other properties only the times go along', () => {
    const curves = curvesOf(clipOf({ keyframes: { posX: frames([1, 0]), opacity: frames([1, 100]) } }))
    const moving = Object.keys(curves).map((property) => ({ property, index: 0 }))
    const now = { curves, grabbed: moving[0]!, moving }
    const { lists } = dragKeyframes(now, graph(curves), [], { time: 2, value: -20 }, false)
    expect(Object.fromEntries(lists)).toMatchObject({
      posX: [{ time: 2, value: -20 }],
      opacity: [{ time: 2, value: 100 }],
    })
  })

  // Values are rounded to one decimal, so 12.34 becomes 12.3, and the second keyframe rises by as
  // much as the grabbed one.
  test('values follow the pointer', () => {
    expect(drag(still, [1, 2], { time: 1, value: 12.34 })[0]).toEqual([
      [0, 0],
      [1, 12.3],
      [3, 12.3],
    ])
  })
})

test('a handle goes to the pointer, the other one stays', () => {
  const curves = curvesOf(
    clipOf({
      keyframes: {
        posX: frames(
          [0, 0, { easing: 'bezier', bezierHandles: { outX: 0.2, outY: 0, inX: 0, inY: 1 } }],
          [2, 100],
        ),
      },
    }),
  )
  // The second handle belongs to the end of the curve: inX 0 and inY 1 put it at time 0 and value
  // 100.
  const [, into] = handlesOf(curves, 'posX')
  expect(into).toMatchObject({ side: 'in', time: 0, value: 100 })
  // Handles are parts of the stretch, here 2 seconds and 100 in value: time 1 gives 0.5 and value
  // 150 gives 1.5. Only the value may go beyond the keyframes.
  expect(dragHandle(curves, into!, { time: 1, value: 150 })).toEqual({
    outX: 0.2,
    outY: 0,
    inX: 0.5,
    inY: 1.5,
  })
  // Time 9 lies behind the stretch and is held at its end, since a curve must not run back in
  // time.
  expect(dragHandle(curves, into!, { time: 9, value: 0 })).toMatchObject({ inX: 1, inY: 0 })
})

// Keyframes 0 and 2 are selected. Opened on 0, the menu reaches both; opened on 1, which isn't
// among them, it changes that one alone.
test.each([
  [0, ['hold', undefined, 'hold']],
  [1, [undefined, 'hold', undefined]],
])('an easing from the menu of keyframe %d reaches all that are chosen with it', (index, expected) => {
  const clip = clipOf({ keyframes: { posX: frames([0, 0], [1, 1], [2, 2]) } })
  const chosen = [0, 2].map((place) => ({ property: 'posX', index: place }))
  const edits = setEasing(clip.id, keyframesWith({ property: 'posX', index }, chosen), 'hold')
  const after = edits.reduce((state, edit) => run(state, edit), project([track('v', [clip])]))
  expect(found(after, clip.id).keyframes!.posX!.map(({ easing }) => easing)).toEqual(expected)
})

// The copied times 2 and 3 keep their distance, and the earliest goes to the given time, or to 0
// if there is none.
test.each([
  ['at the start of the clip', undefined, [0, 1]],
  ['at a given time', 4, [4, 5]],
])('pasted keyframes begin %s', (_, at, [first, second]) => {
  const copied = frames([2, 1], [3, 2]).map((keyframe) => ({ property: 'posX', keyframe }))
  expect(pasteKeyframes(clipOf({}), copied, at)).toMatchObject([
    { payload: { keyframe: { time: first, value: 1 } } },
    { payload: { keyframe: { time: second, value: 2 } } },
  ])
})

// A single keyframe of a time remap would hold one picture throughout. So the ends (0, 0) and (5,
// 5) are added around the pasted one, which has moved from 2 to 3 and kept its value.
test('a clip goes on playing that gets one keyframe of another one’s time remap', () => {
  const copied = [{ property: 'timeRemap', keyframe: frames([2, 1])[0]! }]
  const clip = clipOf({})
  const state = run(project([track('v', [clip])]), ...pasteKeyframes(clip, copied, 3))
  expect(state.tracks[0]!.clips[0]!.timeRemap?.keyframes).toMatchObject(frames([0, 0], [3, 1], [5, 5]))
})

// The action names the keyframe by its time, not by its index.
test('the last keyframe goes as anywhere else, and leaves the picture as it was', () => {
  const clip = clipOf({ keyframes: { scale: frames([2, 50]) } })
  expect(removeKeyframes(clip, [{ property: 'scale', index: 0 }])).toMatchObject([
    { type: 'REMOVE_KEYFRAME', payload: { property: 'scale', time: 2 } },
  ])
})

// All three are to be removed, but only the middle one goes. The rest is set as a whole list
// instead of by one removal for each keyframe.
test('a time remap keeps its ends', () => {
  const clip = clipOf({ timeRemap: { enabled: true, keyframes: frames([0, 0], [1, 3], [5, 5]) } })
  const all = [0, 1, 2].map((index) => ({ property: 'timeRemap', index }))
  expect(removeKeyframes(clip, all)).toMatchObject([
    { type: 'SET_TIME_REMAP', payload: { keyframes: [{ time: 0 }, { time: 5 }] } },
  ])
})

describe('smoothing', () => {
  test('thins out a ramp to its ends and keeps a corner', () => {
    const ramp = frames(...Array.from({ length: 50 }, (_, i): [number, number] => [i, i * 2]))
    expect(simplifyAndSmoothKeyframes(ramp, 100)).toHaveLength(2)
    // The first three points lie on one line, so 1 is dropped; 2 is where the values turn back.
    // The result is indices, not keyframes.
    expect(simplifyKeyframeIndices(frames([0, 0], [1, 5], [2, 10], [3, 0]), 0.5)).toEqual([0, 2, 3])
  })

  // The way swings between 300 and -300 with a wobble of 8 on top, in 181 keyframes over 3
  // seconds. Fewer than 20 may be left, and the curve through them is measured against the way
  // without the wobble.
  test('keeps a way that turns, however many pixels it goes', () => {
    const wayAt = (time: number) => 300 * Math.cos(2 * time)
    const times = Array.from({ length: 181 }, (_, i) => i / 60)
    const posX = simplifyAndSmoothKeyframes(
      frames(...times.map((time, i): [number, number] => [time, wayAt(time) + 8 * Math.sin(i)])),
    )
    expect(posX.length).toBeLessThan(20)
    const away = times.map((time) => Math.abs(valueAt({ posX }, 'posX', time) - wayAt(time)))
    expect(Math.max(...away)).toBeLessThan(40)
  })

  // With a tolerance of 0 none is dropped. Each inner value becomes the mean of itself and its two
  // neighbours: (0 + 9 + 0) / 3 is 3, and (9 + 0 + 9) / 3 is 6.
  test('calms values but not the ends', () => {
    const noisy = frames([0, 0], [1, 9], [2, 0], [3, 9], [4, 0])
    expect(simplifyAndSmoothKeyframes(noisy, 0).map(({ value }) => value)).toEqual([0, 3, 6, 3, 0])
  })

  // 10 of 40 is a quarter, so the middle time becomes 0.5 of 2. A second direction that stays at 5
  // adds no length. Where nothing moves the length is nought and can't be divided by, so the times
  // stay.
  test.each([
    ['along one property', frames([0, 0], [1, 10], [2, 40]), undefined, [0, 0.5, 2]],
    ['along a path', frames([0, 0], [1, 10], [2, 40]), frames([0, 5], [1, 5], [2, 5]), [0, 0.5, 2]],
    ['that stands still', frames([0, 7], [0.3, 7], [2, 7]), undefined, [0, 0.3, 2]],
  ])('runs %s at one speed', (_, first, second, times) => {
    expect(constantVelocityTimes(first, second)).toEqual(times)
  })
})

describe('the speed at a keyframe', () => {
  // The value rises by 100 in the first second and by 200 in the next, which gives the speeds on
  // the two sides of the middle keyframe.
  const [previous, keyframe, next] = frames([0, 0], [1, 100], [2, 300])
  test('reads its neighbours and gives the same curve back', () => {
    const velocity = velocityOf(keyframe!, previous, next)
    expect(velocity).toEqual({ inSpeed: 100, inInfluence: 33, outSpeed: 200, outInfluence: 33 })
    // An influence of 33 is that percentage of the stretch, counted from its own end: outX is 0.33
    // and inX is 1 - 0.33.
    expect(handlesOfVelocity(velocity, keyframe!, previous, next)).toEqual({
      outX: 0.33,
      outY: 0.33,
      inX: 0.67,
      inY: 0.67,
    })
  })
  test('of a soft keyframe is its own, and setting one end leaves the other soft', () => {
    const soft = frames([0, 0], [1, 100], [2, 300]).map((one) => ({ ...one, easing: 'ease-in-out' as const }))
    expect(velocityOf(soft[1]!, soft[0], soft[2])).toMatchObject({ inSpeed: 0, outSpeed: 0 })
    const state = project([track('t', [clipOf({ keyframes: { posX: soft } })])])
    const now = run(
      state,
      ...setHandles(found(state, 'a'), { property: 'posX', index: 1 }, { outX: 0.33, outY: 0.33 }),
    )
    const [first, second] = found(now, 'a').keyframes!.posX!
    expect(first!.easing).toBe('ease-in-out')
    // The in side is that of ease-in-out, written out as numbers because the keyframe now has
    // handles. Without that the far end would lose its softness once the near one is set.
    expect(second!.bezierHandles).toEqual({ outX: 0.33, outY: 0.33, inX: 0.55, inY: 1 })
  })
  test('that several get holds for each of them, also where one follows the other', () => {
    const clip = clipOf({ keyframes: { posX: [previous!, keyframe!, next!] } })
    const chosen = [0, 1].map((index) => ({ property: 'posX', index }))
    // Each keyframe is set on the clip as the one before has left it.
    const state = chosen.reduce(
      (now, ref) => run(now, ...setVelocity(found(now, 'a'), ref, { inInfluence: 80, outInfluence: 70 })),
      project([track('t', [clip])]),
    )
    const [first, second] = found(state, 'a').keyframes!.posX!
    // Keyframe 0 gives this curve its outX of 0.7, keyframe 1 its inX of 1 - 0.8. Both have to
    // survive, whichever is written last.
    expect(first!.bezierHandles).toMatchObject({ outX: 0.7, inX: 0.2 })
    expect(second!.bezierHandles).toMatchObject({ outX: 0.7 })
  })
  // Half of the second at a speed of 600 covers 300, which is 1.5 times the rise of 200. At 1000
  // it would be 2.5 and is held at 2. An influence of 0 still counts as one percent, hence inX
  // 0.99.
  test.each([
    ['three times as fast', 600, 1.5],
    ['no steeper than two', 1000, 2],
  ])('leaves %s', (_, outSpeed, outY) => {
    const velocity = { inSpeed: 0, inInfluence: 0, outSpeed, outInfluence: 50 }
    expect(handlesOfVelocity(velocity, keyframe!, previous, next)).toMatchObject({ outY, inX: 0.99 })
  })
})

// A curve is stored on the keyframe where it begins. So the in side of keyframe 1 is written to
// keyframe 0, and only its out side to itself.
test('the speed at which a keyframe is reached shapes the curve before it, and its own the one behind', () => {
  const curve = { easing: 'bezier' as const, bezierHandles: { outX: 0.2, outY: 0, inX: 0.8, inY: 1 } }
  const state = project([
    track('v', [clipOf({ keyframes: { posX: frames([0, 0, curve], [1, 100], [2, 300]) } })]),
  ])
  const shaped = (handles: BezierHandles) => {
    const now = run(state, ...setHandles(found(state, 'a'), { property: 'posX', index: 1 }, handles))
    return found(now, 'a').keyframes!.posX!.map(({ bezierHandles }) => bezierHandles)
  }
  // Setting no handles gives the first curve to compare the others with.
  const [first] = shaped({})
  expect(shaped({ inX: 0.5, inY: 0.9 })).toEqual([{ ...first, inX: 0.5, inY: 0.9 }, undefined, undefined])
  // The second stretch was linear and had no handles. Its in side is filled in with 2/3 for both,
  // a point on the straight line.
  expect(shaped({ outX: 0.5, outY: 0.9 })).toEqual([
    first,
    { outX: 0.5, outY: 0.9, inX: 2 / 3, inY: 2 / 3 },
    undefined,
  ])
})

test('pasted keyframes are found among the others', () => {
  const clip = clipOf({ keyframes: { posX: frames([0.5, 5], [1, 10], [3, 30]) } })
  const copied = [1, 2].map((index) => ({ property: 'posX', keyframe: clip.keyframes!.posX![index]! }))
  const pastedAt = (at?: number) => {
    const pasted = pasteKeyframes(clip, copied, at)
    const state = run(project([track('v', [clip])]), ...pasted)
    // The moments are taken from the clip before the paste and looked up in the one after it,
    // where the indices have shifted.
    const moments = pasted.map(({ payload }) => momentOf(clip, payload.property, payload.keyframe))
    return [...keysAt(found(state, 'a'), new Set(moments))]
  }
  // Times 1 and 3 are pasted at 0 and 2, between 0.5, 1 and 3, and so become the first and fourth.
  // From 1.5 they land at 1.5 and 3.5, the third and fifth.
  expect(pastedAt()).toEqual(['posX:0', 'posX:3'])
  expect(pastedAt(1.5)).toEqual(['posX:2', 'posX:4'])
})

// The chosen keyframe is the one at time 3. It is found by its moment, whatever its index or
// value; a keyframe at time 2 that has taken index 1 is not it.
test.each<[string, Keyframe<number>[], string[]]>([
  ['one comes before them', frames([0, 5], [1, 10], [3, 30]), ['posX:2']],
  ['their value changes', frames([1, 10], [3, 99]), ['posX:1']],
  ['an undo brings another one to their place', frames([1, 10], [2, 30]), []],
])('chosen keyframes are still the same when %s', (_, posX, keys) => {
  const clip = clipOf({ keyframes: { posX: frames([1, 10], [3, 30]) } })
  const chosen = chosenMoments(clip, new Set(['posX:1']))
  expect([...keysAt({ ...clip, keyframes: { posX } }, chosen)]).toEqual(keys)
  // The same times in another clip must not count as chosen, so a moment belongs to its clip as
  // well.
  expect(keysAt({ ...clip, id: 'b' }, chosen).size).toBe(0)
})

// A new start or speed must not lose the selection. The curve of speeds has the points 1, 3 and 1
// at the start, middle and end, so there the pictures don't pass evenly.
test.each<[string, EditorAction, SpeedSettings?]>([
  ['begins later', { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'a', newStart: 2 } }],
  [
    'with a curve of speeds begins later',
    { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'a', newStart: 2 } },
    { mode: 'curve', curve: { points: [1, 3, 1].map((v, i) => ({ t: i / 2, v })) } },
  ],
  [
    'is faster',
    { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'a', speed: { mode: 'standard', rate: 2 } } },
  ],
])('chosen keyframes are still the same when their clip %s', (_, action, speed) => {
  const clip = clipOf({ speed, keyframes: { scale: frames([1, 100], [2, 150], [4, 110]) } })
  const changed = found(run(project([track('v', [clip])]), action), 'a')
  expect([...keysAt(changed, chosenMoments(clip, new Set(['scale:1'])))]).toEqual(['scale:1'])
})

// Keyframes 1/30 of a second apart can show almost the same picture during a freeze. Each has to
// give back its own key only, which bounds how loosely moments may be compared.
test('each keyframe can be chosen alone where the picture nearly stands', () => {
  const speed: SpeedSettings = { mode: 'effect', effect: { type: 'freeze-beat', freezeDuration: 1 } }
  const scale = frames(...Array.from({ length: 150 }, (_, i): [number, number] => [i / 30, i]))
  const clip = clipOf({ speed, keyframes: { scale } })
  for (const key of scale.map((_, i) => `scale:${i}`))
    expect([...keysAt(clip, chosenMoments(clip, new Set([key])))]).toEqual([key])
})

// Both points lie at the same place, and opacity wins as the later one in the list of properties.
test('of keyframes that lie on each other the one on top is taken', () => {
  const curves = { scale: frames([1, 100]), opacity: frames([1, 100]) }
  const plot = plotOf({ width: 600, height: 200 }, 5, { min: 0, max: 100 })
  const at = { x: plot.xOf(1), y: plot.yOf(100) }
  expect(keyframeAt(plot, curves, Object.keys(curves), at)).toEqual({ property: 'opacity', index: 0 })
})

// 28,500 keyframes over 5700 seconds are about 47 for each of the 600 pixels, so most of them can
// share a mark.
test('thousands of keyframes have no more marks than the graph is wide, and chosen ones theirs', () => {
  const posX = Array.from({ length: 28_500 }, (_, i): Keyframe => ({ time: i / 5, value: i % 50 }))
  const plot = plotOf({ width: 600, height: 200 }, 5700, rangeOf({ posX }, ['posX'], 'value', 5700))
  // These two lie 0.2 seconds apart, far less than a pixel, and still each must get a mark of its
  // own.
  const selection = new Set(['posX:1', 'posX:2'])
  const shown = { plot, curves: { posX }, visible: ['posX'], active: null, hovered: null, dragged: null }
  const markup = renderToStaticMarkup(createElement(GraphCurves, { ...shown, mode: 'value', selection }))
  // Marks are counted in the rendered text, by their transform and, for chosen ones, by their
  // shadow, so no DOM is needed.
  expect(markup.match(/translate\(/g)!.length).toBeLessThan(600)
  expect(markup.match(/drop-shadow/g)).toHaveLength(2)
})

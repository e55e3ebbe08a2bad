/*
 * These tests run single keyframe actions, and clip edits that affect keyframes, through the
 * reducer and check the list, the selection or the value that results. Keyframe times count from
 * the start of the clip. Most tests use one clip A whose scale is keyed, and the two helpers below
 * build its state and the actions on it.
 */
import { describe, expect, test } from 'vitest'
import { keyframeValueAt } from '@/common/keyframes'
import { type EditorState, settingOfClip } from '@/common/project'
import { type ActionType, actionWith, type EditorAction } from '../reducer/table'
import { clip, clipOf, project, run, track } from '../testing'

describe('keyframes', () => {
  // Each value equals its time, so after an edit the value still tells which keyframe it was.
  const keyed = (...times: number[]) =>
    project([
      track('v2', [clip('A', 0, 10, { keyframes: { scale: times.map((time) => ({ time, value: time })) } })]),
    ])
  const list = (state: EditorState) => clipOf(state, 'A').keyframes!.scale!
  const on = (type: ActionType, payload: object) =>
    actionWith(type, { clipId: 'A', property: 'scale', ...payload })

  // The selection holds a time, so it has to follow its keyframe. The one at 3 goes to 2 when the
  // start moves by 1, to 1.5 at double speed, and stays at 3 on a slip. With the start at 3.5 it
  // lies outside, and the selection is dropped instead of passing to a neighbour.
  test.each([
    [
      'begins later',
      actionWith('TRIM_CLIP_LEFT', { clipId: 'A', trackId: 'v2', newStart: 1, newDuration: 9 }),
      2,
    ],
    [
      'begins behind it',
      actionWith('TRIM_CLIP_LEFT', { clipId: 'A', trackId: 'v2', newStart: 3.5, newDuration: 6.5 }),
      undefined,
    ],
    ['shows another part', actionWith('SLIP_CLIP', { clipId: 'A', slipAmount: 1 }), 3],
    [
      'is faster',
      actionWith('UPDATE_CLIP_SPEED', { clipId: 'A', speed: { mode: 'standard', rate: 2 } }),
      1.5,
    ],
  ])('the chosen one is still the same once its clip %s, or none: Delete takes no other', (_, edit, time) => {
    const film = { type: 'video' as const, mediaId: 'm', inPoint: 5, outPoint: 15 }
    const keyframes = { scale: [1, 2, 3, 4].map((at) => ({ time: at, value: at })) }
    const start = project([track('v2', [clip('A', 0, 10, { ...film, keyframes })])])
    const after = run(start, { type: 'SELECT_KEYFRAME', payload: { clipId: 'A', time: 3 } }, edit)
    // Shows that the edit really took place; otherwise an unchanged selection would prove nothing.
    expect(after.tracks).not.toBe(start.tracks)
    // For an undefined time the expression is itself undefined, which is just what is expected
    // then.
    expect(after.selectedKeyframe?.time).toEqual(time && expect.closeTo(time))
  })

  // A distance of 0.0004 counts as the same time and replaces, one of 0.002 adds. With 30 fps,
  // 0.51 is frame 15.3 and goes to frame 15, at 0.5. A keyframe moved past another is sorted in
  // again. Reversing mirrors the times within the keyed span, so 1 and 3 swap their values.
  test.each([
    [
      'replaces one at the same time',
      on('ADD_KEYFRAME', { keyframe: { time: 1.0004, value: 7 } }),
      [
        [1.0004, 7],
        [3, 3],
      ],
    ],
    [
      'adds one beside it',
      on('ADD_KEYFRAME', { keyframe: { time: 1.002, value: 7 } }),
      [
        [1, 1],
        [1.002, 7],
        [3, 3],
      ],
    ],
    [
      'goes onto a frame',
      on('ADD_KEYFRAME', { keyframe: { time: 0.51, value: 7 }, fps: 30 }),
      [
        [0.5, 7],
        [1, 1],
        [3, 3],
      ],
    ],
    [
      'moves past its neighbour',
      on('MOVE_KEYFRAME', { oldTime: 1, newTime: 5 }),
      [
        [3, 3],
        [5, 1],
      ],
    ],
    [
      'runs backwards',
      on('REVERSE_KEYFRAMES', {}),
      [
        [1, 3],
        [3, 1],
      ],
    ],
  ])('%s', (_, action, expected) => {
    expect(list(run(keyed(1, 3), action)).map(({ time, value }) => [time, value])).toEqual(expected)
  })

  test('the last one that is taken away leaves the picture as it was', () => {
    // 150 goes first, so the last keyframe holds 50, and that value must pass into the clip's own
    // scale. Without it the picture would jump to another size.
    const remove = (time: number) => on('REMOVE_KEYFRAME', { time })
    const { keyframes, props } = clipOf(run(keyed(50, 150), remove(150), remove(50)), 'A')
    expect(keyframeValueAt(keyframes, 'scale', 0, props!.scale)).toBe(50)
  })

  // One action finds the keyframe by its time and the other by its index; both must leave 40 as
  // the clip's plain volume.
  test.each<EditorAction>([
    { type: 'REMOVE_KEYFRAME', payload: { clipId: 'A', property: 'volume', time: 1 } },
    { type: 'DELETE_AUDIO_KEYFRAME', payload: { clipId: 'A', property: 'volume', index: 0 } },
  ])('the last volume that is taken away leaves the sound as loud as it was: $type', (remove) => {
    const quiet = clip('A', 0, 4, { keyframes: { volume: [{ time: 1, value: 40, easing: 'linear' }] } })
    const after = run(project([track('v2', [quiet])]), remove)
    expect(settingOfClip(clipOf(after, 'A'), 'volume')).toBe(40)
  })

  // Opacity rises from 0 to 100 over 4 seconds, so at the cut at 2 it is 50. The first piece shows
  // 0, 25, 50 and must turn to 50, 25, 0; the second turns from 50, 75, 100 to 100, 75, 50. Some
  // keyframes lie outside their piece, so swapping stored values alone would not prove the right
  // picture; the test reads the values shown.
  test('of a cut clip, what it shows runs backwards', () => {
    const cut = run(
      project([
        track('v2', [
          clip('A', 0, 4, {
            keyframes: {
              opacity: [
                { time: 0, value: 0 },
                { time: 4, value: 100 },
              ],
            },
          }),
        ]),
      ]),
      {
        type: 'SPLIT_CLIP',
        payload: { clipId: 'A', splitTime: 2 },
      },
    )
    const shown = ['A_a', 'A_b'].map((clipId) => {
      const back = run(cut, { type: 'REVERSE_KEYFRAMES', payload: { clipId, property: 'opacity' } })
      return [0, 1, 2].map((time) => keyframeValueAt(clipOf(back, clipId).keyframes, 'opacity', time, 0))
    })
    expect(shown).toEqual([
      [50, 25, 0],
      [100, 75, 50],
    ])
  })

  test('only a curve keeps handles', () => {
    const handles = { outX: 0.1, outY: 0, inX: 0.9, inY: 1 }
    const curved = run(
      keyed(1, 3),
      on('SET_KEYFRAME_EASING', { keyframeIndex: 0, easing: 'bezier', bezierHandles: handles }),
    )
    expect(list(curved)[0]).toMatchObject({ easing: 'bezier', bezierHandles: handles })
    // Going back to linear removes the handles as well, which toEqual checks, as it would fail on
    // a leftover bezierHandles.
    const straight = run(curved, on('SET_KEYFRAME_EASING', { keyframeIndex: 0, easing: 'linear' }))
    expect(list(straight)[0]).toEqual({ time: 1, value: 1, easing: 'linear' })
  })
})

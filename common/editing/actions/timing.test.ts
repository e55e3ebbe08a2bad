/*
 * Pins down where clips, their source ranges and whatever is timed inside them end up after moves,
 * speed changes, cuts, trims and deletions. Small projects are built with times that are easy to
 * add up, actions run on them, and the result is read either as a line of starts and ends per
 * track or clip by clip. Three ideas recur: the main track closes its gaps while other tracks keep
 * theirs, linked sounds follow their pictures, and keyframes stay at the picture they were set on.
 * A refused action is recognised by the same state object coming back.
 */
import { describe, expect, test } from 'vitest'
import { type EditorState, sourceRange, type TimelineClip } from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import { createEditorHistory } from '../history/history'
import { linkPair } from '../ops/links'
import { type ActionType, actionWith, type EditorAction } from '../reducer/table'
import { clip, clipOf, layout, project, round, run, track } from '../testing'

const move = (clipId: string, trackId: string, newStart: number): EditorAction => ({
  type: 'MOVE_CLIP',
  payload: { clipId, trackId, newStart },
})

describe('the main track', () => {
  // B has no sound, so a1 has a gap from 4 to 6. It shows that sounds are placed by their pictures
  // and not merely pushed together.
  const main = () =>
    project(
      [
        track('t1', [clip('A', 0, 4), clip('B', 4, 2), clip('C', 6, 4)]),
        track('a1', [
          clip('sound of A', 0, 4, { type: 'audio' }),
          clip('sound of C', 6, 4, { type: 'audio' }),
        ]),
      ],
      { linkedPairs: [linkPair('A', 'sound of A'), linkPair('C', 'sound of C')] },
    )

  // Dropped on another clip, a clip changes places with it: C at 1 lies on A, so A goes last and B
  // stays at 4. Dropped behind the end, as A at 20, it becomes the last and the others close up. A
  // at 0.5 is still over its own place, and nothing changes.
  test.each([
    ['C', 1, 'C 0–4, B 4–6, A 6–10', 'sound of C 0–4, sound of A 6–10'],
    ['B', 7.5, 'A 0–4, C 4–8, B 8–10', 'sound of A 0–4, sound of C 4–8'],
    ['A', 20, 'B 0–2, C 2–6, A 6–10', 'sound of C 2–6, sound of A 6–10'],
    ['A', 0.5, 'A 0–4, B 4–6, C 6–10', 'sound of A 0–4, sound of C 6–10'],
  ])('%s moved to %s gives %s', (id, to, pictures, sounds) => {
    const moved = run(main(), move(id, 't1', to))
    expect(layout(moved, 't1')).toBe(pictures)
    expect(layout(moved, 'a1')).toBe(sounds)
  })

  test('dragging a linked sound moves it as its picture may move', () => {
    expect(layout(run(main(), move('sound of C', 'a1', 1)), 't1')).toBe('C 0–4, B 4–6, A 6–10')
    const kept = main()
    // Compared by identity: 6.5 still lies within C, so not even an equal copy of the state may be
    // made.
    expect(run(kept, move('sound of C', 'a1', 6.5))).toBe(kept)
  })

  test('a clip taken off it leaves no gap, and one dropped on it finds its place', () => {
    const state = run(main(), {
      type: 'INSERT_TRACK_AND_MOVE_CLIP',
      payload: { newTrack: track('v2', []), insertIndex: 0, clipId: 'B', sourceTrackId: 't1', newStart: 5 },
    })
    expect(state.tracks[0]!.id).toBe('v2')
    // Off the main track B keeps the time it was dropped at, 5, while C closes up from 6 to 4.
    expect([layout(state, 'v2'), layout(state, 't1')]).toEqual(['B 5–7', 'A 0–4, C 4–8'])
    const back = run(state, {
      type: 'MOVE_CLIP_BETWEEN_TRACKS',
      payload: { clipId: 'B', sourceTrackId: 'v2', targetTrackId: 't1', newStart: 8 },
    })
    expect(layout(back, 't1')).toBe('A 0–4, C 4–8, B 8–10')
  })
})

// X lasts 3 s. At 3 it would lie on A and goes to 4, behind it. At 9 it would run into B at 10 and
// goes to 7, nearer than 12. In the last row the gap from 4 to 5 is too small, so it lands behind
// B at 9.
test.each([
  [[10, 2], 3, 4],
  [[10, 2], 9, 7],
  [[5, 4], 3.5, 9],
])('on other tracks a clip lands beside the ones in its way (%j, %s → %s)', ([start, length], to, at) => {
  const state = project([track('v2', [clip('A', 0, 4), clip('B', start!, length!), clip('X', 30, 3)])])
  expect(clipOf(run(state, move('X', 'v2', to)), 'X').start).toBe(at)
})

test.each([
  ['into a gap that it fills to the last digit', 0.3, 0.6, 0.9],
  ['into one that is too small', 2, 1, 4],
])('a clip dropped on another track %s lies on nothing there', (_gap, length, to, at) => {
  const state = project([
    track('v2', [clip('A', 0.2, 0.7), clip('B', 0.9 + 0.1 + 0.2, 2.8)]),
    track('v3', [clip('X', 0, length)]),
  ])
  const moved = run(state, {
    type: 'MOVE_CLIP_BETWEEN_TRACKS',
    payload: { clipId: 'X', sourceTrackId: 'v3', targetTrackId: 'v2', newStart: to },
  })
  expect(clipOf(moved, 'X').start).toBeCloseTo(at, 9)
})

test('captions dropped where others stand keep their time, on a track of their own', () => {
  const responsive = { anchorY: 'bottom', marginY: 14 } as const
  const said = (id: string, start: number) =>
    clip(id, start, 2, { type: 'text', isCaption: true, props: { responsive } })
  const lecture = project([
    track('film', [clip('A', 0, 60)], { isMainTrack: true }),
    track('hall', [said('question', 10), said('answer', 12)], { type: 'text', name: 'Saal' }),
    track(
      'talk',
      [0, 2, 4, 6, 8, 10, 12, 14, 16].map((start) => said(`${start}`, start)),
      { type: 'text' },
    ),
  ])
  // The talk has captions without a break from 0 to 18, so neither of the two finds room there at
  // its own time.
  const moved = run(
    lecture,
    ...['question', 'answer'].map(
      (clipId): EditorAction => ({
        type: 'MOVE_CLIP_BETWEEN_TRACKS',
        payload: { clipId, targetTrackId: 'talk', newStart: clipOf(lecture, clipId).start },
      }),
    ),
  )
  // The row is looked up by its content, since its id is not known beforehand. Both captions must
  // share it, not get one each.
  const row = moved.tracks.find(({ clips }) => clips.some(({ id }) => id === 'question'))!
  expect(layout(moved, row.id)).toBe('question 10–12, answer 12–14')
  expect(layout(moved, 'talk')).toBe(layout(lecture, 'talk'))
  expect(moved.projectDuration).toBe(60)
  // In the picture they hide none of those that are seen with them.
  const heightOf = (id: string) => clipOf(moved, id).props?.responsive
  // The caption that was there keeps its margin of 14; the newcomer is raised to 28, so the two
  // are read one above the other.
  expect([heightOf('10'), heightOf('question')]).toMatchObject([responsive, { marginY: 28 }])
  const newTrack = track('new', [], { type: 'text' })
  const payload = { newTrack, insertIndex: 0, clipId: '4', newStart: 7 }
  // Caption 4 leaves the talk for 7 to 9, where 6 and 8 are still being read, so it has to be
  // raised as well.
  const apart = run(lecture, { type: 'INSERT_TRACK_AND_MOVE_CLIP', payload })
  expect(clipOf(apart, '4')).toMatchObject({ start: 7, props: { responsive: { marginY: 28 } } })
  const copied = run(
    { ...lecture, selectedClipIds: ['question'] },
    { type: 'COPY_CLIPS' },
    { type: 'PASTE_CLIPS', payload: { pasteTime: 2 } },
  )
  // The pasted clip is the selected one afterwards. It lies at 2, over a caption of the talk.
  expect(clipOf(copied, copied.selectedClipId!)).toMatchObject({ props: { responsive: { marginY: 28 } } })
  // Along its track, too; where nobody else is read it stands as before.
  const [from, to, further] = [20, 15, 18]
  const alone = run(lecture, { type: 'MOVE_CLIP', payload: { clipId: 'answer', newStart: from } })
  const heights = [
    alone,
    run(alone, { type: 'MOVE_CLIP', payload: { clipId: 'answer', newStart: to } }),
    run(alone, { type: 'NUDGE_CLIPS', payload: { clipIds: ['answer'], by: to - from } }),
  ].flatMap((state) => [
    state,
    run(state, {
      type: 'NUDGE_CLIPS',
      payload: { clipIds: ['answer'], by: further - clipOf(state, 'answer').start },
    }),
  ])
  // Three states, each followed by itself nudged to 18: alone at 20 gives 14, moved to 15 and
  // nudged to 15 both give 28, and at 18 the margin falls back to 14.
  expect(heights.map((state) => clipOf(state, 'answer').props?.responsive)).toMatchObject(
    [14, 14, 28, 14, 28, 14].map((marginY) => ({ marginY })),
  )
})

test('a sound linked to the main track has no place where its own is taken', () => {
  const state = project(
    [
      track('t1', [clip('A', 0, 4)]),
      track('a1', [clip('sound', 0, 4, { type: 'audio' })]),
      track('a2', [clip('music', 0, 9, { type: 'audio' })]),
    ],
    { linkedPairs: [linkPair('A', 'sound')] },
  )
  // The sound is tied to 0, where A stands, and there the music is in its way. The free place at 9
  // would part it from its picture, so the move is refused.
  const payload = { clipId: 'sound', sourceTrackId: 'a1', targetTrackId: 'a2', newStart: 9 }
  expect(run(state, { type: 'MOVE_CLIP_BETWEEN_TRACKS', payload })).toBe(state)
})

describe('speed', () => {
  const fast: EditorAction = {
    type: 'UPDATE_CLIP_SPEED',
    payload: { clipId: 'A', speed: { mode: 'standard', rate: 2 } },
  }
  const keyed = { keyframes: { opacity: [2, 8].map((time) => ({ time, value: time })) } }

  // On the main track B closes up to 5; on another track it stays at 10 and a gap opens.
  test.each([
    ['t1', 5],
    ['v2', 10],
  ])(
    'twice as fast on track %s: half as long, keyframes at their pictures, the next clip at %s',
    (id, next) => {
      const state = run(project([track(id, [clip('A', 0, 10, keyed), clip('B', 10, 2)])]), fast)
      const changed = clipOf(state, 'A')
      expect(changed.duration).toBe(5)
      // At double speed the pictures once shown at 2 and 8 come at 1 and 4, so the keyframe times
      // are halved as the length is.
      expect(changed.keyframes!.opacity!.map(({ time }) => time)).toEqual([1, 4])
      expect(clipOf(state, 'B').start).toBe(next)
      expect(changed.originalDuration).toBe(1000)
    },
  )

  test('a cut under a speed curve shows the same pictures on both sides', () => {
    const speed = { mode: 'effect' as const, effect: { type: 'hero' } }
    const state = run(project([track('v2', [clip('A', 0, 10)])]), {
      type: 'UPDATE_CLIP_SPEED',
      payload: { clipId: 'A', speed },
    })
    const whole = clipOf(state, 'A')
    // Measured on the clip as it is after the change of speed, because the curve may have altered
    // its length.
    const at = whole.duration * 0.35
    const cut = run(state, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: at } })
    const [left, right] = [clipOf(cut, 'A_a'), clipOf(cut, 'A_b')]
    expect(left.duration + right.duration).toBeCloseTo(whole.duration, 9)
    // The left piece follows the old course to within 0.05 s, whereas the picture at the cut
    // itself, checked below, has to agree to nine digits.
    for (const share of [0.25, 0.5, 0.75, 1])
      expect(clipTimeToSourceTime(left, at * share)).toBeCloseTo(clipTimeToSourceTime(whole, at * share), 1)
    expect(clipTimeToSourceTime(right, 0)).toBeCloseTo(clipTimeToSourceTime(whole, at), 9)
    expect(right.outPoint).toBe(10)
  })
})

describe('cutting', () => {
  // Used for picture and sound alike. Both stand at 10 to 16, so a cut at 13 falls at 2 + 3 = 5 of
  // the source.
  const source = { inPoint: 2, outPoint: 8, audio: { fadeIn: 1, fadeOut: 2 } }
  const state = () =>
    project(
      [
        track('v2', [
          clip('X', 10, 6, {
            ...source,
            keyframes: { opacity: [0, 2, 5].map((time) => ({ time, value: time })) },
          }),
        ]),
        track('a1', [clip('S', 10, 6, { type: 'audio', ...source })]),
      ],
      { linkedPairs: [linkPair('X', 'S')], selectedClipId: 'X', selectedClipIds: ['X'] },
    )
  const split: EditorAction = { type: 'SPLIT_CLIP', payload: { clipId: 'X', splitTime: 13 } }

  test('divides source, keyframes and fades', () => {
    const cut = run(state(), split)
    expect(clipOf(cut, 'X_a')).toMatchObject({
      start: 10,
      duration: 3,
      inPoint: 2,
      outPoint: 5,
      sourceOut: 5,
    })
    expect(clipOf(cut, 'X_b')).toMatchObject({ start: 13, duration: 3, inPoint: 5, outPoint: 8, sourceIn: 5 })
    // The fades belong to the outer ends. At the cut both are 0, or the sound would dip in the
    // middle of a running stretch.
    expect(clipOf(cut, 'X_a').audio).toMatchObject({ fadeIn: 1, fadeOut: 0 })
    expect(clipOf(cut, 'X_b').audio).toMatchObject({ fadeIn: 0, fadeOut: 2 })
    // Times are recounted from the cut, 3 s in: 5 becomes 2. The last keyframe before the cut
    // stays as −1, since the value at the start of the piece lies on the way from it to the next.
    expect(clipOf(cut, 'X_b').keyframes!.opacity).toEqual([
      { time: -1, value: 2 },
      { time: 2, value: 5 },
    ])
    expect(cut.selectedClipId).toBe('X_b')
  })

  test('keeps each piece of a picture with its piece of the sound', () => {
    // Cutting X already parts the linked S, as S_a in the test of healing shows. Naming S once
    // more must neither add pieces nor mix up the pairs.
    const cut = run(state(), split, { type: 'SPLIT_CLIP', payload: { clipId: 'S', splitTime: 13 } })
    expect(cut.linkedPairs).toEqual([linkPair('X_a', 'S_a'), linkPair('X_b', 'S_b')])
    expect(layout(run(cut, move('X_b', 'v2', 20)), 'a1')).toBe('S_a 10–13, S_b 20–23')
  })

  test('trims the head away and closes the gap', () => {
    const trimmed = run(state(), split, {
      type: 'DELETE_CLIP',
      payload: { clipId: 'X_a', forceRipple: true },
    })
    // Start and source are separate matters: the piece moves back to 10 but goes on showing 5 to
    // 8.
    expect(clipOf(trimmed, 'X_b')).toMatchObject({ start: 10, duration: 3, inPoint: 5, outPoint: 8 })
  })

  test('joins a through edit back into the clip it was', () => {
    const healed = run(state(), split, {
      type: 'HEAL_THROUGH_EDIT',
      payload: { trackId: 'v2', leftClipId: 'X_a', rightClipId: 'X_b' },
    })
    expect(clipOf(healed, 'X_a')).toMatchObject({ start: 10, duration: 6, inPoint: 2, outPoint: 8 })
    // The keyframe at 2 is held by both pieces, in the second one as −1, and must not come back
    // twice.
    expect(clipOf(healed, 'X_a').keyframes!.opacity!.map(({ time }) => time)).toEqual([0, 2, 5])
    expect(healed.linkedPairs).toEqual([linkPair('X_a', 'S_a')])
    expect(clipOf(healed, 'S_a')).toMatchObject({ start: 10, duration: 6 })
  })

  test('lifts a range, and extracts it with the gap closed on every open track', () => {
    const range = { inTime: 11, outTime: 14 }
    const lifted = run(state(), { type: 'LIFT_RANGE', payload: range })
    expect(layout(lifted, 'v2')).toBe('X_liftL 10–11, X_liftR 14–16')
    // The right piece begins 4 s into the clip, so its source begins at 2 + 4 = 6.
    expect(clipOf(lifted, 'X_liftR')).toMatchObject({ inPoint: 6, outPoint: 8 })
    expect(lifted.linkedPairs).toHaveLength(2)
    const extracted = run(state(), { type: 'EXTRACT_RANGE', payload: range })
    expect(layout(extracted, 'v2')).toBe('X_liftL 10–11, X_liftR 11–13')
    expect(layout(extracted, 'a1')).toBe('S_liftL 10–11, S_liftR 11–13')
    // With its one track locked there is nothing to extract, and the state itself comes back.
    const locked = project([track('v2', [clip('L', 0, 20)], { locked: true })])
    expect(run(locked, { type: 'EXTRACT_RANGE', payload: range })).toBe(locked)
  })

  test.each<[string, EditorAction[], string]>([
    [
      'is switched off stays out of it',
      [{ type: 'SET_WORK_AREA', payload: { workAreaIn: 11, workAreaOut: 14 } }, { type: 'TOGGLE_WORK_AREA' }],
      'X 10–16',
    ],
    [
      'was dragged between frames is lifted on frames',
      [{ type: 'SET_WORK_AREA', payload: { workAreaIn: 11.03, workAreaOut: 13.99 } }],
      'X_liftL 10–11.04, X_liftR 14–16',
    ],
  ])('a work area that %s', (_, actions, expected) => {
    // No range is given, so the work area supplies it. At 25 fps, 11.03 is frame 275.75 and rounds
    // to 276, which is 11.04; 13.99 is frame 349.75 and rounds to 350, which is 14.
    expect(layout(run({ ...state(), fps: 25 }, ...actions, { type: 'LIFT_RANGE' }), 'v2')).toBe(expected)
  })

  test('a frozen frame pushes the rest on, with its linked sound', () => {
    const frozen = run(state(), {
      type: 'FREEZE_FRAME',
      payload: { clipId: 'X', trackId: 'v2', freezeTime: 13, duration: 2 },
    })
    expect(layout(frozen, 'v2')).toBe('X_a 10–13, X_freeze 13–15, X_b 15–18')
    // The sound has no frozen counterpart. It pauses from 13 to 15 and goes on together with X_b.
    expect(layout(frozen, 'a1')).toBe('S_a 10–13, S_b 15–18')
    expect(clipOf(frozen, 'X_freeze')).toMatchObject({
      isFreezeFrame: true,
      freezeSourceTime: 5,
      type: 'image',
    })
  })

  // The mask keyframe at 1 covers second 12 of the source, 10 + 1 × 2. Once the source begins at
  // 11, that picture comes at 0.5. A movement of the clip itself, posX, stays at 1 when In and Out
  // both shift, but goes along when just the beginning is cut off.
  test.each<[string, EditorAction, number[]]>([
    ['slipped', { type: 'SLIP_CLIP', payload: { clipId: 'X', slipAmount: 1 } }, [0.5, 1]],
    [
      'slipped by words',
      {
        type: 'TRIM_CLIP_FULL',
        payload: { clipId: 'X', newStart: 0, newDuration: 4, newInPoint: 11, newOutPoint: 19 },
      },
      [0.5, 1],
    ],
    [
      'cut at its beginning and left where it begins',
      {
        type: 'TRIM_CLIP_FULL',
        payload: { clipId: 'X', newStart: 0, newDuration: 3.5, newInPoint: 11, newOutPoint: 18 },
      },
      [0.5, 0.5],
    ],
  ])('masks stay at what they cover when a clip is %s', (_, action, times) => {
    const moments = [{ time: 1, vertices: [] }]
    const covered = clip('X', 0, 4, {
      ...sourceRange(10, 18),
      speed: { mode: 'standard', rate: 2 },
      bezierMasks: [{ id: 'face', name: 'Maske', vertices: [], keyframes: { vertices: moments } }],
      keyframes: { posX: [{ time: 1, value: 5, easing: 'linear' }] },
    } as Partial<TimelineClip>)
    const { bezierMasks, keyframes } = clipOf(run(project([track('v2', [covered])]), action), 'X')
    expect([bezierMasks![0]!.keyframes!.vertices![0]!.time, keyframes!.posX![0]!.time]).toEqual(times)
  })

  test('markers stay at their pictures when a clip with a curve of speeds is slipped', () => {
    const points = [
      { t: 0, v: 0.5 },
      { t: 1, v: 3 },
    ]
    // The speeds 0.5 and 3 have a mean of 1.75, and 1.75 × 4 s is the 7 s of source given here.
    const ramp = clip('X', 0, 4, {
      ...sourceRange(10, 17),
      speed: { mode: 'curve', curve: { points, easing: 'linear' } },
      markers: [{ id: 'm', time: 3, label: '', color: '' }],
    })
    const slipped = run(project([track('v2', [ramp])]), {
      type: 'SLIP_CLIP',
      payload: { clipId: 'X', slipAmount: 1 },
    })
    const now = clipOf(slipped, 'X')
    // The picture is compared, not a time: under changing speed 1 s of source is no fixed stretch
    // of the clip, so moving the marker by a constant would miss its picture.
    expect(clipTimeToSourceTime(now, now.markers![0]!.time)).toBeCloseTo(clipTimeToSourceTime(ramp, 3))
  })

  test('in a cutaway it takes the room that is there, and moves others only where there is none', () => {
    const start = project([
      track('v2', [clip('X', 2, 2), clip('Y', 7, 2), clip('Z', 12, 2)], { syncLock: true }),
      track('t1', [clip('A', 0, 20)]),
    ])
    const frozen = (duration: number) =>
      layout(run(start, { type: 'FREEZE_FRAME', payload: { clipId: 'X', freezeTime: 3, duration } }), 'v2')
    // After 2 s of freeze X ends at 6, before Y at 7, and nobody moves. After 4 s it ends at 8, so
    // Y gives way by 1 s; the gap behind Y takes that up and Z stays at 12.
    expect(frozen(2)).toBe('X_a 2–3, X_freeze 3–5, X_b 5–6, Y 7–9, Z 12–14')
    expect(frozen(4)).toBe('X_a 2–3, X_freeze 3–7, X_b 7–8, Y 8–10, Z 12–14')
  })

  test.each([23.976, 59.94])('behind a frozen frame all pictures begin in time at %s a second', (fps) => {
    // The freeze starts on a frame, but 2 s are 47.952 frames at 23.976 and 119.88 at 59.94.
    // Unless the length is rounded to whole frames, whatever comes behind it would begin between
    // two.
    const payload = { clipId: 'X', freezeTime: Math.round(13 * fps) / fps, duration: 2 }
    const frozen = run({ ...state(), fps }, { type: 'FREEZE_FRAME', payload })
    const first = clipOf(frozen, 'X_b').start * fps
    expect(first).toBeCloseTo(Math.round(first), 6)
  })
})

describe('ripple deletion with linked sounds', () => {
  const pairs = ['1', '2', '3']
  const state = () =>
    project(
      [
        track(
          't1',
          pairs.map((n, i) => clip(`V${n}`, i * 4, 4)),
        ),
        track(
          'a1',
          pairs.map((n, i) => clip(`A${n}`, i * 4, 4, { type: 'audio' })),
        ),
      ],
      { linkedPairs: pairs.map((n) => linkPair(`V${n}`, `A${n}`)) },
    )
  const remove = (clipId: string): EditorAction => ({
    type: 'DELETE_CLIP',
    payload: { clipId, forceRipple: true },
  })

  // Both halves of a pair are deleted by name, in either order. The gap of 4 s may be closed just
  // once on each track, or V2 and A2 would part or slip too far.
  test.each([[['V1', 'A1']], [['A1', 'V1']]])('%j in this order keeps the rest in step', (ids) => {
    const rest = run(state(), ...ids.map(remove))
    expect(layout(rest, 't1')).toBe('V2 0–4, V3 4–8')
    expect(layout(rest, 'a1')).toBe('A2 0–4, A3 4–8')
  })
})

describe('trims', () => {
  // B shows 2 to 6 of a medium of 9 s, which leaves 2 s in front and 3 s behind for trims and
  // slips.
  const neighbours = (more = {}): EditorState =>
    project(
      [track('v2', [clip('A', 0, 4, more), clip('B', 4, 4, { inPoint: 2, outPoint: 6 }), clip('C', 8, 2)])],
      {
        media: [{ id: 'm', name: 'm', type: 'video', duration: 9 }],
      },
    )
  const times = (state: EditorState, id: string) => {
    const { start, duration, inPoint, outPoint } = clipOf(state, id)
    return [start, duration, inPoint!, outPoint!].map(round)
  }

  // Rows give start, length, In and Out. A slip by 5 stops at the 3 s that are left and shows 5 to
  // 9; one by −7 stops at 0. A trim to the right on this track ends at the neighbour, so A keeps
  // its 4 s.
  test.each([
    ['a roll', 'ROLL_EDIT', { leftClipId: 'A', rightClipId: 'B', editPoint: 5 }, [0, 5, 0, 5], [5, 3, 3, 6]],
    ['a slide', 'SLIDE_CLIP', { clipId: 'B', slideAmount: 1 }, [0, 5, 0, 5], [5, 4, 2, 6]],
    ['a slip', 'SLIP_CLIP', { clipId: 'B', slipAmount: 5 }, [0, 4, 0, 4], [4, 4, 5, 9]],
    ['a slip', 'SLIP_CLIP', { clipId: 'B', slipAmount: -7 }, [0, 4, 0, 4], [4, 4, 0, 4]],
    ['a right trim', 'TRIM_CLIP', { clipId: 'A', newDuration: 3 }, [0, 3, 0, 3], [4, 4, 2, 6]],
    ['a left trim by hand', 'TRIM_CLIP_LEFT', { clipId: 'B', delta: 1 }, [0, 4, 0, 4], [5, 3, 3, 6]],
    ['an end that meets its neighbour', 'TRIM_CLIP', { clipId: 'A', delta: 1 }, [0, 4, 0, 4], [4, 4, 2, 6]],
  ])('%s gives both clips their share of the source', (_, type, payload, a, b) => {
    const trimmed = run(neighbours(), actionWith(type as ActionType, payload))
    expect([times(trimmed, 'A'), times(trimmed, 'B')]).toEqual([a, b])
  })

  test('a clip that runs backwards ends where its copy does', () => {
    const copy = {
      isReversed: true,
      reversedMediaPath: '/back.mp4',
      reversedSourceIn: 2,
      reversedSourceOut: 7,
    }
    // The reversed copy holds 2 to 7 and the clip uses 3 to 6, so there is 1 s of room on either
    // side. Each request for 4 s below is cut down to that 1 s, although originalDuration would
    // allow more.
    const range = { inPoint: 3, outPoint: 6 }
    const state = project([track('v2', [clip('A', 5, 3, { ...copy, ...range, originalDuration: 20 })])])
    const edited = (type: ActionType, payload: object) =>
      times(run(state, actionWith(type, { clipId: 'A', ...payload })), 'A')
    expect(edited('TRIM_CLIP', { delta: 4 })).toEqual([5, 4, 3, 7])
    expect(edited('TRIM_CLIP_LEFT', { delta: -4 })).toEqual([4, 4, 2, 6])
    expect(edited('SLIP_CLIP', { slipAmount: 4 })).toEqual([5, 3, 4, 7])
    expect(edited('SLIP_CLIP', { slipAmount: -4 })).toEqual([5, 3, 2, 5])
  })

  test('a piece of a clip that ran backwards shows the same stretch forwards again', () => {
    const copy = {
      isReversed: true,
      reversedMediaPath: '/back.mp4',
      reversedSourceIn: 2,
      reversedSourceOut: 8,
    }
    const state = project([track('v2', [clip('A', 0, 6, { ...copy, inPoint: 2, outPoint: 8 })])])
    const forwards = run(
      state,
      { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 2 } },
      { type: 'UPDATE_CLIP_REVERSED', payload: { clipId: 'A_a', isReversed: false } },
    )
    // The piece used 2 to 4 of the copy, which runs from the end: its 2 is the source's 8, its 4
    // is 2 + 8 − 4 = 6. Forwards it therefore shows 6 to 8.
    expect(times(forwards, 'A_a')).toEqual([0, 2, 6, 8])
  })

  test('a ripple trim takes the later clips along', () => {
    const trimmed = run(neighbours(), {
      type: 'RIPPLE_TRIM_CLIP',
      payload: { clipId: 'A', trackId: 'v2', newDuration: 3, newInPoint: 0, newOutPoint: 3 },
    })
    // Unlike the plain right trim above, which left B at 4, this one moves B and C up by the
    // second that A lost.
    expect(layout(trimmed, 'v2')).toBe('A 0–3, B 3–7, C 7–9')
  })

  test('a trimmed head leaves keyframes at their pictures', () => {
    const state = neighbours({ keyframes: { scale: [{ time: 3, value: 1 }] } })
    const trimmed = run(state, {
      type: 'TRIM_CLIP_FULL',
      payload: { clipId: 'A', newStart: 1, newDuration: 3, newInPoint: 1, newOutPoint: 4 },
    })
    // One second is cut off the front, so the picture at 3 now comes 2 s into the clip.
    expect(clipOf(trimmed, 'A').keyframes!.scale![0]!.time).toBe(2)
  })
})

test('"Extrahieren" takes its In and Out away with what they framed; "Herausnehmen" leaves them around the gap', () => {
  const marksOf = ({ timelineInPoint, timelineOutPoint, workAreaEnabled }: EditorState) => [
    timelineInPoint,
    timelineOutPoint,
    workAreaEnabled,
  ]
  // The type also serves as the message of the checks, so a failure tells which of the two actions
  // it belongs to.
  for (const [type, marks] of [
    ['EXTRACT_RANGE', [null, null, false]],
    ['LIFT_RANGE', [1, 3, true]],
  ] as const) {
    const history = createEditorHistory(project([track('t1', [clip('A', 0, 8)])]))
    history.dispatch({ type: 'SET_TIMELINE_IN', payload: { time: 1 } })
    history.dispatch({ type: 'SET_TIMELINE_OUT', payload: { time: 3 } })
    history.dispatch({ type })
    expect(marksOf(history.getState()), type).toEqual(marks)
    // Undo takes back the edit alone. Marks removed by extracting return with it, and those set
    // before lifting are not undone.
    history.undo()
    expect(marksOf(history.getState()), type).toEqual([1, 3, true])
  }
})

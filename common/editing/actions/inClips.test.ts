/*
 * These tests cut, trim, retime, slip, freeze and join clips and check that what is stored inside
 * a clip still falls on the same picture or sound. Such times count from the clip's start, so a
 * cut at 4 takes 4 off those in the second piece, and some become negative. Cutting A leaves A_a
 * and A_b, cutting A_b leaves A_b_a and A_b_b, and later steps address the pieces by these ids.
 * Where stored data may differ between pieces, the tests compare what the cut and the uncut clip
 * show or sound like at the same timeline times.
 */
import { describe, expect, test } from 'vitest'
import { evaluateClipAnimation } from '@/common/animations'
import { clipEnd, type EditorState } from '@/common/project'
import { shownFrameTime, visibleClipsAt } from '@/common/timeline'
import { timesAsFast } from '../ops/retime'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, project, round, run, track } from '../testing'

describe('everything in a clip stays at its picture', () => {
  const path = (...times: number[]) => ({ vertices: times.map((time) => ({ time, vertices: [] })) })
  // One clip carries every kind of inner time at once. The loop is in milliseconds, the others are
  // in seconds; as the clip starts at 0, its inner times equal timeline times here.
  const whole = clip('A', 0, 10, {
    bezierMasks: [{ id: 'k', name: 'Maske', vertices: [], keyframes: path(1, 3, 6, 9) }],
    captionData: { words: [{ text: 'Wort', start: 5, end: 6 }] },
    props: {
      wordTimes: [2, 6],
      wordActive: { times: [5] },
      fill: { gradient: { keyframes: [{ time: 2 }, { time: 8 }] } },
    },
    audio: { volumeKeyframes: [0, 8].map((time) => ({ time, value: 100 })) },
    animation: { loop: { presetId: 'pulse', startMs: 5000, endMs: 8000 } },
    markers: [{ id: 'mark', time: 7 }],
  })
  const state = project([track('v2', [whole])])
  // Gathers the inner times of one clip in a flat shape, so that a whole edit can be compared with
  // a single toEqual.
  const times = (from: EditorState, id: string) => {
    const { bezierMasks, captionData, animation, audio, markers, props } = clipOf(from, id)
    const { wordTimes, wordActive, fill } = props as {
      wordTimes: number[]
      wordActive: { times: number[] }
      fill: { gradient: { keyframes: { time: number }[] } }
    }
    const timesOf = (list: { time: number }[]) => list.map(({ time }) => round(time))
    return {
      mask: timesOf(bezierMasks![0]!.keyframes!.vertices!),
      colours: timesOf(fill.gradient.keyframes),
      volume: timesOf(audio!.volumeKeyframes!),
      word: captionData!.words![0]!.start,
      words: [...wordTimes, ...wordActive.times],
      loop: [animation!.loop!.startMs, animation!.loop!.endMs],
      marker: markers?.[0]?.time,
    }
  }
  const cut = run(state, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 4 } })

  test('when it is cut, trimmed, slowed down or joined again', () => {
    // Everything moves 4 seconds towards the start: the marker from 7 to 3, the loop from 5000 to
    // 1000 ms. What lay before the new start turns negative and is kept, such as the colour at 2,
    // now at -2.
    const later = {
      mask: [-3, -1, 2, 5],
      colours: [-2, 4],
      volume: [-4, 4],
      word: 1,
      words: [-2, 2, 1],
      loop: [1000, 4000],
      marker: 3,
    }
    // A cut drops the mask time at -3, because -1 is the last one before the piece begins and is
    // enough to lead into the one at 2. A trim keeps both.
    expect(times(cut, 'A_b')).toEqual({ ...later, mask: [-1, 2, 5] })
    expect(times(run(state, { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'A', newStart: 4 } }), 'A')).toEqual(
      later,
    )
    // At half the speed every inner time doubles: the word goes from 5 to 10, the end of the loop
    // from 8000 to 16,000 ms.
    const speed = { mode: 'standard' as const, rate: 0.5 }
    const slow = run(state, { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'A', speed } })
    expect(times(slow, 'A')).toEqual({
      mask: [2, 6, 12, 18],
      colours: [4, 16],
      volume: [0, 16],
      word: 10,
      words: [4, 12, 10],
      loop: [10_000, 16_000],
      marker: 14,
    })
    // Joining the pieces restores the full list, including the mask time at 1 that the second
    // piece no longer had.
    const heal = { leftClipId: 'A_a', rightClipId: 'A_b' }
    expect(times(run(cut, { type: 'HEAL_THROUGH_EDIT', payload: heal }), 'A_a')).toEqual(times(state, 'A'))
  })

  test('when its pins were keyed in another order than they are seen', () => {
    // The keyframes are stored as 8, then 2. Both pieces need both of them, as the cut at 4 lies
    // in between, and both get them in order of time: 2 and 8 in the first, -2 and 4 in the
    // second.
    const pin = {
      id: 'p',
      type: 'deform' as const,
      x: 0,
      y: 0,
      keyframes: [8, 2].map((time) => ({ time, x: time, y: 0 })),
    }
    const pinned = project([track('v2', [clip('A', 0, 10, { puppetPins: [pin] })])])
    const pieces = run(pinned, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 4 } })
    const keyed = ['A_a', 'A_b'].map((id) => clipOf(pieces, id).puppetPins![0]!.keyframes)
    expect(keyed.map((list) => list!.map(({ time }) => time))).toEqual([
      [2, 8],
      [-2, 4],
    ])
  })

  test('a cut clip comes in with its first piece and leaves with its last', () => {
    // A combo covers the entrance and the exit in one preset. Cutting splits it into pop-in for
    // the first piece and pop-out for the last, each with the full 300 ms, while the middle piece
    // has neither.
    const animation = { combo: { presetId: 'combo-pop', durationMs: 300 } }
    const cuts: EditorAction[] = [
      { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 4 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'A_b', splitTime: 7 } },
    ]
    const pieces = run(project([track('v2', [clip('A', 0, 10, { animation })])]), ...cuts)
    expect(['A_a', 'A_b_a', 'A_b_b'].map((id) => clipOf(pieces, id).animation)).toEqual([
      { in: { presetId: 'pop-in', durationMs: 300 } },
      { out: null },
      { out: { presetId: 'pop-out', durationMs: 300 } },
    ])
  })

  test('a way in or out that is cut goes on behind the cut, also when that edge is moved', () => {
    // The clip runs from 10 to 20, so the cut at 11 falls into the entrance and the one at 18 into
    // the exit, which takes up the last 3 seconds.
    const animation = {
      in: { presetId: 'fade-in', durationMs: 2000, delayMs: 500 },
      out: { presetId: 'slide-out-left', durationMs: 3000 },
    }
    const whole = project([track('v2', [clip('A', 10, 10, { animation })])])
    const splitAt = (clipId: string, splitTime: number): EditorAction => ({
      type: 'SPLIT_CLIP',
      payload: { clipId, splitTime },
    })
    const pieces = run(whole, splitAt('A', 11), splitAt('A_b', 18))
    // The middle piece shrinks from 11–18 to 11.5–17.5, so both of its edges move while it still
    // holds part of the entrance and of the exit.
    const trimmed = run(
      pieces,
      { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'A_b_a', newStart: 11.5 } },
      { type: 'TRIM_CLIP', payload: { clipId: 'A_b_a', delta: -0.5 } },
    )
    // Evaluates the animation of the piece on screen at each timeline time. The search takes the
    // first clip that ends after that time, so it relies on the clips standing in order.
    const looks = (state: EditorState, times: number[]) =>
      times.map((time) => {
        const { animation, ...shown } = state.tracks[0]!.clips.find((one) => time < clipEnd(one))!
        return Object.values(evaluateClipAnimation(animation, time, shown.start, clipEnd(shown))).map(round)
      })
    // There is a time shortly before and shortly after each cut, where a restarted animation would
    // show at once.
    const times = [10.2, 10.9, 11.1, 12, 14, 17.2, 17.9, 18.1, 19.5]
    expect(looks(pieces, times)).toEqual(looks(whole, times))
    const within = [11.6, 12, 14, 17.4]
    expect(looks(trimmed, within)).toEqual(looks(whole, within))
  })

  test('a fade of the sound that is cut goes on behind the cut, also when that edge is moved', () => {
    const whole = project([track('v2', [clip('A', 10, 10, { audio: { fadeIn: 4, fadeOut: 3 } })])])
    const pieces = run(
      whole,
      { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 11 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'A_b', splitTime: 18 } },
    )
    const trimmed = run(
      pieces,
      { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'A_b_a', newStart: 11.5 } },
      { type: 'TRIM_CLIP', payload: { clipId: 'A_b_a', delta: -0.5 } },
    )
    // The right pair is joined first. The result keeps the left clip's id, A_b_a, which the second
    // join then needs as its right clip.
    const joined = run(
      pieces,
      { type: 'HEAL_THROUGH_EDIT', payload: { leftClipId: 'A_b_a', rightClipId: 'A_b_b' } },
      { type: 'HEAL_THROUGH_EDIT', payload: { leftClipId: 'A_a', rightClipId: 'A_b_a' } },
    )
    // Loudness is the product of volume and level, so the test doesn't depend on which of the two
    // carries the fade.
    const heard = (state: EditorState, times: number[]) =>
      times.map((time) => {
        const [piece] = visibleClipsAt({ tracks: state.tracks, mediaById: new Map() }, time)
        return round(piece!.volume * piece!.level)
      })
    const times = [10.5, 11.1, 13, 15, 17.5, 18.1, 19.5]
    // The fades span 10–14 and 17–20. At 11.1 the sound has reached 1.1 / 4 = 0.275, and at 18.1
    // there is 1.9 / 3 = 0.633 left. These fixed numbers anchor the comparisons below, which would
    // also hold if all versions were equally wrong.
    expect(heard(whole, times)).toEqual([0.125, 0.275, 0.75, 1, 0.833, 0.633, 0.167])
    expect(heard(pieces, times)).toEqual(heard(whole, times))
    expect(heard(joined, times)).toEqual(heard(whole, times))
    const within = [11.6, 13, 15, 17.4]
    expect(heard(trimmed, within)).toEqual(heard(whole, within))
  })

  test('what moves by itself goes on after a cut, and begins anew in another clip', () => {
    const snow = {
      instanceId: 's',
      effectId: 'snowfall',
      name: 'Schnee',
      enabled: true,
      params: {},
      keyframes: {},
    }
    const moves = {
      expressions: { posX: { type: 'wiggle' } },
      particleEmitter: { rate: 20 },
      textAnimators: [{ offset: 50 }],
      modifiers: [{ type: 'wigglePaths' }],
    }
    const moving = project([
      track('v2', [clip('A', 0, 10, { effectInstances: [snow], props: moves }), clip('B', 10, 2)]),
    ])
    // Reads the headStart of the effect, the expression, the emitter, the text animator and the
    // modifier, in this order. A missing one counts as 0, meaning that the movement begins with
    // the clip.
    const startsOf = (from: EditorState, id: string) => {
      const { effectInstances, props = {} } = clipOf(from, id)
      const { expressions, particleEmitter, textAnimators, modifiers } = props as typeof moves
      const all = [
        effectInstances![0],
        expressions?.posX,
        particleEmitter,
        textAnimators?.[0],
        modifiers?.[0],
      ]
      return all.map((running) => (running as { headStart?: number } | undefined)?.headStart ?? 0)
    }
    const trim = (clipId: string, newStart: number): EditorAction => ({
      type: 'TRIM_CLIP_LEFT',
      payload: { clipId, newStart },
    })
    // Trimming a clip that was never cut gives no head start: its movement simply begins at the
    // new edge.
    expect(startsOf(run(moving, trim('A', 1)), 'A')).toEqual([0, 0, 0, 0, 0])
    // The second piece has already been running for 4 seconds. From then on a trim counts as well:
    // moving its start from 4 to 5 raises the head start to 5.
    const pieces = run(moving, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 4 } })
    expect([startsOf(pieces, 'A_a'), startsOf(pieces, 'A_b')]).toEqual([
      [0, 0, 0, 0, 0],
      [4, 4, 4, 4, 4],
    ])
    expect(startsOf(run(pieces, trim('A_b', 5)), 'A_b')).toEqual([5, 5, 5, 5, 5])
    // Letters that take the whole clip do so in a faster piece; what shakes has no jump at the cut.
    const faster = timesAsFast(clipOf(pieces, 'A_b'), 2)
    // For the text animator, head start and length are halved, 4 to 2 and 10 to 5. The wiggle
    // keeps its 4, so that it continues from the same value at the cut.
    expect(faster.props).toMatchObject({
      expressions: { posX: { headStart: 4 } },
      textAnimators: [{ headStart: 2, length: 5 }],
    })
    // Also when what moves it is corrected there.
    const expression = { type: 'wiggle', params: { amplitude: 9 } }
    const payload = { clipId: 'A_b', propertyName: 'posX', expression }
    // Index 1 is the expression: replacing it must carry the old head start over.
    expect(startsOf(run(pieces, { type: 'SET_EXPRESSION', payload }), 'A_b')[1]).toBe(4)
    const effectInstances = clipOf(pieces, 'A_b').effectInstances!
    // Copied to another clip, the effect loses the 4 seconds, since B is no continuation of A.
    const copied = run(pieces, { type: 'APPLY_EFFECT_STACK', payload: { clipId: 'B', effectInstances } })
    expect(startsOf(copied, 'B')[0]).toBe(0)
  })

  test.each([
    ['title', { titleMode: 'roll' }],
    ['shape on a path', { motionPath: [{ time: 0 }, { time: 1 }] }],
    ['text that types itself', { textAnimatorPresetId: 'typewriter' }],
  ])('a %s passes once, however often it is cut', (_, props) => {
    const roll = { type: 'text' as const, mediaId: undefined, props }
    const title = project([track('text', [clip('A', 5, 10, roll)], { type: 'text' })])
    const split = (clipId: string, splitTime: number): EditorAction => ({
      type: 'SPLIT_CLIP',
      payload: { clipId, splitTime },
    })
    const pieces = run(title, split('A', 8), split('A_b', 13), {
      type: 'TRIM_CLIP_LEFT',
      payload: { clipId: 'A_b_b', newStart: 14 },
    })
    // The clip runs from 5 to 15. The pieces start at 5, 8 and, after the trim, 14, which gives
    // head starts of 0, 3 and 9, while the length stays at the 10 seconds of the whole pass.
    const runs = ['A_a', 'A_b_a', 'A_b_b'].map((id) => clipOf(pieces, id).props?.titleRun)
    expect(runs).toEqual([0, 3, 9].map((headStart) => ({ headStart, length: 10 })))
    // At double speed both numbers are halved, 3 to 1.5 and 10 to 5, so the piece still shows the
    // same share of the pass.
    expect(timesAsFast(clipOf(pieces, 'A_b_a'), 2).props?.titleRun).toEqual({ headStart: 1.5, length: 5 })
  })

  test('credits of a steady pace show all of their way when they are stretched', () => {
    // Half the time needs twice the pace to cover the same distance: speed goes from 100 to 200,
    // and the ease from 2 seconds to 1.
    const rollCrawl = { type: 'roll' as const, speed: 100, easeIn: 2 }
    const title = clip('A', 0, 10, { type: 'text', mediaId: undefined, props: { rollCrawl } })
    expect(timesAsFast(title, 2).props?.rollCrawl).toMatchObject({ speed: 200, easeIn: 1 })
  })

  test('and all of it stands in a frozen frame', () => {
    const payload = { clipId: 'A', freezeTime: 4, duration: 2 }
    const frozen = clipOf(run(state, { type: 'FREEZE_FRAME', payload }), 'A_freeze')
    // The mask may have no keyframes left or have them moved far outside the clip. Either way none
    // lies within 1000 seconds of its start, so nothing moves while the frame stands.
    const { vertices = [] } = frozen.bezierMasks![0]!.keyframes!
    expect(vertices.filter(({ time }) => time > -1000 && time < 1000)).toEqual([])
  })

  test('a loop keeps the pose that it had there', () => {
    const animation = { loop: { presetId: 'loop-swing', durationMs: 1500, startMs: 400 } }
    const swinging = project([track('v2', [clip('A', 0, 10, { animation })])])
    const payload = { clipId: 'A', freezeTime: 4.3, duration: 2 }
    const frozen = clipOf(run(swinging, { type: 'FREEZE_FRAME', payload }), 'A_freeze')
    const { rotation } = evaluateClipAnimation(animation, 4.3, 0, 10)
    // A pose of 0 would also fit a clip without any animation, so the moment chosen must have a
    // visible turn.
    expect(rotation).not.toBeCloseTo(0)
    // Start, middle and end of the frozen clip all have to show the turn from 4.3.
    for (const time of [0, 1, 2])
      expect(evaluateClipAnimation(frozen.animation, time, 0, 2).rotation).toBeCloseTo(rotation, 2)
  })

  test('with a time remap too', () => {
    // The remap plays 5 seconds of source in 10 seconds of clip, so the source time is half the
    // clip time.
    const timeRemap = {
      enabled: true,
      keyframes: [0, 10].map((time) => ({ time, value: time / 2 })),
    }
    const remapped = project([track('v2', [clip('A', 0, 10, { timeRemap })])])
    // Takes a timeline time and returns the source time shown there, which makes pieces with
    // different starts comparable.
    const shown = (from: EditorState, id: string, time: number) => {
      const found = clipOf(from, id)
      return shownFrameTime(found, time - found.start, { fps: 30 })
    }
    const pieces = run(remapped, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 4 } })
    // Timeline 2 shows source 1 and timeline 6 shows source 3, as before the cut. Trimming keeps
    // the 3, slipping by 1 makes it 4, and the joined clip again reaches 4 at timeline 8.
    expect([shown(pieces, 'A_a', 2), shown(pieces, 'A_b', 6)]).toEqual([1, 3])
    const trimmed = run(remapped, { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'A', newStart: 4 } })
    expect(shown(trimmed, 'A', 6)).toBe(3)
    const slipped = run(remapped, { type: 'SLIP_CLIP', payload: { clipId: 'A', slipAmount: 1 } })
    expect(shown(slipped, 'A', 6)).toBe(4)
    const heal = { leftClipId: 'A_a', rightClipId: 'A_b' }
    const healed = run(pieces, { type: 'HEAL_THROUGH_EDIT', payload: heal })
    expect([shown(healed, 'A_a', 2), shown(healed, 'A_a', 8)]).toEqual([1, 4])
  })
})

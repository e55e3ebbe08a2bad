/*
 * Takes a film of six seconds through the same actions as an editing session and compares which
 * source seconds are seen before and after. A clip is added and given a speed, then cut, or turned
 * backwards and forwards again. The checks ask for what is shown and how long it lasts, not for
 * the fields that store the trim, so clips with and without a stored end go through the same
 * tests.
 */
import { describe, expect, test } from 'vitest'
import type { EditorState, MediaItem, SpeedSettings } from '@/common/project'
import { createEditorState } from '@/common/project'
import { clipOfMedium, sourceTimeAt } from '@/common/timeline'
import { clipOf, run } from '../testing'

const LENGTH = 6
const medium = { id: 'm', name: 'Strand', type: 'video', duration: LENGTH } as MediaItem
const clip = { ...clipOfMedium(medium, 0), id: 'A' }
/** As projects hold it that were made before clips named their end. */
const { outPoint: _, sourceOut: __, originalDuration: ___, ...older } = clip

const SPEEDS: [string, SpeedSettings][] = [
  ['at double speed', { mode: 'standard', rate: 2 }],
  ['at half speed', { mode: 'standard', rate: 0.5 }],
  ['along a curve', { mode: 'effect', effect: { type: 'hero' } }],
]

describe.each([
  ['a film added by a click', clip],
  ['one from an older project', older],
])('%s', (_name, added) => {
  const film = (speed: SpeedSettings) =>
    run(
      { ...createEditorState(), media: [medium] },
      { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 't1', clip: added } },
      { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'A', speed } },
    )
  /** The source seconds that the film shows at some moments. */
  const shown = (state: EditorState, times: readonly number[]) =>
    times.map((time) => {
      // The end of a clip is no longer part of it, so a moment right at a cut finds the second
      // piece. A moment in no clip throws.
      const at = state.tracks[0]!.clips.find(
        ({ start, duration }) => start <= time && time < start + duration,
      )!
      return sourceTimeAt(at, time - at.start, LENGTH)
    })

  test.each(SPEEDS)(
    '%s shows the same pictures after a cut, and lasts as long as its source at 1×',
    (_speed, speed) => {
      const whole = film(speed)
      const { duration } = clipOf(whole, 'A')
      // The cut is at a third: 0.1 lies before it and 0.35 just behind, where a wrong start of the
      // second piece would show.
      const times = [0.1, 0.35, 0.5, 0.8, 0.97].map((share) => share * duration)
      const cut = run(whole, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: duration / 3 } })
      expect(cut.tracks[0]!.clips).toHaveLength(2)
      for (const [i, time] of shown(cut, times).entries())
        expect(time).toBeCloseTo(shown(whole, times)[i]!, 2)

      const plain: SpeedSettings = { mode: 'standard', rate: 1 }
      const back = run(
        cut,
        { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'A_a', speed: plain } },
        { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'A_b', speed: plain } },
      )
      // At double speed the pieces last 1 and 2 seconds and become 2 and 4 at 1×, so the cut loses
      // and doubles nothing.
      const length = back.tracks[0]!.clips.reduce((sum, piece) => sum + piece.duration, 0)
      expect(length).toBeCloseTo(LENGTH, 6)
    },
  )

  test.each(SPEEDS)('%s shows the same again after it ran backwards', (_speed, speed) => {
    const whole = film(speed)
    const copy = { reversedMediaPath: '/back.mp4', reversedSourceIn: 0, reversedSourceOut: LENGTH }
    // The second action names no source range, so the clip has to keep what it needs to run
    // forwards again.
    const back = run(
      whole,
      { type: 'UPDATE_CLIP_REVERSED', payload: { clipId: 'A', isReversed: true, ...copy } },
      { type: 'UPDATE_CLIP_REVERSED', payload: { clipId: 'A', isReversed: false } },
    )
    const times = [0.1, 0.6, 0.9].map((share) => share * clipOf(whole, 'A').duration)
    for (const [i, time] of shown(back, times).entries()) expect(time).toBeCloseTo(shown(whole, times)[i]!, 6)
  })
})

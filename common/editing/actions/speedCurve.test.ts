import { describe, expect, test } from 'vitest'
import { clipEnd, type EditorState, type SpeedSettings, type TimelineClip } from '@/common/project'
import { clipTimeToSourceTime, speedAdjustedDuration } from '@/common/speed'
import { createEditorHistory } from '../history/history'
import { linkPair } from '../ops/links'
import { type ActionType, actionWith } from '../reducer/table'
import { clip, clipOf, project, run, track } from '../testing'

/** From half speed to three times, smoothly: each part of it has another shape than the whole. */
const faster: SpeedSettings = {
  mode: 'curve',
  curve: {
    points: [
      { t: 0, v: 0.5 },
      { t: 1, v: 3 },
    ],
    easing: 'smooth',
  },
}
const LENGTH = speedAdjustedDuration(10, faster)

/** A clip of 10 s of its source, from its 5th second on, with room around it and its sound below. */
const film = () => {
  const range = { inPoint: 5, sourceIn: 5, outPoint: 15, sourceOut: 15, speed: faster }
  return project(
    [
      track('v2', [clip('A', 20, LENGTH, range), clip('B', 20 + LENGTH, 5, { inPoint: 5, outPoint: 10 })]),
      track('a1', [clip('S', 20, LENGTH, { ...range, type: 'audio' })]),
    ],
    {
      media: [{ id: 'm', name: 'm', type: 'video', duration: 60 }],
      linkedPairs: [linkPair('A', 'S')],
    },
  )
}

const sourceAt = (of: TimelineClip, time: number) => clipTimeToSourceTime(of, time - of.start)

/** What the clips show differently from the untouched one, in seconds of the source. */
function moved(state: EditorState, ids: string[], later = 0) {
  const whole = clipOf(film(), 'A')
  const times = Array.from({ length: 200 }, (_, step) => whole.start + (step * LENGTH) / 200)
  const misses = ids.flatMap((id) => {
    const now = clipOf(state, id)
    const seen = times.filter((time) => time + later >= now.start && time + later <= clipEnd(now))
    expect(seen.length, id).toBeGreaterThan(10)
    return seen.map((time) => Math.abs(sourceAt(now, time + later) - sourceAt(whole, time)))
  })
  return Math.max(...misses)
}

const edit = (type: string, payload: object) => actionWith(type as ActionType, payload)
const at = (share: number) => 20 + LENGTH * share

describe('a clip with a speed curve shows the same pictures at the same times', () => {
  test.each([
    ['trimmed at its end', 'TRIM_CLIP', { clipId: 'A', newDuration: 3 }],
    ['trimmed at its end by steps', 'TRIM_CLIP', { clipId: 'A', delta: -3 }],
    ['trimmed at its start', 'TRIM_CLIP_LEFT', { clipId: 'A', newStart: 24 }],
    ['trimmed at its start by steps', 'TRIM_CLIP_LEFT', { clipId: 'A', delta: 3 }],
    ['rolled', 'ROLL_EDIT', { leftClipId: 'A', rightClipId: 'B', editPoint: 24 }],
    ['pulled longer', 'ROLL_EDIT', { leftClipId: 'A', rightClipId: 'B', editPoint: 22 + LENGTH }],
    ['beside one that slides', 'SLIDE_CLIP', { clipId: 'B', slideAmount: -2 }],
  ])('%s', (_, type, payload) => {
    const trimmed = run(film(), edit(type, payload))
    expect(clipOf(trimmed, 'A').duration).not.toBeCloseTo(LENGTH, 1)
    expect(moved(trimmed, ['A', 'S'])).toBeLessThan(1e-6)
  })

  test('trimmed at its start while its place stays', () => {
    const newInPoint = sourceAt(clipOf(film(), 'A'), 23)
    const payload = { clipId: 'A', newDuration: LENGTH - 3, newInPoint, outPoint: 15 }
    expect(moved(run(film(), edit('RIPPLE_TRIM_START', payload)), ['A', 'S'], -3)).toBeLessThan(1e-6)
  })

  test('cut in three, and also when one of the pieces grows over the others again', () => {
    const cut = run(
      film(),
      edit('SPLIT_CLIP', { clipId: 'A', splitTime: at(0.3) }),
      edit('SPLIT_CLIP', { clipId: 'A_b', splitTime: at(0.7) }),
    )
    expect(moved(cut, ['A_a', 'A_b_a', 'A_b_b'])).toBeLessThan(1e-6)
    const grown = run(
      cut,
      edit('DELETE_CLIP', { clipId: 'A_a' }),
      edit('DELETE_CLIP', { clipId: 'A_b_b' }),
      edit('TRIM_CLIP', { clipId: 'A_b_a', newDuration: LENGTH * 0.7 }),
      edit('TRIM_CLIP_LEFT', { clipId: 'A_b_a', newStart: 20 }),
    )
    expect(moved(grown, ['A_b_a'])).toBeLessThan(1e-6)
    expect(clipOf(grown, 'A_b_a').speed).toEqual(faster)
  })

  test('joined again after a cut, as the clip that it was', () => {
    const healed = run(
      film(),
      edit('SPLIT_CLIP', { clipId: 'A', splitTime: at(0.3) }),
      edit('HEAL_THROUGH_EDIT', { leftClipId: 'A_a', rightClipId: 'A_b' }),
    )
    expect(clipOf(healed, 'A_a').speed).toEqual(faster)
    expect(moved(healed, ['A_a'])).toBeLessThan(1e-6)
  })
})

test('a piece of a curve keeps its length when only its sound is set differently', () => {
  const cut = run(film(), edit('SPLIT_CLIP', { clipId: 'A', splitTime: at(0.3) }))
  const piece = clipOf(cut, 'A_a')
  const speed = { ...structuredClone(piece.speed), audio: { keepPitch: true } }
  const changed = run(cut, edit('UPDATE_CLIP_SPEED', { clipId: 'A_a', speed }))
  expect(clipOf(changed, 'A_a').duration).toBe(piece.duration)
  expect(clipOf(changed, 'A_a').speed?.audio?.keepPitch).toBe(true)
})

test('a speed that is set again is no further step where a sound goes on below the next picture', () => {
  const piece = (id: string, start: number, end: number, from: number) =>
    clip(id, start, end - start, { inPoint: from, outPoint: from + end - start })
  const pictures = track('t1', [piece('A', 0, 3, 1), piece('B', 3, 7, 8)])
  const sounds = track('a1', [piece('S', 0, 3.4, 1), piece('T', 3.4, 7, 8.4)], { type: 'audio' })
  const linkedPairs = [linkPair('A', 'S'), linkPair('B', 'T')]
  const history = createEditorHistory(project([pictures, sounds], { linkedPairs }))
  const speed = { mode: 'standard', rate: 0.62 }
  for (const _ of ['set', 'again']) history.apply([edit('UPDATE_CLIP_SPEED', { clipIds: ['A', 'S'], speed })])
  expect(history.historyStack).toHaveLength(2)
})

test('a fast clip is as long as its source again with a curve that is still to be drawn', () => {
  const fast = { mode: 'standard', rate: 2 }
  const steps = [fast, { ...fast, mode: 'curve' }].map((speed) =>
    edit('UPDATE_CLIP_SPEED', { clipId: 'A', speed }),
  )
  const film = project([track('t1', [clip('A', 0, 10, { outPoint: 10 })])])
  expect(clipOf(run(film, ...steps), 'A').duration).toBe(10)
})

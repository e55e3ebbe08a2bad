import { describe, expect, test } from 'vitest'
import type { EditorState, MediaItem } from '@/common/project'
import { clip, clipOf, layout, project, run, track } from '../testing'

const film: MediaItem = { id: 'm', name: 'Film', type: 'video', duration: 20 }

describe('edits from the source monitor', () => {
  const state = (more: Partial<EditorState>) =>
    project([track('t1', [clip('X', 3, 5, { keyframes: { scale: [{ time: 4, value: 9 }] } })])], {
      media: [film],
      sourceMediaId: 'm',
      ...more,
    })

  test.each([
    ['only a source out mark', { out: 8 }, 10, 12, [10, 2, 6, 8]],
    ['both source marks and an out point', { in: 1, out: 4 }, null, 20, [17, 3, 1, 4]],
    ['a range that the source is too short for', { in: 1 }, 10, 40, [10, 19, 1, 20]],
    ['the same with its end at the out point', { out: 2 }, 10, 14, [12, 2, 0, 2]],
    ['a source that stands at its out mark', { out: 8, playhead: 8 }, 10, null, [10, 8, 0, 8]],
    ['marks of a longer file that lay in its place', { in: 2, out: 100 }, 10, null, [10, 18, 2, 20]],
    ['marks that lie behind the end of this one', { in: 30, out: 40 }, 10, null, [10, 20, 0, 20]],
    ['marks too close for a span', { in: 1, out: 3 }, 10, 10.0000005, [10, 2, 1, 3]],
  ])('three points decide: %s', (_, marks, timelineInPoint, timelineOutPoint, expected) => {
    const marked = state({ sourceMarks: { m: marks }, timelineInPoint, timelineOutPoint })
    const placed = run(marked, { type: 'OVERWRITE_FROM_SOURCE', payload: {} })
    const { start, duration, inPoint, outPoint } = clipOf(placed, placed.selectedClipId!)
    expect([start, duration, inPoint, outPoint]).toEqual(expected)
  })

  test('overwriting keeps what lies outside, with its keyframes at their pictures', () => {
    const edited = run(state({ sourceMarks: { m: { in: 0, out: 2 } }, playheadPosition: 4 }), {
      type: 'OVERWRITE_FROM_SOURCE',
      payload: {},
    })
    expect(layout(edited, 't1')).toMatch(/^X_ovL 3–4, clip_src_v_\S+ 4–6, X_ovR 6–8$/)
    expect(clipOf(edited, 'X_ovR')).toMatchObject({
      inPoint: 3,
      keyframes: { scale: [{ time: 1, value: 9 }] },
    })
  })

  test('overwriting a recording that lasts no whole frames leaves no flash of it', () => {
    const tracks = [track('t1', [clip('X', 0, 4.018), clip('Y', 4.018, 4.018), clip('Z', 8.036, 4)])]
    const uneven = project(tracks, { media: [{ ...film, duration: 4.018 }], sourceMediaId: 'm', fps: 25 })
    const edited = run(uneven, { type: 'OVERWRITE_FROM_SOURCE', payload: { targetTime: 4.018 } })
    expect(layout(edited, 't1')).toMatch(/^X 0–4.018, clip_src_v_\S+ 4.018–8.036, Z 8.036–12.036$/)
  })

  test('inserting moves later clips aside, on sync-locked tracks too', () => {
    const tracks = [
      track('t1', [clip('X', 3, 5), clip('Y', 8, 1)]),
      track('v2', [clip('Z', 9, 1)]),
      track('v3', [clip('W', 9, 1)]),
    ]
    const locked = project(tracks, {
      media: [film],
      sourceMediaId: 'm',
      sourceMarks: { m: { in: 0, out: 2 } },
      trackControls: { v2: { syncLock: true } },
    })
    const edited = run(locked, { type: 'INSERT_FROM_SOURCE', payload: { targetTime: 4 } })
    expect(layout(edited, 't1')).toMatch(/^X_insL 3–4, clip_src_v_\S+ 4–6, X_insR 6–10, Y 10–11$/)
    expect([clipOf(edited, 'Z').start, clipOf(edited, 'W').start]).toEqual([11, 9])
  })
})

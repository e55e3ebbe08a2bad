import { expect, test } from 'vitest'
import type { EditorState, TimelineClip } from '@/common/project'
import { interview } from '../anyInterview/film'
import { clip, clipOf, layout, project, run, track } from '../testing'
import { noFlashActions } from './flashClips'
import { mixerRequestActions } from './mixerRequests'
import { outroLayerActions } from './outro'
import { cutsOnShotsActions } from './seams'

/** A piece of one recording. */
const piece = (
  id: string,
  start: number,
  duration: number,
  inPoint: number,
  more: Partial<TimelineClip> = {},
) =>
  clip(id, start, duration, {
    mediaId: 'm',
    type: 'video',
    path: '/m.mp4',
    inPoint,
    outPoint: inPoint + duration,
    ...more,
  })
const media = [{ id: 'm', name: 'm', type: 'video', duration: 60, path: '/m.mp4' }] as EditorState['media']
const main = (...clips: TimelineClip[]) => ({ ...track('t1', clips), isMainTrack: true })

async function settle(state: EditorState, ...times: number[]) {
  const asked: unknown[] = []
  const { actions, moved, seams } = await cutsOnShotsActions(state, {
    async shotStarts(file, stretch) {
      asked.push([file, stretch])
      return { success: true, times }
    },
  })
  return { after: run(state, ...actions), moved, seams, asked, actions }
}

test('a cut within a take moves onto the shot change beside it, and a title with it', async () => {
  const title = clip('title', 0, 1.9, { type: 'text' })
  const other = clip('later', 1.88, 2, { type: 'sticker' })
  const state = project(
    [
      track('x', [title]),
      track('y', [other]),
      main(piece('a', 0, 1.88, 0), piece('b', 1.88, 2, 1.88), piece('c', 3.88, 1, 9)),
    ],
    { media },
  )
  const { after, moved, asked } = await settle(state, 2, 1.6)
  expect(layout(after, 't1')).toBe('a 0–2, b 2–3.88, c 3.88–4.88')
  expect(clipOf(after, 'a')).toMatchObject({ inPoint: 0, outPoint: 2 })
  expect(clipOf(after, 'b')).toMatchObject({ inPoint: 2, outPoint: 3.88 })
  expect([layout(after, 'x'), layout(after, 'y')]).toEqual(['title 0–2', 'later 2–3.88'])
  expect(moved).toEqual([{ at: 1.88, to: 2 }])
  expect(asked).toEqual([['/m.mp4', { startS: 1.48, durS: 0.8 }]])
})

test.each<[string, TimelineClip, number]>([
  ['a change too far away', piece('b', 2, 2, 2), 2.35],
  ['a hair', piece('b', 2, 2, 2), 2.004],
  ['a piece that would get too short', piece('b', 2, 0.15, 2), 2.08],
  ['a gap in the film', piece('b', 2.03, 2, 2), 2.1],
  ['a jump in the recording', piece('b', 2, 2, 2.3), 2.4],
  ['another recording', piece('b', 2, 2, 2, { mediaId: 'n' }), 2.1],
  ['a lock', piece('b', 2, 2, 2, { locked: true }), 2.1],
  ['another speed', piece('b', 2, 1, 2, { outPoint: 4, speed: { rate: 2 } }), 2.1],
])('%s leaves a cut where it is', async (_, next, time) => {
  const { actions } = await settle(project([main(piece('a', 0, 2, 0), next)], { media }), time)
  expect(actions).toEqual([])
})

test('of three pieces in a row both cuts move', async () => {
  const state = project([main(piece('a', 0, 2, 0), piece('b', 2, 2, 2), piece('c', 4, 2, 4))], { media })
  const { after } = await settle(state, 2.1, 3.9)
  expect(layout(after, 't1')).toBe('a 0–2.1, b 2.1–3.9, c 3.9–6')
})

test.each<[string, TimelineClip[], string]>([
  [
    'between two clips',
    [piece('a', 0, 3, 0), piece('x', 3, 0.1, 9), piece('b', 3.1, 2, 20)],
    'a 0–3.1, b 3.1–5.1',
  ],
  ['at the beginning', [piece('x', 0, 0.15, 9), piece('b', 0.15, 2, 0.1)], 'b 0–2.15'],
  [
    'in a row',
    [piece('a', 0, 1, 0), piece('x', 1, 0.1, 9), piece('y', 1.1, 0.1, 9), piece('b', 1.2, 1, 5)],
    'a 0–1.2, b 1.2–2.2',
  ],
  ['alone', [piece('x', 0, 0.1, 0)], 'x 0–0.1'],
  ['that is locked', [piece('a', 0, 1, 0), piece('x', 1, 0.1, 9, { locked: true })], 'a 0–1, x 1–1.1'],
  ['that is just long enough', [piece('a', 0, 1, 0), piece('x', 1, 0.2, 9)], 'a 0–1, x 1–1.2'],
])('a flash %s goes, and the film keeps its length', (_, clips, expected) => {
  const state = project([main(...clips)], { media })
  const { actions } = noFlashActions(state)
  expect(layout(run(state, ...actions), 't1')).toBe(expected)
})

test.each([
  ['and a neighbour can last longer', 3, 'a 0–3.03, b 3.03–5.03'],
  ['and neither has more to show', 60, 'a 0–3, b 3–5'],
])('black that flashes up between two clips goes, %s', (_, out, expected) => {
  const [before, after] = [piece('a', 0, 3, out - 3), piece('b', 3.03, 2, 0)]
  const state = project([main(before, after)], { media: media.map((item) => ({ ...item, duration: 60 })) })
  const { actions, removed } = noFlashActions(state)
  expect([layout(run(state, ...actions), 't1'), removed.length]).toEqual([expected, 1])
})

test('on other tracks a flash leaves its gap; sounds may be short', () => {
  const sound = { ...track('a', [clip('s', 0, 0.05)]), type: 'audio' as const }
  const state = project([track('v2', [piece('x', 0, 0.19, 0), piece('b', 1, 1, 5)]), sound], { media })
  const { actions, removed } = noFlashActions(state)
  const after = run(state, ...actions)
  expect([layout(after, 'v2'), layout(after, 'a')]).toEqual(['b 1–2', 's 0–0.05'])
  expect(removed).toEqual([{ track: expect.any(String), at: 0, s: 0.19 }])
})

test('the short sounds of a flash go with it, so that those of its neighbour last on in their place', () => {
  const split = { type: 'SPLIT_CLIP', payload: { clipId: 'p1', splitTime: 6.1 } } as const
  const state = run(interview(1), split)
  const after = run(state, ...noFlashActions(state).actions)
  expect(after.tracks).toHaveLength(state.tracks.length)
  expect(layout(after, 't1')).toMatch(/^p0 0–6.1, p1_b 6.1–11,/)
  expect(layout(after, 'recorder')).toMatch(/^p0-recorder 0–6.1, p1-recorder_b 6.1–10,/)
  // The word that is heard before its picture stays whole.
  expect(layout(after, 'camera')).toMatch(/^p0-camera 0–5.4, p1-camera_a 5.4–6.1, p1-camera_b 6.1–11.5,/)
})

test('all layers leave with the last clip', () => {
  const out = { presetId: 'fade', durationMs: 800, delayMs: 0 }
  const animation = { out } as TimelineClip['animation']
  const layers = [clip('long', 8, 4), clip('short', 9, 0.5), clip('early', 8, 1.21), clip('late', 9.98, 1)]
  const state = project([
    ...layers.map((layer, index) => track(`l${index}`, [layer])),
    main(piece('a', 0, 10, 0, { animation })),
  ])
  const { actions } = outroLayerActions(state)
  expect(actions.map(({ payload }) => payload)).toEqual([
    { clipId: 'long', animation: { out: { ...out, delayMs: 2000 } } },
    { clipId: 'short', animation: { out: { ...out, delayMs: -500 } } },
  ])
  expect(outroLayerActions(run(state, ...actions)).actions).toEqual([])
})

test('a plan’s wishes for the mixer find their tracks, or are told', () => {
  const music = { ...track('m', []), name: 'Music', type: 'audio' as const }
  const state = project([main(piece('a', 0, 4, 0)), music, { ...music, name: 'Lied', locked: true }])
  const { actions, missed } = mixerRequestActions({
    state,
    trackRequests: [{ track: ' music', muted: true, volume: 40 }, { track: 'Chor' }],
    duckingRequest: [{}, { musicTrack: 'Chor' }, { dialogTrack: 'Music' }, { musicTrack: 'Lied' }],
  })
  expect(actions.map(({ type }) => type)).toEqual(['UPDATE_TRACK', 'SET_TRACK_VOLUME', 'APPLY_AUDIO_DUCKING'])
  expect(missed).toEqual([
    'Spur [Chor] — kein Track mit diesem Namen auf der Timeline',
    'Auto-Ducking [Chor] [Main Track] — Spur nicht auf der Timeline',
    'Auto-Ducking [Music] [Music] — dort ist niemand zu hören',
    'Auto-Ducking [Lied] — die Spur ist gesperrt',
  ])
})

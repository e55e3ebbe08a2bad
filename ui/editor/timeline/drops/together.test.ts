import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { layout, project } from '@/common/editing/testing'
import type { EditorState } from '@/common/project'
import { clip, track } from '@/common/project/testing'
import { EFFECT_DRAG_KEY } from '@/ui/editor/effects'
import { registerFeatures } from '@/ui/editor/features'
import type { Stage } from '../stage'
import { dropOnLane } from './laneDrop'

const media = ['Anfang', 'Mitte', 'Ende'].map((name, index) => ({
  id: `m${index}`,
  name,
  type: 'video' as const,
  duration: 2.3,
}))

test.each([
  ['the main track', 'v1', 'M 0–5, Anfang 5–7.3, Mitte 7.3–9.6, Ende 9.6–11.9'],
  ['a free track, from where they were dropped', 'v2', 'Anfang 1–3.3, Mitte 3.3–5.6, Ende 5.6–7.9'],
])('chosen media are dropped together on %s, in their order and as one step', (_name, trackId, expected) => {
  const film = project([track('v2', []), track('v1', [clip('M', 0, 5)], { isMainTrack: true })])
  const history = createEditorHistory({ ...film, media } as EditorState)
  const before = history.historyStack.length
  const bringIntoView = vi.fn()
  const stage = {
    editor: { ...history, getState: history.getState, zoom: { bringIntoView } },
  } as unknown as Stage
  const carried: Record<string, string> = { mediaId: 'm1', mediaIds: 'm0 m1 m2' }
  const data = { types: Object.keys(carried), getData: (key: string) => carried[key] ?? '' }
  dropOnLane(stage, data as unknown as DataTransfer, trackId, 1)

  const { tracks, selectedClipIds } = history.getState()
  const clips = tracks.find(({ id }) => id === trackId)!.clips
  const places = clips.map(
    ({ title, id, start, duration }) =>
      `${title || id} ${[start, start + duration].map((time) => Number(time.toFixed(2))).join('–')}`,
  )
  expect(places.join(', ')).toBe(expected)
  expect(selectedClipIds).toHaveLength(3)
  expect(history.historyStack).toHaveLength(before + 1)
  history.undo()
  expect(layout(history.getState(), trackId)).toBe(trackId === 'v1' ? 'M 0–5' : '')
})

test.each([
  [1, ['A', 'B']],
  [11, ['C']],
])('an effect dropped at %d s reaches the clip there, and all that are chosen with it', (time, expected) => {
  const clips = ['A', 'B', 'C'].map((id, i) => clip(id, i * 5, 5))
  const history = createEditorHistory(project([track('v', clips)], { selectedClipIds: ['A', 'B'] }))
  const data = { types: [], getData: (key: string) => (key === EFFECT_DRAG_KEY ? 'vignette' : '') }
  const stage = { editor: history, tracks: () => history.getState().tracks }
  dropOnLane(stage as unknown as Stage, data as unknown as DataTransfer, 'v', time)
  const reached = history.getState().tracks[0]!.clips.filter((one) => one.effectInstances?.length)
  expect(reached.map(({ id }) => id)).toEqual(expected)
})

test('a graphic lands on half seconds while snapping is on, as films do', () => {
  const times: number[] = []
  registerFeatures([{ id: 'graphics', dropOnLane: ({ time }) => times.push(time) > 0 }])
  const data = { types: [], getData: () => '' } as unknown as DataTransfer
  for (const snapping of [true, false]) {
    const editor = { getState: () => project([track('v', [])], { snapping, fps: 25 }) }
    dropOnLane({ editor } as unknown as Stage, data, 'v', 5.04)
  }
  expect(times).toEqual([5, 5.04])
})

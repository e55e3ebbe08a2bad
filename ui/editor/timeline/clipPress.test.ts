import { afterEach, expect, test, vi } from 'vitest'

import { clip, track } from '@/common/project/testing'
import { pressClip, selectClipUnder } from './clipPress'
import { createMarquee, pressLane } from './lanePress'
import type { Stage } from './stage'

afterEach(() => vi.unstubAllGlobals())

test.each([
  [0, 1],
  [2, 0],
])('the razor cuts with the first button only: %s', (button, cuts) => {
  const tracks = [track('v2', [clip('A', 0, 8)])]
  const dispatch = vi.fn()
  const element = {
    dataset: { clipId: 'A', trackId: 'v2' },
    getBoundingClientRect: () => ({ left: 0, right: 800 }),
  }
  const stage = {
    editor: { dispatch, getState: () => ({ toolMode: 'razor', selectedClipIds: [], media: [] }) },
    operations: { onClipSelect: vi.fn() },
    tracks: () => tracks,
    frameAt: () => 4,
  } as unknown as Stage
  const event = { button, clientX: 400, target: { closest: () => element } } as unknown as PointerEvent
  expect(pressClip(stage, event)).toBe(true)
  pressLane(stage, createMarquee(), event)
  expect(dispatch).toHaveBeenCalledTimes(2 * cuts)
})

test.each([
  ['a click selects it alone', 0, ['A', 'B'], 1],
  ['a menu is for all that are selected with it', 2, ['A', 'B'], 0],
  ['a menu of another one selects that', 2, ['B', 'C'], 1],
])('of a clip below the playhead, %s', (_, button, selectedClipIds, selections) => {
  const onClipSelect = vi.fn()
  const element = { dataset: { clipId: 'A' }, closest: () => element }
  vi.stubGlobal('document', { elementsFromPoint: () => [element] })
  const stage = {
    area: { contains: () => true },
    editor: { getState: () => ({ selectedClipIds }) },
    operations: { onClipSelect },
    tracks: () => [track('v2', [clip('A', 0, 8)])],
  } as unknown as Stage
  selectClipUnder(stage, { button } as PointerEvent)
  expect(onClipSelect).toHaveBeenCalledTimes(selections)
})

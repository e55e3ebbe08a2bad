/*
 * Checks what presses, clicks and drags on the timeline change, without a drawn page. Stages and
 * elements are plain objects with just the members that the called code reads, and some tests use
 * a real editor history to look at the resulting selection. Where a drag is followed, a bare
 * EventTarget stands in for window, and the pointer events are sent to it after the press.
 * Animation frames are stubbed and don't run.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { project } from '@/common/editing/testing'
import { clip, track } from '@/common/project/testing'
import type { EditorContextValue } from '@/ui/editor/state'
import { pressClip, selectClipUnder } from './clipPress'
import { HEADER_WIDTH } from './geometry'
import { createMarquee, pressLane } from './lanePress'
import { followPointer } from './pointerDrag'
import { createStage, type Stage } from './stage'

// Otherwise a stubbed window or document would reach into the next test.
afterEach(() => vi.unstubAllGlobals())

test.each([
  [0, 1],
  [2, 0],
])('the razor cuts with the first button only: %s', (button, cuts) => {
  const tracks = [track('v2', [clip('A', 0, 8)])]
  const dispatch = vi.fn()
  // "closest" gives this same element whatever is asked for, so it serves as the clip and as the
  // lane.
  const element = {
    dataset: { clipId: 'A', trackId: 'v2' },
    getBoundingClientRect: () => ({ left: 0, right: 800 }),
  }
  const stage = {
    editor: { dispatch, getState: () => ({ toolMode: 'razor', selectedClipIds: [], media: [] }) },
    operations: { onClipSelect: vi.fn() },
    tracks: () => tracks,
    // Four seconds is the middle of the clip, well away from its edges, so a cut is possible
    // there.
    frameAt: () => 4,
  } as unknown as Stage
  const event = { button, clientX: 400, target: { closest: () => element } } as unknown as PointerEvent
  expect(pressClip(stage, event)).toBe(true)
  // The same event goes to the clip and then to the lane. The clip's press accounts for one
  // dispatch, which leaves one of the two expected for the lane. With button 2 the clip still
  // takes the press, but nothing may be dispatched.
  pressLane(stage, createMarquee(), event)
  expect(dispatch).toHaveBeenCalledTimes(2 * cuts)
})

// The cut at 2.017 lies between the frames at 2 and 2.033. Half a frame is 0.0167 s: 2.00 is just
// too far from the cut and keeps its frame, 2.01 and 2.03 go to the cut, and 2.07 goes to the
// frame at 2.067.
test.each([
  [200, 2],
  [201, 2.017],
  [203, 2.017],
  [207, 2.067],
])('%i px from the beginning, beside a cut between two pictures, is %f s', (x, time) => {
  const film = project([track('t1', [clip('A', 0, 2.017), clip('B', 2.017, 4)])], { fps: 30 })
  const editor = { ...createEditorHistory(film), zoom: { pxPerSec: 100 } }
  const stage = createStage(editor as unknown as EditorContextValue, {})
  stage.area = { scrollLeft: 0, getBoundingClientRect: () => ({ left: 0 }) } as HTMLElement
  // The pointer's place includes the track headers, which lie left of time 0.
  expect(stage.frameAt(HEADER_WIDTH + x)).toBeCloseTo(time, 3)
})

test('a track tool that is pressed in a gap chooses the clips in sight behind it, and not the gap', () => {
  const page = new EventTarget()
  vi.stubGlobal('window', page)
  vi.stubGlobal('cancelAnimationFrame', () => {})
  // The press at 1 s falls before all three clips. The middle one is shy while shyMode is on, so
  // it is out of sight and must not be chosen.
  const clips = [clip('A', 2, 2), clip('hidden', 4, 2, { shy: true }), clip('B', 6, 2)]
  const editor = createEditorHistory(
    project([track('v2', clips)], { toolMode: 'trackSelectForward', shyMode: true }),
  )
  const stage = {
    editor,
    tracks: () => editor.getState().tracks,
    frameAt: () => 1,
    timeAt: () => 1,
    area: { getBoundingClientRect: () => ({ left: 0, top: 0 }) },
  } as unknown as Stage
  const event = { button: 0, pointerId: 1, target: { closest: () => ({ dataset: { trackId: 'v2' } }) } }
  pressLane(stage, createMarquee(), event as unknown as PointerEvent)
  // The gap must not become selected at the release either, so the state is looked at after it.
  page.dispatchEvent(Object.assign(new Event('pointerup'), { pointerId: 1 }))
  expect(editor.getState()).toMatchObject({ selectedClipIds: ['A', 'B'], selectedGap: null })
})

// A is selected beforehand. The frame goes from 300 to 500 px, which is 3 s to 5 s at 100 px per
// second: it meets B at 4 to 6 s and misses A at 0 to 2 s. Shift and Ctrl add B to A, Alt leaves B
// alone.
test.each([
  ['shiftKey', ['A', 'B']],
  ['ctrlKey', ['A', 'B']],
  ['altKey', ['B']],
])('a frame drawn with %s leaves chosen: %j', (key, chosen) => {
  const page = new EventTarget()
  vi.stubGlobal('window', page)
  vi.stubGlobal('cancelAnimationFrame', () => {})
  // The callback is never run, so the selection has to be right by the release without waiting for
  // a frame.
  vi.stubGlobal('requestAnimationFrame', () => 1)
  const clips = [clip('A', 0, 2), clip('B', 4, 2)]
  const history = createEditorHistory(project([track('v2', clips)], { selectedClipIds: ['A'] }))
  const box = { left: 0, top: 0, right: 2000, bottom: 500 }
  const lane = { dataset: { trackId: 'v2' }, getBoundingClientRect: () => box }
  const stage = {
    editor: { ...history, zoom: { pxPerSec: 100 } },
    tracks: () => history.getState().tracks,
    frameAt: () => 3,
    area: { scrollLeft: 0, scrollTop: 0, getBoundingClientRect: () => box, querySelectorAll: () => [lane] },
  } as unknown as Stage
  const press = { button: 0, pointerId: 1, clientX: HEADER_WIDTH + 300, clientY: 10, [key]: true }
  pressLane(stage, createMarquee(), { ...press, target: { closest: () => lane } } as unknown as PointerEvent)
  // The key is set on the press alone; the later events don't carry it.
  const at = { pointerId: 1, clientX: HEADER_WIDTH + 500, clientY: 40 }
  for (const type of ['pointermove', 'pointerup']) page.dispatchEvent(Object.assign(new Event(type), at))
  expect(history.getState().selectedClipIds).toEqual(chosen)
})

// Two pixels are too few for a drag, twenty are enough. As no animation frame runs here, the
// single expected move must come without one, and it holds the last place of the pointer.
test.each([
  ['a click of a hand that trembles moves no volume, marker or work area', 0, 2, []],
  ['a drag follows the pointer to its end', 0, 20, [{ clientX: 120, clientY: 50 }]],
  ['who goes from a right press into the menu drags nothing', 2, 20, []],
])('%s', (_, button, way, moves) => {
  const page = new EventTarget()
  vi.stubGlobal('window', page)
  vi.stubGlobal('requestAnimationFrame', () => 1)
  vi.stubGlobal('cancelAnimationFrame', () => {})
  const move = vi.fn()
  followPointer({ pointerId: 1, button, clientX: 100, clientY: 50 }, { move })
  const at = { pointerId: 1, clientX: 100 + way, clientY: 50 }
  for (const type of ['pointermove', 'pointerup']) page.dispatchEvent(Object.assign(new Event(type), at))
  expect(move.mock.calls.flat()).toEqual(moves)
})

// The third column is what was selected before, the last how often onClipSelect is called. A left
// click selects A although it belongs to a larger selection; a right click leaves that selection
// as it is, unless A isn't part of it.
test.each([
  ['a click selects it alone', 0, ['A', 'B'], 1],
  ['a menu is for all that are selected with it', 2, ['A', 'B'], 0],
  ['a menu of another one selects that', 2, ['B', 'C'], 1],
])('of a clip below the playhead, %s', (_, button, selectedClipIds, selections) => {
  const onClipSelect = vi.fn()
  // The element finds itself as the nearest clip, and the area below claims to contain whatever it
  // is asked about.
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

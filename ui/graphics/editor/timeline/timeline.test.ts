/*
 * Checks the timeline's logic without rendering a component: ruler, zoom, choice, dragging of keys
 * and layers, the list of lines and the menus of a layer. Documents come from the testing `Desk`,
 * which runs real commands, so the expectations cover how commands and view work together. The
 * view store is shared by the tests, so each one that depends on a choice sets it first.
 */
import { expect, test, vi } from 'vitest'
import { childGroups, findComp, findEffectsGroup, type GraphicLayer, keyRefsOf } from '@/common/graphics'
import { Desk, SECOND } from '@/common/graphics/testing'
import { frameToTicks } from '@/common/time'
import type { MenuEntry, MenuItem } from '@/ui/shell/kit'
import type { RunGraphicCommand } from '../editing'
import { graphicViewStore, hideShyLayers } from '../view'
import { dropEffect } from './addEffect'
import { frameDragStepper } from './axis/frameDrag'
import { timeRulerTicks } from './axis/rulerTicks'
import { clampView, ticksOfX, xOfTicks, zoomAt } from './axis/timeView'
import { keyMoveCheck } from './keys/refs'
import { pressKey, pressLayer } from './keys/selection'
import { blendModeEntries, matteEntries, parentEntries } from './layers/choices'
import { stretchForLength } from './layers/LayerTimeBar'
import { dropEdgeAt, indexAfterDrop, timelineLines } from './panel/lines'

const FPS = { num: 30, den: 1 }
/**
 * One picture in ticks, the unit in which the moves below are counted.
 */
const FRAME = frameToTicks(1, FPS)

// At 100 px/s a mark stands every 3 frames, which is 10 px, so two seconds have 21 with both ends.
// At 300 px/s there is room for a name every 6 frames. At 20 px/s the whole range is 40 px wide
// and just the first name fits.
test('the ruler names what there is room for, in whole parts of a second', () => {
  const at = (pxPerSecond: number, fps = FPS) => {
    const ticks = timeRulerTicks([0, 2 * SECOND], pxPerSecond, fps)
    return { labels: ticks.flatMap(({ label }) => label ?? []), count: ticks.length }
  }
  expect(at(100)).toEqual({ labels: ['00:00:00:00', '00:00:01:00', '00:00:02:00'], count: 21 })
  expect(at(300).labels.slice(0, 3)).toEqual(['00:00:00:00', '00:00:00:06', '00:00:00:12'])
  expect(at(20).labels).toEqual(['00:00:00:00'])
  // At this rate 60 frames last 2.002 seconds, so the third name falls just outside the range.
  expect(at(100, { num: 30000, den: 1001 }).labels).toHaveLength(2)
  // A range that runs backwards gives no marks instead of an error.
  expect(timeRulerTicks([SECOND, 0], 100, FPS)).toEqual([])
})

test('zooming keeps the moment under the pointer, and the end never leaves the right edge', () => {
  const view = { pxPerSecond: 100, scrollTicks: 2 * SECOND }
  const near = zoomAt(view, 208, 4)
  expect(ticksOfX(208, near)).toBe(ticksOfX(208, view))
  expect(xOfTicks(ticksOfX(208, near), near)).toBeCloseTo(208)
  // Scrolled far past a film of 10 seconds, the view comes back until the end stands at 408, the
  // width of the lane.
  const end = clampView({ pxPerSecond: 100, scrollTicks: 99 * SECOND }, 10 * SECOND, 408)
  expect(xOfTicks(10 * SECOND, end)).toBeCloseTo(408)
  expect(clampView({ pxPerSecond: 100, scrollTicks: -5 }, SECOND, 408).scrollTicks).toBe(0)
})

test.each([
  ['a click means one of several that are chosen', 1, ['b']],
  ['a drag takes all of them', 40, ['a', 'b']],
])('%s', (_, way, chosen) => {
  // The release is heard on `window`, which a plain event target can stand for here.
  vi.stubGlobal('window', new EventTarget())
  graphicViewStore.set({ selectedLayerIds: ['a', 'b'], selectedKeyIds: ['key'] })
  // "b" is already among the chosen, so the press can't yet narrow the choice. The release decides
  // by its distance: 1 px counts as a click, 40 px as a drag.
  pressLayer('b', { shiftKey: false, ctrlKey: false, metaKey: false, clientX: 10, clientY: 10 })
  window.dispatchEvent(Object.assign(new Event('pointerup'), { clientX: 10 + way, clientY: 10 }))
  expect(graphicViewStore.get()).toMatchObject({ selectedLayerIds: chosen, selectedKeyIds: [] })
  vi.unstubAllGlobals()
})

test('who presses a keyframe has left the points of a path, which would keep Delete for themselves', () => {
  graphicViewStore.set({ editingPath: { layerId: 'a', itemPath: 'masks/m' } })
  pressKey('key', { shiftKey: false, ctrlKey: false, metaKey: false })
  expect(graphicViewStore.get()).toMatchObject({ selectedKeyIds: ['key'], editingPath: null })
})

test('layers that are hidden as shy ones are no longer chosen, and Delete leaves them', () => {
  const desk = new Desk().run('layer.new.null', { layerId: 'a' }).run('layer.new.null', { layerId: 'b' })
  const comp = () => findComp(desk.doc, desk.compId)
  graphicViewStore.set({ selectedLayerIds: ['a', 'b'] })
  desk.run('layer.switch', { layerId: 'a', switch: 'shy', value: true })
  hideShyLayers(comp())
  // Nothing is hidden yet, so a shy layer may stay chosen.
  expect(graphicViewStore.get().selectedLayerIds).toEqual(['a', 'b'])
  hideShyLayers(comp(), true)
  expect(graphicViewStore.get().selectedLayerIds).toEqual(['b'])
  desk.run('layer.switch', { layerId: 'b', switch: 'shy', value: true })
  // Without a second argument the switch stays as it was, which is on by now, and the layer that
  // has just become shy is dropped from the choice.
  hideShyLayers(comp())
  expect(graphicViewStore.get()).toMatchObject({ hideShy: true, selectedLayerIds: [] })
  // Later tests use the same store and would otherwise start with shy layers hidden.
  graphicViewStore.set({ hideShy: false })
})

// A frame is 10 px wide here. `step` takes the whole way since the press and returns just what is
// new: 14 px give one frame, 12 px are still the same frame and give null. The refused step to 31
// px isn't counted, so the next call still returns two frames.
test('a drag goes in whole frames, and a twitch is none', () => {
  const stepper = frameDragStepper({ pxPerSecond: 300, fps: FPS })
  expect(stepper.step(2)).toBeNull()
  expect(stepper.step(14)).toBe(FRAME)
  expect(stepper.step(12)).toBeNull()
  expect(stepper.step(31, () => false)).toBeNull()
  expect(stepper.step(31)).toBe(2 * FRAME)
  expect([stepper.total, stepper.dragging]).toEqual([3 * FRAME, true])
})

test('keys never land on one of the same property that stays, nor before the film', () => {
  const path = 'transform/rotation'
  const desk = new Desk().run('layer.new.null', { layerId: 'a' }).at(0)
  desk.run('prop.toggleAnimated', { layerId: 'a', path })
  for (const t of [1, 2]) desk.run('prop.set', { layerId: 'a', path, value: t, t: t * SECOND })
  const ids = desk.property('a', path).keys.map(({ id }) => id)
  const check = keyMoveCheck(desk, keyRefsOf(desk, ids.slice(0, 2)), FPS)
  // The keys stand at 0, 1 and 2 seconds and the first two move. By one second the second key
  // would hit the third, by two the first would; by half a second both land on free places, and
  // backwards the first would leave the film.
  expect([SECOND, 2 * SECOND, SECOND / 2, -SECOND].map(check)).toEqual([false, false, true, false])
  // When the third key moves along, its old place is free.
  expect(keyMoveCheck(desk, keyRefsOf(desk, ids), FPS)(SECOND)).toBe(true)
})

// Two seconds plus one are 150 percent, minus one 50. Taking away nine would leave less than
// nothing, so one frame remains, as a percentage rounded to nine decimals.
test.each([
  [SECOND, 150],
  [-SECOND, 50],
  [-9 * SECOND, Math.round((FRAME / (2 * SECOND)) * 100e9) / 1e9],
])('a layer of two seconds that grows by %d ticks is stretched to %d percent', (change, stretch) => {
  expect(stretchForLength({ inPoint: 0, outPoint: 2 * SECOND }, change, FRAME)).toBe(stretch)
})

test('lines follow what is open, and a dragged layer lands beside whole layers', () => {
  const desk = new Desk()
  // A new layer goes on top, so making them in reverse order gives a, b, c.
  for (const layerId of ['c', 'b', 'a']) desk.run('layer.new.null', { layerId })
  desk.run('layer.switch', { layerId: 'b', switch: 'shy', value: true })
  expect(timelineLines(desk, true, {}).map(({ layer }) => layer.id)).toEqual(['a', 'c'])
  const lines = timelineLines(desk, false, { a: true })
  expect(lines.filter(({ row }) => row).map(({ layer }) => layer.id)).toEqual(Array(6).fill('a'))
  expect(dropEdgeAt(lines, -10)).toEqual({ layerId: 'a', after: false })
  // Layer "a" takes 30 px and its rows 26 px each, so 60 lies in its second row. Any such row
  // means "after the layer", whichever half is hit.
  expect(dropEdgeAt(lines, 60)).toEqual({ layerId: 'a', after: true })
  expect(dropEdgeAt(lines, 9999)).toEqual({ layerId: 'c', after: true })
  // The first row is a group that holds the other five; folded, it leaves three layers and itself.
  const folded = new Set([lines[1]!.row!.uid])
  expect(timelineLines(desk, false, { a: true }, folded)).toHaveLength(4)
})

// The index counts the layers that stay. For "a" after "c", the three up to the edge lose "a",
// which gives 2. For "b" after itself, "a" and "b" lose "b" and give 1, its old place.
test.each([
  ['a', 'c', true, 2],
  ['a', 'c', false, 1],
  ['c', 'a', false, 0],
  ['c', 'a', true, 1],
  ['b', 'b', true, 1],
  ['b', 'a', true, 1],
  ['ab', 'c', true, 1],
  ['ac', 'b', true, 1],
])('layers %s dropped on %s (after: %s) become number %d', (dragged, layerId, after, index) => {
  expect(indexAfterDrop(['a', 'b', 'c'], [...dragged], { layerId, after })).toBe(index)
})

/** Rows of a timeline with four layers, of which "b" is locked. */
function rowsOf(chosen: string[]) {
  const work = new Desk()
  for (const layerId of ['c', 'b', 'a', 'top']) work.run('layer.new.solid', { layerId, color: '#808080' })
  work.run('layer.switch', { layerId: 'b', switch: 'locked', value: true })
  graphicViewStore.set({ selectedLayerIds: chosen })
  // Counts steps of undo: commands with the same `coalesceKey` share one, and a command without a
  // key gets the current size as a name of its own.
  const steps = new Set<string | undefined>()
  const run: RunGraphicCommand = (id, params, options) => {
    work.run(id, params)
    steps.add(options?.coalesceKey ?? `${steps.size}`)
  }
  const { compId } = work
  const can = (id: string, params?: object) => work.can(id, params)
  return { work, steps, desk: { compId, run, can, getComp: () => findComp(work.doc, compId) } }
}

// The choice counts only if the row's own layer belongs to it. In the first case "b" is left out
// as locked; in the second "a" isn't chosen and is changed alone.
test.each([
  [
    ['a', 'b', 'c'],
    ['a', 'c'],
  ],
  [['b', 'c'], ['a']],
])(
  'with %j chosen, mode, matte, parent and dropped effects of row “a” reach %j, in one step each',
  (chosen, reached) => {
    const { work, steps, desk } = rowsOf(chosen)
    const idsOf = (isMeant: (layer: GraphicLayer) => unknown) =>
      work.layers.flatMap((layer) => (isMeant(layer) ? layer.id : []))
    const choose = (entries: MenuEntry[], label: string) =>
      (
        entries.find(
          (one) => one && typeof one === 'object' && 'label' in one && one.label === label,
        ) as MenuItem
      ).onSelect!()
    choose(blendModeEntries(desk, work.layer('a')), 'Multiplizieren')
    expect(idsOf(({ blendMode }) => blendMode === 'multiply')).toEqual(reached)
    // Answers with the same text whatever type is asked for, which is enough to act as a dragged
    // effect.
    const data = { getData: () => JSON.stringify({ effectId: 'blur' }) } as unknown as DataTransfer
    dropEffect(data, 'a', desk)
    expect(idsOf((layer) => childGroups(findEffectsGroup(layer)).length > 0)).toEqual(reached)
    // The lock keeps "b" from being changed, not from serving as a parent.
    choose(parentEntries(desk, work.layer('a')), work.layer('b').name)
    expect(idsOf(({ parentId }) => parentId === 'b')).toEqual(reached)
    choose(matteEntries(desk, work.layer('a')), 'Alpha')
    // Both take "top" as their matte, even "c", which has "b" directly above it.
    expect(idsOf(({ trackMatte }) => trackMatte?.layerId === 'top')).toEqual(reached)
    expect(steps.size).toBe(4)
  },
)

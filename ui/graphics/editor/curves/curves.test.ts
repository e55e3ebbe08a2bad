/*
 * Checks the graph editor's curves on a real desk: commands set up animated keys, then the model's
 * functions are asked for handles, samples, entries and views. Most tests start from moving(),
 * which gives layer a two position keys two seconds apart. The last one drives a whole drag
 * through window events and reads the outcome from the keys.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { keyRefsOf, propertyValueAt, solveEasing } from '@/common/graphics'
import { Desk, SECOND } from '@/common/graphics/testing'
import { graphEntries } from './model/entries'
import { easeFromHandle, type GraphMode, type HandleSide, handlePoint } from './model/handles'
import { fitView, xOf, yOf, zoomAxis } from './model/plane'
import { presetEases } from './model/presets'
import { speedCurve, valueCurves } from './model/sampling'
import { dragKeys } from './panel/dragKeys'
import type { GraphDesk } from './panel/GraphDesk'

const PATH = 'transform/position'

/** A null that goes from one point to another within two seconds. */
function moving(to = [300, 500]) {
  const desk = new Desk().run('layer.new.null', { layerId: 'a', position: [100, 100] }).at(0)
  // Switching animation on at time 0 makes the first key from the present position; the value set
  // at two seconds then adds the second.
  desk.run('prop.toggleAnimated', { layerId: 'a', path: PATH })
  desk.run('prop.set', { layerId: 'a', path: PATH, value: to, t: 2 * SECOND })
  return desk
}
const keysOf = (desk: Desk) => desk.property('a', PATH).keys
const refsOf = (desk: Desk) =>
  keyRefsOf(
    desk,
    keysOf(desk).map(({ id }) => id),
  )

// One test puts its own window in place, which must not reach the next.
afterEach(() => vi.unstubAllGlobals())

describe('a handle', () => {
  const modes: GraphMode[] = ['value', 'speed']
  const sides: HandleSide[] = ['out', 'in']
  test.each(modes.flatMap((mode) => sides.map((side) => [mode, side] as const)))(
    'stands where a drag (%s, %s) would give the same ease again',
    (mode, side) => {
      const desk = moving()
      // The number at index 1 goes from 100 to 500, evenly 200 a second, so a speed of 180 can't
      // come out by merely following the straight line.
      const ease = { speed: 180, influence: 40 }
      desk.run('keys.setEase', { keyRefs: refsOf(desk), easeIn: ease, easeOut: ease })
      const [a, b] = keysOf(desk)
      const point = handlePoint(a!, b!, side, mode, 1)!
      const again = easeFromHandle(a!, b!, point, side, mode, 1)
      expect(again.speed).toBeCloseTo(ease.speed)
      expect(again.influence).toBeCloseTo(ease.influence)
    },
  )

  test('reaches to the other key and not behind its own, and is missing where nothing changes', () => {
    const [a, b] = keysOf(moving([300, 100])) as [never, never]
    // Nine seconds lie far beyond the second key at two, so the influence stops at 100 percent.
    expect(easeFromHandle(a, b, { x: 9 * SECOND, y: 200 }, 'out', 'value', 0).influence).toBe(100)
    // A pointer before the handle's own key leaves a sliver of influence, more than 0 and less
    // than 1.
    const behind = easeFromHandle(a, b, { x: -SECOND, y: 200 }, 'out', 'value', 0)
    expect(behind.influence).toBeGreaterThan(0)
    expect(behind.influence).toBeLessThan(1)
    // In the speed graph a point below the zero line gives a speed of 0 and no negative one.
    expect(easeFromHandle(a, b, { x: SECOND, y: -50 }, 'in', 'speed', 0).speed).toBe(0)
    // The number at index 1 stays at 100 from key to key, so it has no handle, and a drag there
    // yields no speed.
    expect(handlePoint(a, b, 'out', 'value', 1)).toBeNull()
    expect(easeFromHandle(a, b, { x: SECOND, y: 900 }, 'out', 'value', 1).speed).toBe(0)
  })
})

test('soft keys make an S of the value and a hill of the speed', () => {
  const desk = moving([300, 100])
  desk.run('keys.easyEase', { keyRefs: refsOf(desk), side: 'both' })
  const leaf = desk.property('a', PATH)
  // 41 samples over two seconds lie a twentieth of a second apart, so 0.5, 1 and 1.5 are among
  // them, as the exact comparison below needs.
  const [across] = valueCurves(leaf, [0, 2 * SECOND], 41)
  const value = (seconds: number) => across!.find(([t]) => t === seconds * SECOND)![1]
  expect(value(0.5)).toBeLessThan(150)
  expect(value(1)).toBeCloseTo(200, 1)
  expect(value(1.5)).toBeGreaterThan(250)
  // The range reaches a second past both keys, where the layer rests: the first and last speeds
  // have to be 0.
  const speeds = speedCurve(leaf, [-SECOND, 3 * SECOND], 81).map(([, speed]) => speed)
  expect(speeds[0]).toBe(0)
  expect(speeds.at(-1)).toBe(0)
  // Evenly, 200 pixels in two seconds would be 100 a second; the hill must rise clearly above
  // that.
  expect(Math.max(...speeds)).toBeGreaterThan(120)
})

test('only animated numbers of selected layers have curves', () => {
  const desk = moving().run('layer.new.text', { layerId: 'b' })
  // The content is animated as well, but it is a string and so must be missing from the entries of
  // b.
  desk.run('prop.toggleAnimated', { layerId: 'b', path: 'text/content' })
  desk.run('prop.toggleAnimated', { layerId: 'b', path: 'text/size' })
  const paths = (...ids: string[]) => graphEntries(desk, ids).map(({ path, dims }) => [path, dims])
  expect(paths('a')).toEqual([[PATH, 2]])
  expect(paths('b')).toEqual([['text/size', 1]])
  expect(paths()).toEqual([])
})

test('fitting shows the whole curve, and zooming keeps the place under the pointer', () => {
  const desk = moving()
  const size = { width: 800, height: 300 }
  const view = fitView(graphEntries(desk, ['a']), 'value', size)
  for (const { t, v } of keysOf(desk)) {
    expect(xOf(t, view)).toBeGreaterThanOrEqual(0)
    expect(xOf(t, view)).toBeLessThanOrEqual(size.width)
    for (const part of v as number[]) {
      expect(yOf(part, view)).toBeGreaterThanOrEqual(0)
      expect(yOf(part, view)).toBeLessThanOrEqual(size.height)
    }
  }
  // Enlarging the time axis threefold around the pixel of second 1 must leave that second on the
  // same pixel.
  expect(xOf(SECOND, zoomAxis(view, 0, xOf(SECOND, view), 3))).toBeCloseTo(xOf(SECOND, view))
})

test('a ready-made curve moves the layer exactly as it says', () => {
  const desk = moving([300, 100])
  // The heights −0.2 and 1.3 lie outside 0 to 1, so handles beyond the start and end values are
  // covered too.
  const preset = { outX: 0.4, outY: -0.2, inX: 0.2, inY: 1.3 }
  for (const change of presetEases(desk, refsOf(desk), preset)) desk.run('keys.setEase', change)
  const at = (seconds: number) =>
    (propertyValueAt(desk.property('a', PATH), seconds * SECOND) as number[])[0]!
  // The move lasts two seconds and covers 200 pixels from 100: a share of 0.25 is read at half a
  // second.
  for (const share of [0.1, 0.25, 0.5, 0.8])
    expect(at(share * 2)).toBeCloseTo(100 + 200 * solveEasing([0.4, -0.2, 0.2, 1.3], share))
})

test('a key that is pulled past the beginning of the film stands there, and goes no further', () => {
  const page = new EventTarget()
  vi.stubGlobal('window', page)
  const desk = moving()
  const { id } = keysOf(desk)[1]!
  const entry = graphEntries(desk, ['a'])[0]!
  const view = fitView([entry], 'speed', { width: 800, height: 300 })
  const point = (type: string, clientX: number) => Object.assign(new Event(type), { clientX, clientY: 0 })
  // Commands go straight to the desk and getComp returns that same desk, so each step of the drag
  // sees what the one before it changed.
  const graph = {
    compId: desk.compId,
    fps: { num: 30, den: 1 },
    run: (command: string, params: object) => desk.run(command, params),
    begin: () => ({ key: 'drag', onEnd() {}, end() {} }),
    getComp: () => desk,
  } as unknown as GraphDesk
  const press = { entry, keyId: id, dim: 0, selected: [id], view, isAmongOthers: false }
  dragKeys({ clientX: 800, clientY: 0 }, press, graph)
  page.dispatchEvent(point('pointermove', 700))
  page.dispatchEvent(point('pointerup', -200))
  // The pulled key lands on the one that stood at 0 and replaces it: one key is left, with the id
  // of the pulled one.
  expect(keysOf(desk).map((key) => [key.id, key.t])).toEqual([[id, 0]])
})

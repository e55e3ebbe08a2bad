/*
 * Checks the way from a drawn gesture to layer parameters, and whether a drawing joins the
 * selected shape or gets a layer of its own. The first cases test the plain calculation; the
 * others run real commands on a Desk and look at the resulting layers.
 */
import { expect, test } from 'vitest'
import { contentsOf, drawsBounds, evaluateShapeContents, findComp, type Vec2 } from '@/common/graphics'
import { Desk, SECOND } from '@/common/graphics/testing'
import { graphicViewStore } from '../../view'
import type { Stage } from '../stage'
import { drawnPathParams, drawnShapeParams, type ShapeDragKind } from './drawnShape'
import { finishPath } from './finish'
import { penPath } from './penPath'

// In the second row the drag of -200, -100 is squared to -200, -200, which moves the middle from
// 200, 150 to 200, 100. The third row did not count as moved, so its end is ignored and the
// default size lies around the start.
test.each<[ShapeDragKind, Vec2, Vec2, boolean, boolean, Vec2 | undefined, Vec2]>([
  ['ellipse', [300, 200], [100, 100], true, false, [200, 100], [200, 150]],
  ['ellipse', [300, 200], [100, 100], true, true, [200, 200], [200, 100]],
  ['rect', [100, 100], [101, 101], false, false, [200, 200], [100, 100]],
  ['line', [0, 0], [100, 50], true, false, undefined, [50, 25]],
])('a drawn %s from %j to %j', (tool, start, end, moved, square, size, position) => {
  expect(drawnShapeParams(tool, start, end, { moved, square })).toMatchObject({
    position,
    ...(size && { size }),
  })
})

test('a drawn path lies where it was drawn and turns around its middle', () => {
  const path = penPath(
    [
      { p: [100, 100], t: [0, 80] },
      { p: [500, 100], t: [0, 80] },
      { p: [300, 400], t: [0, 0] },
    ],
    true,
  )
  const desk = new Desk().run('layer.new.shape', { layerId: 'p', ...drawnPathParams(path) })
  // The handles make the curve swing above 100, so the top edge is no use for comparison; the left
  // edge at 100 and the bottom at 400 are set by points.
  const box = drawsBounds(evaluateShapeContents(contentsOf(desk.layer('p'))!, 0))!
  const [x, y] = desk.property('p', 'transform/position').value as [number, number]
  expect([box.x + x, box.y + y + box.h]).toEqual([expect.closeTo(100, 0), expect.closeTo(400, 0)])
  expect([box.x + box.w / 2, box.y + box.h / 2]).toEqual([expect.closeTo(0, 0), expect.closeTo(0, 0)])
})

// The chosen layer ends at two seconds. One layer afterwards means that the path joined it, two
// that it got its own.
test.each([
  ['seen', 1, true, 1],
  ['over', 3, true, 2],
  ['hidden', 1, false, 2],
])('a path joins the chosen shape unless that is not seen: %s', (_, seconds, visible, layers) => {
  const desk = new Desk()
    .run('layer.new.shape', { layerId: 'chosen', shape: { type: 'rect' } })
    .run('layer.timing', { layerId: 'chosen', outPoint: 2 * SECOND })
    .run('layer.switch', { layerId: 'chosen', switch: 'visible', value: visible })
  graphicViewStore.set({ selectedLayerIds: ['chosen'] })
  const { doc, compId } = desk
  // Holds just the fields that finishPath reads, hence the cast below. The methods are bound
  // because they are called without their desk.
  const stage = {
    comp: findComp(doc, compId)!,
    compId,
    time: seconds * SECOND,
    can: desk.can.bind(desk),
    run: desk.run.bind(desk),
  }
  const corners = [
    [0, 0],
    [100, 0],
    [100, 100],
  ] as const
  finishPath(
    stage as unknown as Stage,
    penPath(
      corners.map((p) => ({ p, t: [0, 0] })),
      true,
    ),
    false,
  )
  expect(desk.layers).toHaveLength(layers)
})

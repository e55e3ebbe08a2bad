/*
 * Checks stroke boxes, padded boxes and tapered outlines on simple lines whose results can be
 * worked out by hand. The box tests run real path and stroke items through the evaluation, while
 * the taper test calls the outline functions directly.
 */
import { expect, test } from 'vitest'
import { evaluateShapeContents } from '../evaluate'
import { type GraphicValue, makePropertyGroup } from '../model'
import { polygon } from '../path/vector'
import { makeShapeItem } from '../shapes'
import { cachedDrawBounds, drawsBounds, paddedDrawBounds, taperedStrokeOutline, taperedWidth } from '.'

const stroked = (path: GraphicValue, params: Record<string, GraphicValue>) => {
  const items = [makeShapeItem('path', { params: { path } }), makeShapeItem('stroke', { params })]
  return evaluateShapeContents(makePropertyGroup('contents', '', items), 0)
}
const corner = polygon(
  [
    [0, 0],
    [100, 0],
    [100, 100],
  ],
  false,
)
/**
 * Gives left, top, right and bottom instead of a size, rounded so that small errors don't matter.
 */
const box = (params: Record<string, GraphicValue>) => {
  const { x, y, w, h } = drawsBounds(stroked(corner, { width: 20, ...params }))!
  return [x, y, x + w, y + h].map(Math.round)
}

// Width 20 reaches 10 to each side, so the pointed corner at (100, 0) extends to (110, -10). Caps
// add 10 at the two ends: to the left of the start and below the end.
test.each([
  ['with a pointed corner', {}, [0, -10, 110, 100]],
  ['with caps that stand out', { cap: 'square' }, [-10, -10, 110, 110]],
  ['with round caps', { cap: 'round' }, [-10, -10, 110, 110]],
])('the box around a stroke %s', (_, params, expected) => {
  expect(box(params)).toEqual(expected)
})

test('a sharp corner reaches as far as its tip', () => {
  const spike = polygon(
    [
      [0, 0],
      [100, 5],
      [0, 10],
    ],
    false,
  )
  // The sides meet at so small an angle that the tip lies about 100 beyond the point, some 20
  // times the half width. A limit of 100 lets it stand; a limit of 4 cuts it off.
  const reach = (miterLimit: number) => {
    const { x, w } = drawsBounds(stroked(spike, { width: 10, miterLimit }))!
    return x + w
  }
  expect(reach(100)).toBeGreaterThan(190)
  expect(reach(4)).toBeLessThan(106)
})

test('a picture keeps its size while a shape changes a little, and always holds it', () => {
  const geometry = cachedDrawBounds({ draws: stroked(corner, { width: 20 }) })
  const { x, y, w, h } = paddedDrawBounds(geometry, 5, 2)!
  const { drawn } = geometry
  // The 7 is the feather of 5 and the margin of 2.
  expect(x).toBeLessThanOrEqual(drawn!.x - 7)
  expect(y + h).toBeGreaterThanOrEqual(drawn!.y + drawn!.h + 7)
  expect(w).toBeLessThan(200)
})

test('a tapered stroke is thin at its ends and as wide as it should be in the middle', () => {
  const line = polygon(
    [
      [0, 0],
      [100, 0],
    ],
    false,
  )
  const taper = { startLength: 25, endLength: 25, startWidth: 0, endWidth: 50, ease: 0 }
  const widthAt = taperedWidth({ width: 20, taper })
  const paint = { cap: 'butt', join: 'miter', miterLimit: 4, dashes: [], dashOffset: 0 } as const
  const [outline, ...more] = taperedStrokeOutline(line, widthAt, 0.1, paint)
  const reach = (from: number, to: number) =>
    Math.max(...outline!.vertices.filter(([x]) => x >= from && x <= to).map(([, y]) => Math.abs(y)))
  // Half widths are expected: 0 at the start, 10 in the middle, and 5 at the end, where the width
  // is 50% of 20.
  expect([reach(-1, 0.1), reach(40, 60), reach(99.9, 101), more.length]).toEqual([0, 10, 5, 0])
  const dashes = taperedStrokeOutline(line, widthAt, 0.1, { ...paint, dashes: [20, 10] })
  // The pattern repeats every 30, so strokes begin at 0, 30, 60 and 90, the last one cut short at
  // 100.
  expect(dashes).toHaveLength(4)
})

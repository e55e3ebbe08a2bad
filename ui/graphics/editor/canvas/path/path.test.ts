/*
 * Checks the geometry of path editing on one open curve with three points. Hits and handle drags
 * run through a matrix that scales and shifts, so that mixing up path units and screen pixels
 * would show.
 */
import { describe, expect, test } from 'vitest'
import { type BezierPath, type Mat3, pathSegments, pointAt, type Vec2 } from '@/common/graphics'
import { deletePathVertex, draggedPath, insertPathVertex, nearestPointOnPath, pathEditHit } from './editPath'

const AS_IT_IS: Mat3 = [1, 0, 0, 0, 1, 0, 0, 0, 1]
/**
 * Takes [x, y] to [2x + 10, 2y + 20].
 */
const TWICE: Mat3 = [2, 0, 10, 0, 2, 20, 0, 0, 1]

/**
 * The middle point is smooth, with handles in opposite directions and one twice as long as the
 * other.
 */
const curve: BezierPath = {
  vertices: [
    [0, 0],
    [100, 0],
    [200, 0],
  ],
  inTangents: [
    [0, 0],
    [-30, -10],
    [0, 0],
  ],
  outTangents: [
    [0, 50],
    [60, 20],
    [0, 0],
  ],
  closed: false,
}

test('points are hit before handles, and handles that are none never', () => {
  // Vertex 1 shows at [210, 20], about 2.8 pixels from the press. Below, the out handle of vertex
  // 0 ends at [0, 50] and shows at [10, 120], 1 pixel away.
  expect(pathEditHit(curve, TWICE, [212, 22], 6)).toEqual({ index: 1, part: 'vertex' })
  expect(pathEditHit(curve, TWICE, [10, 121], 6)).toEqual({ index: 0, part: 'out' })
  expect(pathEditHit(curve, TWICE, [300, 300], 6)).toBeNull()
})

describe('a dragged handle', () => {
  const hit = { index: 1, part: 'out' } as const

  test('turns the other one along, which keeps its length', () => {
    // On the path the way is [-60, 80], which takes the out handle from [60, 20] to [0, 100].
    const { inTangents, outTangents } = draggedPath(curve, hit, TWICE, [-120, 160], false)
    expect(outTangents[1]).toEqual([0, 100])
    expect(inTangents[1]).toEqual([expect.closeTo(0, 9), expect.closeTo(-Math.hypot(30, 10), 9)])
  })

  test('leaves it alone with Alt', () => {
    expect(draggedPath(curve, hit, TWICE, [-120, 160], true).inTangents[1]).toEqual([-30, -10])
  })
})

test('a point that is added leaves the curve as it is', () => {
  const at = nearestPointOnPath(curve, [30, 30])!
  const next = insertPathVertex(curve, at.segment, at.t)
  expect(next.vertices).toHaveLength(4)
  const [before] = pathSegments(curve)
  const [first, second] = pathSegments(next)
  // Each half runs over its own 0 to 1. Had the split been at 0.4, u = 0.5 would stand for 0.2 on
  // the old curve in the first half and 0.7 in the second.
  for (const u of [0.2, 0.5, 0.9]) {
    const close = (point: Vec2) => point.map((part) => expect.closeTo(part, 6))
    expect(pointAt(first!, u)).toEqual(close(pointAt(before!, u * at.t)))
    expect(pointAt(second!, u)).toEqual(close(pointAt(before!, at.t + u * (1 - at.t))))
  }
})

test('the last line of a path stays', () => {
  const two = deletePathVertex(curve, 1)
  expect(two.vertices).toEqual([
    [0, 0],
    [200, 0],
  ])
  // Identity matters here, not just equal content: the overlay takes the same object to mean that
  // nothing changed.
  expect(deletePathVertex(two, 0)).toBe(two)
  expect(pathEditHit(two, AS_IT_IS, [0, 0], 6)).toEqual({ index: 0, part: 'vertex' })
})

/*
 * Checks how mask outlines are drawn, morphed, keyed, grown, smoothed and feathered, mostly on the
 * default square and ellipse. Vertices and their handles are in percent of the frame, while path
 * texts and the places along an outline are in pixels. In the shared frame of 200 by 100, x
 * doubles on its way to pixels and y keeps its number, so a mix-up of the two units shows in x.
 */
import { describe, expect, test } from 'vitest'
import type { BezierMask, MaskVertex } from '@/common/project'
import {
  autoSmoothMaskVertices,
  defaultEllipseMaskVertices,
  defaultRectangleMaskVertices,
  expandMaskVertices,
  featherAlong,
  maskPathData,
  maskPointsAt,
  maskVerticesAtTime,
  morphMaskVertices,
  withMoreVertices,
  withVertexNear,
} from '.'

const size = { width: 200, height: 100 }
const square = defaultRectangleMaskVertices()
/**
 * Compares positions only, rounded; handles and feathers are left out.
 */
const places = (vertices: readonly MaskVertex[]) =>
  vertices.map(({ x, y }) => [Number(x.toFixed(2)), Number(y.toFixed(2))])

test('an outline as a path', () => {
  expect(maskPathData([], true, size)).toBe('')
  // One vertex has no side to close, so neither a curve nor a Z follows, though closed is true.
  expect(maskPathData(square.slice(0, 1), true, size)).toBe('M30.00,15.00')
  const path = maskPathData(square, true, size)
  expect([path.match(/C/g)?.length, path.endsWith(' Z')]).toEqual([4, true])
  // An open outline lacks the side that leads back to its start: three curves instead of four.
  expect(maskPathData(square, false, size).match(/C/g)).toHaveLength(3)
})

describe('an outline on its way to another one', () => {
  // Four equal sides share four extra vertices, so each side is halved and (50, 15) comes between
  // the first two corners.
  const more = withMoreVertices(square, 8)
  test('has as many vertices as the richer one, from the start', () => {
    expect(places(more).slice(0, 3)).toEqual([
      [15, 15],
      [50, 15],
      [85, 15],
    ])
    expect(places(morphMaskVertices(square, more, 0))).toEqual(places(more))
  })

  test('does not twist when the other one begins elsewhere', () => {
    // Begins at the opposite corner. If vertices were paired by index alone, all four would meet
    // at (50, 50) halfway.
    const turned = [...square.slice(2), ...square.slice(0, 2)]
    expect(places(morphMaskVertices(square, turned, 0.5))).toEqual(places(square))
  })

  test('keeps its shape until it moves', () => {
    const ellipse = defaultEllipseMaskVertices()
    // 2000 places on an outline of about 340 pixels lie some 0.17 apart, close enough to stand for
    // the curve itself in a test of 0.2 pixels.
    const round = featherAlong(ellipse, size, 2000)
    for (const { x, y } of featherAlong(withMoreVertices(ellipse, 7), size, 24))
      expect(Math.min(...round.map((point) => Math.hypot(x - point.x, y - point.y)))).toBeLessThan(0.2)
  })
})

describe('a mask at a time', () => {
  const moved = square.map((vertex) => ({ ...vertex, x: vertex.x + 10 }))
  const mask = (extra: Partial<BezierMask> = {}): BezierMask => ({
    id: 'm',
    name: 'm',
    vertices: square,
    ...extra,
  })
  const keyframes = {
    vertices: [
      { time: 1, vertices: square },
      { time: 3, vertices: moved },
    ],
  }
  // Only the first vertex's x is compared: 15 in the square, 25 once moved, 20 halfway at time 2.
  // Starting at vertex 1 gives 85; index 7 is beyond the four vertices and is ignored.
  test.each([
    ['stands as drawn', {}, 2, 15],
    ['waits for its first keyframe', { keyframes }, 0, 15],
    ['moves between them', { keyframes }, 2, 20],
    ['stays at the last one', { keyframes }, 9, 25],
    ['begins at another vertex', { firstVertexIndex: 1 }, 0, 85],
    ['keeps its order for a vertex that it lacks', { firstVertexIndex: 7 }, 0, 15],
  ])('%s', (_, extra, time, x) => {
    expect(maskVerticesAtTime(mask(extra), time)[0]!.x).toBeCloseTo(x)
  })

  test('has points of its own softness only where they differ from it', () => {
    // Only the first corner has a feather of its own. At time 1 it takes the mask's 20, so 0.5
    // gives 60 and 1.75 gives 80; at 1 it equals the mask's and is left out.
    const soft = square.with(0, { ...square[0]!, feather: 100 })
    const vertices = [soft, square, soft].map((vertices, time) => ({ time, vertices }))
    const moving = mask({ feather: 20, keyframes: { vertices } })
    expect([0, 0.5, 1, 1.75].map((time) => maskPointsAt(moving, time)[0]!.feather)).toEqual([
      100,
      60,
      undefined,
      80,
    ])
  })
})

test('growing moves each vertex by pixels, whatever the frame’s shape', () => {
  const cross = [
    { x: 60, y: 50 },
    { x: 50, y: 60 },
    { x: 40, y: 50 },
    { x: 50, y: 40 },
  ]
  // Ten pixels are 1 % of the width but 2 % of the height, so x changes by 1 and y by 2.
  expect(places(expandMaskVertices(cross, 10, { width: 1000, height: 500 }))).toEqual([
    [61, 50],
    [50, 62],
    [39, 50],
    [50, 38],
  ])
})

test('smoothing points the handles along the neighbours', () => {
  const [first] = autoSmoothMaskVertices(square)
  // The neighbours (15, 85) and (85, 15) differ by (70, -70). Half of that is shared between two
  // handles in proportion to the sides, which are equal here: 17.5 each.
  expect(first).toMatchObject({ inX: -17.5, inY: 17.5, outX: 17.5, outY: -17.5 })
})

test('feathers blend along the outline', () => {
  const vertices = square.map((vertex, i) => ({ ...vertex, feather: i < 2 ? 0 : 20 }))
  const along = featherAlong(vertices, { width: 100, height: 100 }, 8).map(({ feather }) =>
    Math.round(feather),
  )
  // The eight places fall on the corners and the middles of the sides. The feather changes only
  // along the second side and the last, hence 10 in their middles.
  expect(along).toEqual([0, 0, 0, 10, 20, 20, 20, 10])
})

test('a new vertex lies on the outline and leaves its shape', () => {
  const { vertices: more } = withVertexNear(defaultEllipseMaskVertices(), { x: 80, y: 25 }, size)
  expect(more).toHaveLength(5)
  const round = featherAlong(defaultEllipseMaskVertices(), size, 2000)
  // The new vertex is in percent and the dense outline in pixels, so x is doubled; y is the same
  // number in both.
  const off = (point: MaskVertex) =>
    Math.min(...round.map(({ x, y }) => Math.hypot(point.x * 2 - x, point.y - y)))
  expect(off(more[1]!)).toBeLessThan(0.2)
  expect(Math.hypot(more[1]!.x - 80, more[1]!.y - 25)).toBeLessThan(6)
})

test('a new vertex is as soft as the mask was there', () => {
  const soft = square.with(0, { ...square[0]!, feather: 100 })
  // The place is the middle of the top side, between the corner's own 100 and the mask's 20, which
  // gives 60. Corners without a feather must stay without one.
  const { vertices: more } = withVertexNear(soft, { x: 50, y: 15 }, { ...size, feather: 20 })
  expect(more.map(({ feather }) => feather)).toEqual([100, 60, undefined, undefined, undefined])
})

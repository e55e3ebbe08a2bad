/*
 * Runs the operators through their shared table on small shapes whose results can be worked out by
 * hand. Time and seed are fixed in `run`, so that even the noise repeats. Each result holds one
 * list of paths for each path put in, hence the double indexing.
 */
import { describe, expect, test } from 'vitest'
import type { BezierPath, GraphicValue, Vec2 } from '../model/types'
import { rectPath } from '../path/primitives'
import { pathLength } from '../path/segments'
import { polygon } from '../path/vector'
import { noiseHash, operatorParams, type PathOperatorKind, SHAPE_PATH_OPERATORS, valueNoise1D } from '.'

const run = (kind: PathOperatorKind, params: Record<string, GraphicValue>, ...paths: BezierPath[]) =>
  SHAPE_PATH_OPERATORS[kind](paths, operatorParams(params), { t: 0.3, seed: 0 })

/**
 * Rounds to whole units, so that tiny errors of calculation don't matter.
 */
const boxOf = ({ vertices }: BezierPath) => {
  const xs = vertices.map(([x]) => x)
  const ys = vertices.map(([, y]) => y)
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)].map(Math.round)
}
const reversed = (path: BezierPath) => polygon(path.vertices.toReversed())
const line = (length: number, y = 0): BezierPath =>
  polygon(
    [
      [0, y],
      [length, y],
    ],
    false,
  )
const square = rectPath(100, 100)

describe('offset', () => {
  test('grows a shape whatever its way around, and shrinks a hole in it', () => {
    for (const path of [square, reversed(square)])
      expect(boxOf(run('offset', { amount: 10 }, path)[0]![0]!)).toEqual([-60, -60, 60, 60])
    // The hole reaches from -20 to 20, so growing the shape by 10 must bring it to -10 and 10.
    const [outer, hole] = run('offset', { amount: 10 }, square, rectPath(40, 40))
    expect([boxOf(outer![0]!), boxOf(hole![0]!)]).toEqual([
      [-60, -60, 60, 60],
      [-10, -10, 10, 10],
    ])
  })

  test('lets a shape go that is smaller than what is taken from it', () => {
    // One path went in and none came out, hence a list with one empty list.
    expect(run('offset', { amount: -60 }, square)).toEqual([[]])
    expect(boxOf(run('offset', { amount: -40 }, square)[0]![0]!)).toEqual([-10, -10, 10, 10])
  })

  test('rounds the corners when asked to', () => {
    const [[round]] = run('offset', { amount: 10, join: 'round' }, square) as [BezierPath[]]
    // Folds all four corners onto (50, 50) and measures from there. An arc stays at 10, where a
    // pointed corner would reach 14.14.
    const reach = Math.max(...round!.vertices.map(([x, y]) => Math.hypot(Math.abs(x) - 50, Math.abs(y) - 50)))
    expect(round!.vertices.length).toBeGreaterThan(20)
    expect(reach).toBeCloseTo(10, 5)
  })
})

test('trimming one after the other fills the first path before the next', () => {
  // Half of the joint length of 400 is 200: all 100 of the first line and 100 of the second.
  // Halving each by itself would give 50 and 150.
  const [first, second] = run('trim', { start: 0, end: 50, mode: 'individually' }, line(100), line(300, 9))
  expect([first, second].map((paths) => Math.round(pathLength(paths![0]!)))).toEqual([100, 100])
})

test.each([
  [10, 8],
  [80, 4],
])('corners of a square rounded by %d px make %d points', (radius, count) => {
  // Radius 10 leaves two points at each corner. With 80 the cuts are held to half a side, 50,
  // where neighbouring ones meet, leaving the four middles of the sides.
  const [[path]] = run('roundCorners', { radius }, square) as [BezierPath[]]
  expect(path!.vertices).toHaveLength(count)
  expect(boxOf(path!)).toEqual([-50, -50, 50, 50])
})

test('a short line gets no more ridges than it has room for', () => {
  const [[path]] = run('zigzag', { ridges: 5, size: 1 }, line(1)) as [BezierPath[]]
  expect(path!.vertices.map(([, y]) => y)).toEqual([1, -1, 1, -1, 1])
})

test('twisting turns the farthest point by the whole angle and the centre not at all', () => {
  const triangle = polygon([
    [0, 0],
    [50, 0],
    [100, 0],
  ])
  const [[path]] = run('twist', { angle: 90 }, triangle) as [BezierPath[]]
  const rounded = path!.vertices.map((point) => point.map(Math.round) as unknown as Vec2)
  // The middle point is left out: at half the radius it turns by only 45 degrees.
  expect([rounded[0], rounded[2]]).toEqual([
    [0, 0],
    [0, 100],
  ])
})

test('no operator compares each of very many outlines with all others, nor fails at them', () => {
  let asked = 0
  const watched: BezierPath = {
    ...square,
    // Counts how often the outlines are looked at. All 4000 entries are this one object, so
    // comparing each with all others would ask about 16 million times.
    get closed() {
      asked++
      return true
    },
  }
  run('offset', { amount: 10 }, ...Array(4000).fill(watched))
  expect(asked).toBeLessThan(200_000)
  expect(run('twist', { angle: 90 }, ...Array(40_000).fill(square))).toHaveLength(40_000)
})

describe('wiggling', () => {
  test('is the same each time, and moves everything alike at full correlation', () => {
    expect(run('wiggle', {}, square)).toEqual(run('wiggle', {}, square))
    // Without added detail the points match those of the square one by one, so their moves can be
    // compared by index.
    const [[path]] = run('wiggle', { correlation: 100, detail: 0 }, square) as [BezierPath[]]
    const moves = path!.vertices.map(([x, y], i) =>
      [x - square.vertices[i]![0], y - square.vertices[i]![1]].map((by) => by.toFixed(6)).join(),
    )
    expect(new Set(moves).size).toBe(1)
  })

  test('follows a noise that goes through its own whole steps', () => {
    // At a whole step the blend has a share of 0, so the curve equals the hash exactly.
    expect(valueNoise1D(3, 1, 7)).toBe(noiseHash(3, 1, 7))
    for (let n = -500; n < 500; n++) expect(Math.abs(noiseHash(7, 0, n))).toBeLessThanOrEqual(1)
  })
})

/*
 * Checks the geometry for bending a picture with pins and the grey pictures that trackers compare.
 * The inputs are small enough to work out by hand, and most expectations are exact numbers.
 */
import { describe, expect, it } from 'vitest'
import {
  applyStarchInfluence,
  arapBestRotation,
  createWarpMesh,
  easePinProgress,
  pinVertexTargets,
  rgbaToGray,
  sampleGrayBilinear,
  starchInfluence,
} from '.'

describe('a warp mesh', () => {
  it('covers the picture with triangles that all turn the same way', () => {
    const { vertices, triangles, uvs } = createWarpMesh(100, 50)
    // The counts fit a grid of 11 by 11 vertices, whose 100 cells have two triangles each.
    expect([vertices.length, triangles.length, uvs.length]).toEqual([121, 200, 121])
    // The sign tells which way a triangle turns. Positive areas that add up to 100 × 50 leave no
    // room for a flipped triangle.
    const area = ([a, b, c]: [number, number, number]) => {
      const [p, q, r] = [vertices[a]!, vertices[b]!, vertices[c]!]
      return ((q.y - p.y) * (r.x - p.x) - (q.x - p.x) * (r.y - p.y)) / 2
    }
    expect(triangles.every((triangle) => area(triangle) > 0)).toBe(true)
    expect(triangles.reduce((sum, triangle) => sum + area(triangle), 0)).toBeCloseTo(5000)
  })

  // Stretching must not change the angle found, and a map of zeros, which has no direction, has to
  // give no rotation instead of NaN.
  it.each<[string, [number, number, number, number], [number, number]]>([
    ['rest', [1, 0, 0, 1], [1, 0]],
    ['a quarter turn', [0, -1, 1, 0], [0, 1]],
    ['a stretched quarter turn', [0, -3, 2, 0], [0, 1]],
    ['nothing left', [0, 0, 0, 0], [1, 0]],
  ])('finds the rotation of %s', (_, map, [cos, sin]) => {
    expect(arapBestRotation(...map)).toEqual({ cos, sin })
  })

  it('lets a pin pull its nearest vertex, which keeps its distance from the pin', () => {
    const vertices = [
      { x: 0, y: 0 },
      { x: 10, y: 0 },
    ]
    const pins = [
      { x: 8, y: 1 },
      { x: 1, y: 0, stiffness: 5 },
    ]
    const targets = [
      { x: 20, y: 5 },
      { x: 1, y: 0 },
    ]
    // Vertex 1 lies (2, -1) from the first pin, so the pin's target (20, 5) becomes (22, 4). The
    // entries are expected in the order of the pins, not of the vertices.
    expect([...pinVertexTargets(vertices, pins, targets)]).toEqual([
      [1, { targetX: 22, targetY: 4, weight: 1000 }],
      [0, { targetX: 0, targetY: 0, weight: 100 }],
    ])
  })

  it('is held by starch on its pin, less further away, and not beyond its reach', () => {
    const rest = [0, 160, 320].map((x) => ({ x, y: 0 }))
    const held = starchInfluence(rest, [{ x: 0, y: 0 }])
    expect(held.map(({ influence }) => influence)).toEqual([1, Math.exp(-2), 0])
    const moved = rest.map(({ x }) => ({ x, y: 100 }))
    const ys = applyStarchInfluence(moved, rest, held).map(({ y }) => y)
    // Each point was moved down by 100 and is pulled back by its influence: the middle one, held
    // by about 0.135, ends near 86.5.
    expect(ys).toEqual([0, 100 - 100 * Math.exp(-2), 100])
    expect(applyStarchInfluence(moved, rest, starchInfluence(rest, []))).toEqual(moved)
  })

  // `toString` stands for a name that every plain object inherits: it must count as an unknown
  // easing and run linearly, not be found in a lookup.
  it.each([
    ['ease-in', 0.0625],
    ['ease-out', 0.4375],
    ['ease-in-out', 0.125],
    ['linear', 0.25],
    ['toString', 0.25],
  ])('eases a pin by %s', (easing, expected) => {
    expect(easePinProgress(0.25, easing)).toBe(expected)
  })
})

describe('grey pictures for the trackers', () => {
  // Red, green, blue and white, row by row, become 76, 150, 29 and 255.
  const gray = rgbaToGray([255, 0, 0, 255, 0, 255, 0, 0, 0, 0, 255, 255, 255, 255, 255, 255], 2, 2)

  // A sample needs a right and a lower neighbour, so in a picture two pixels wide x = 1 already
  // gives 0. NaN fails each comparison and gives 0 too.
  it.each([
    ['a pixel', 0, 0, 76],
    ['between four pixels', 0.5, 0.5, (76 + 150 + 29 + 255) / 4],
    ['the last column', 1, 0, 0],
    ['outside', -0.1, 0, 0],
    ['nowhere', Number.NaN, 0, 0],
  ])('read %s', (_, x, y, expected) => {
    expect(sampleGrayBilinear(gray, 2, 2, x, y)).toBe(expected)
  })
})

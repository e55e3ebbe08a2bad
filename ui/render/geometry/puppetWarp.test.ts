/*
 * Bends a 400 by 200 pixel picture with pins given in percent and checks the mesh and the way back
 * from a seen point to its rest place. Most tests start from four corner pins, add or move one,
 * and compare the mesh's rest vertices with its deformed ones by index. The last one leaves the
 * mesh out and checks only how keyframes place a pin in time.
 */
import { describe, expect, test } from 'vitest'
import type { PuppetPin } from '@/common/project'
import { puppetMesh, puppetPinsAtTime, restPlaceAt } from './puppetWarp'

/**
 * One percent is 4 pixels across and 2 down, so the factors 4 and 2 below turn pin places into
 * pixels.
 */
const size = { width: 400, height: 200, time: 0 }
/**
 * Rests and stands at the same place unless the changes move x or y, so an unchanged pin holds its
 * spot.
 */
const pin = (id: string, restX: number, restY: number, changes: Partial<PuppetPin> = {}): PuppetPin => ({
  id,
  type: 'deform',
  restX,
  restY,
  x: restX,
  y: restY,
  ...changes,
})
const corners = [pin('a', 0, 0), pin('b', 100, 0), pin('c', 100, 100), pin('d', 0, 100)]
/**
 * The assertion holds only for three pins or more, since fewer give null.
 */
const meshOf = (pins: PuppetPin[], density?: string) => puppetMesh(pins, { ...size, density })!
const farthest = (a: readonly { x: number; y: number }[], b: readonly { x: number; y: number }[]) =>
  Math.max(...a.map(({ x, y }, i) => Math.hypot(x - b[i]!.x, y - b[i]!.y)))

describe('a picture on pins', () => {
  test('rests where its pins rest, and two pins leave it alone', () => {
    const { vertices, deformed } = meshOf(corners)
    expect(farthest(vertices, deformed)).toBeLessThan(0.01)
    expect(puppetMesh(corners.slice(0, 2), size)).toBeNull()
  })

  test('moves and turns as a whole when all pins do', () => {
    const moved = corners.map((pin) => ({ ...pin, x: pin.x + 10, y: pin.y - 20 }))
    const { vertices, deformed } = meshOf(moved)
    // 10 percent of 400 is 40 pixels, and 20 percent of 200 is 40 as well.
    const expected = vertices.map(({ x, y }) => ({ x: x + 40, y: y - 40 }))
    expect(farthest(expected, deformed)).toBeLessThan(0.05)
    // A quarter turn to the right around the middle.
    const turned = corners.map((pin) => {
      // Turning in percent would skew the picture, as it is wider than high, so the turn is made
      // in pixels from the middle. The pin at 0, 0 becomes -200, -100 and lands at 75, -50
      // percent, which is pixel 300, -100.
      const [x, y] = [pin.x * 4 - 200, pin.y * 2 - 100]
      return { ...pin, x: (200 - y) / 4, y: (100 + x) / 2 }
    })
    const mesh = meshOf(turned)
    const quarter = mesh.vertices.map(({ x, y }) => ({ x: 200 - (y - 100), y: 100 + (x - 200) }))
    expect(farthest(quarter, mesh.deformed)).toBeLessThan(1)
  })

  test.each(['low', 'medium', 'high', 'ultra'])('follows one pin smoothly on a %s mesh', (density) => {
    const { vertices, deformed } = meshOf([...corners, pin('e', 50, 50, { x: 60 })], density)
    // An exact match works because 6, 10, 12 and 18 cells are all even, which puts a vertex in the
    // very middle.
    const middle = vertices.findIndex(({ x, y }) => x === 200 && y === 100)
    expect(deformed[middle]!.x).toBeCloseTo(240, 1)
    expect(deformed[middle]!.y).toBeCloseTo(100, 1)
    // Vertices run row by row, so the last one is the bottom right corner, which a resting pin
    // holds.
    const corner = vertices.length - 1
    expect(deformed[corner]!.x).toBeCloseTo(400, 1)
    const half = vertices.findIndex(({ x, y }) => Math.abs(x - 100) < 40 && y === 100)
    const way = deformed[half]!.x - vertices[half]!.x
    // The pin moves 40 pixels; a vertex about halfway to the edge must follow by a tenth to nine
    // tenths of that.
    expect(way).toBeGreaterThan(4)
    expect(way).toBeLessThan(36)
  })

  test('starch holds what is around it, and a bend pin turns it', () => {
    const pulled = pin('e', 50, 50, { x: 60 })
    const held = meshOf([...corners, pulled, pin('s', 25, 50, { type: 'starch' })], 'high')
    const free = meshOf([...corners, pulled], 'high')
    // The same index serves both meshes, since equal density gives equal vertices. It is the one
    // at 88.9, about 11 pixels from the starch pin.
    const near = held.vertices.findIndex(({ x, y }) => Math.abs(x - 100) < 12 && y === 100)
    const wayOf = ({ deformed, vertices }: typeof held) => deformed[near]!.x - vertices[near]!.x
    expect(wayOf(held)).toBeLessThan(wayOf(free) / 3)
    const bent = meshOf([...corners, pin('e', 50, 50, { type: 'bend', angle: 90 })], 'medium')
    // This is the vertex at 240, 100. Turned by 90 degrees around the middle, it goes to about
    // 200, 140.
    const right = bent.vertices.findIndex(({ x, y }) => x > 200 && y === 100)
    expect(bent.deformed[right]!.x).toBeLessThan(202)
  })

  test.each([
    [22.2, 31.4],
    [50, 50],
    [97, 3],
  ])('a pin at %d, %d takes exactly its own place along', (x, y) => {
    // The first and last of these pins lie inside a cell, so they fail if a pin is merely moved to
    // its nearest vertex.
    const mesh = meshOf([...corners, pin('e', x, y, { x: x + 3, y: y + 5 })])
    const place = restPlaceAt(mesh, { x: (x + 3) * 4, y: (y + 5) * 2 })!
    expect(place.x).toBeCloseTo(x * 4, 1)
    expect(place.y).toBeCloseTo(y * 2, 1)
  })

  test('says which place of the picture is seen at a point', () => {
    const mesh = meshOf([...corners, pin('e', 50, 50, { x: 60 })], 'medium')
    const place = restPlaceAt(mesh, { x: 240, y: 100 })!
    expect(place.x).toBeCloseTo(200, 0)
    expect(place.y).toBeCloseTo(100, 0)
    expect(restPlaceAt(mesh, { x: 900, y: 0 })).toBeNull()
  })
})

test.each([
  [0, 10],
  [1, 10],
  [2, 20],
  [3, 30],
  [9, 30],
])('a pin with keyframes stands at second %d at %d percent', (time, x) => {
  // Out of order on purpose: the pin's keyframes need not be sorted. Before the first and after
  // the last key the pin stays at that key's place.
  const keyframes = [
    { time: 3, x: 30, y: 5 },
    { time: 1, x: 10, y: 5 },
  ]
  expect(puppetPinsAtTime([pin('a', 0, 0, { keyframes })], time)[0]).toMatchObject({ x, y: 5 })
})

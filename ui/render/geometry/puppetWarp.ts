/*
 * Bends a picture's grid mesh so that it follows its pins, and finds which place of the picture is
 * seen at a point afterwards. Pins are first placed in time and turned from percent into pixels,
 * then split by type: deform and bend pins drive the solver, starch pins pull its result back
 * towards rest, and overlap pins only reorder the triangles. The solver prepares its matrix once
 * and then repeats two steps: find how each triangle has turned, and place all vertices to suit
 * those turns and the pins. Rest and deformed vertices share their indices throughout, which is
 * what makes the way back possible.
 */
import { around } from '@/common/easing'
import type { Point, PuppetPin } from '@/common/project'
import {
  applyStarchInfluence,
  arapBestRotation,
  easePinProgress,
  pinVertexTargets,
  starchInfluence,
} from './puppet'
import { createWarpMesh } from './warpMesh'

/**
 * Cells on each side, whatever the picture's shape; any other word, or none, gives 12. The
 * vertices grow with the square: 6 cells make 49, 18 make 361.
 */
const DENSITY_CELLS: Readonly<Record<string, number>> = { low: 6, medium: 10, high: 18 }
const OTHER_CELLS = 12
/** Fewer can't say how a picture bends. */
export const FEWEST_PINS = 3

export const puppetPinsAtTime = (pins: readonly PuppetPin[], time: number): PuppetPin[] =>
  pins.map((pin) => {
    // Sorts a copy, so the keyframes of the project keep their order.
    const keys = (pin.keyframes ?? []).toSorted((a, b) => a.time - b.time)
    const found = around(keys, time)
    if (!found) return pin
    const [from, to, share] = found
    const way = easePinProgress(share, pin.easing)
    // Only the current place moves; the rest place stays, and the difference between the two is
    // what bends the mesh.
    return { ...pin, x: from.x + (to.x - from.x) * way, y: from.y + (to.y - from.y) * way }
  })

type Triangle = readonly [number, number, number]

/** The edges of a triangle with their weights; a flat side counts more than the long one of a right angle. */
const weightedEdges = (vertices: readonly Point[], triangle: Triangle) =>
  [0, 1, 2].map((corner) => {
    // Each side comes with the corner facing it, as that corner's angle sets the weight: 0-1 with
    // 2, 1-2 with 0, 2-0 with 1.
    const [i, j, opposite] = [0, 1, 2].map((step) => triangle[(corner + step) % 3]!) as [
      number,
      number,
      number,
    ]
    const [a, b] = [i, j].map((end) => ({
      x: vertices[end]!.x - vertices[opposite]!.x,
      y: vertices[end]!.y - vertices[opposite]!.y,
    })) as [Point, Point]
    const area = Math.abs(a.x * b.y - a.y * b.x)
    // Dot product over cross product is the cotangent of the facing angle. In a right triangle
    // with equal legs each leg faces 45 degrees and gets 1, while the long side faces 90 and gets
    // 0, raised to 0.01. The floor keeps each weight positive, which the square roots in the
    // solver rely on.
    const cotangent = area > 1e-9 ? (a.x * b.x + a.y * b.y) / area : 0
    return { i, j, weight: Math.max(0.01, cotangent) }
  })

/** Solves for symmetric matrices whose entries lie near the diagonal, as those of grids do. */
function bandSolver(size: number, band: number, entries: Float64Array) {
  const width = band + 1
  // Only the lower half is stored, band + 1 numbers a row with the diagonal last. With a band of
  // 2, row 4 has its diagonal at 14 and column 3 at 13.
  const at = (row: number, column: number) => row * width + column - row + band
  for (let row = 0; row < size; row++)
    for (let column = Math.max(0, row - band); column <= row; column++) {
      // Cholesky factorisation in place: each entry needs those to its left and the finished rows
      // above, so the order of the loops matters. The matrix must be positive definite, or the
      // root gives NaN.
      let sum = entries[at(row, column)]!
      for (let k = Math.max(0, row - band, column - band); k < column; k++)
        sum -= entries[at(row, k)]! * entries[at(column, k)]!
      entries[at(row, column)] = row === column ? Math.sqrt(sum) : sum / entries[at(column, column)]!
    }
  // Solves forwards through the factor, then backwards through its transpose. It overwrites and
  // returns the array it is given but leaves the factor alone, so it can be called again and
  // again.
  return (right: Float64Array) => {
    for (let row = 0; row < size; row++) {
      for (let k = Math.max(0, row - band); k < row; k++) right[row]! -= entries[at(row, k)]! * right[k]!
      right[row]! /= entries[at(row, row)]!
    }
    for (let row = size - 1; row >= 0; row--) {
      for (let k = row + 1; k < Math.min(size, row + band + 1); k++)
        right[row]! -= entries[at(k, row)]! * right[k]!
      right[row]! /= entries[at(row, row)]!
    }
    return right
  }
}

export const middleOf = (points: readonly Point[]): Point => ({
  x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
  y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
})

/** All vertices turned as the pins are on the whole: it saves many rounds where a picture is turned far. */
function turnedLike(vertices: readonly Point[], rest: readonly Point[], targets: readonly Point[]) {
  const [from, to] = [middleOf(rest), middleOf(targets)]
  let [along, across] = [0, 0]
  // Sums of dot and cross products give the best common turn. A pin going from 1, 0 to 0, 1 around
  // the middle adds 0 along and 1 across, a quarter turn. A single pin has no direction, so it
  // only shifts the mesh.
  for (const [i, { x, y }] of rest.entries()) {
    const [ownX, ownY, nowX, nowY] = [x - from.x, y - from.y, targets[i]!.x - to.x, targets[i]!.y - to.y]
    along += ownX * nowX + ownY * nowY
    across += ownX * nowY - ownY * nowX
  }
  const length = Math.hypot(along, across)
  const [cos, sin] = length > 1e-9 ? [along / length, across / length] : [1, 0]
  return vertices.map(({ x, y }) => ({
    x: to.x + (x - from.x) * cos - (y - from.y) * sin,
    y: to.y + (x - from.x) * sin + (y - from.y) * cos,
  }))
}

/**
 * A point as a mix of three vertices whose shares add up to 1. A hold on one vertex names it three
 * times with shares 1, 0, 0.
 */
interface TriangleSpot {
  triangle: Triangle
  /** How much each corner counts there. */
  shares: readonly number[]
}

function triangleAt(vertices: readonly Point[], triangles: readonly Triangle[], { x, y }: Point) {
  // The first match wins, so where triangles overlap their order decides.
  for (const triangle of triangles) {
    const [a, b, c] = triangle.map((v) => vertices[v]!) as [Point, Point, Point]
    const [ux, uy, vx, vy] = [b.x - a.x, b.y - a.y, c.x - a.x, c.y - a.y]
    const area = ux * vy - uy * vx
    if (Math.abs(area) < 1e-9) continue
    // The area keeps its sign, so triangles that were flipped over work too. For corners 0,0, 0,20
    // and 40,0 the point 10,5 gives s and t of 0.25 and shares of 0.5, 0.25, 0.25. The small slack
    // below keeps points on a shared edge from slipping between two triangles.
    const s = ((x - a.x) * vy - (y - a.y) * vx) / area
    const t = ((y - a.y) * ux - (x - a.x) * uy) / area
    if (s >= -1e-9 && t >= -1e-9 && s + t <= 1 + 1e-9) return { triangle, shares: [1 - s - t, s, t] }
  }
  return null
}

const mixed = ({ triangle, shares }: TriangleSpot, vertices: readonly Point[]): Point => ({
  x: triangle.reduce((sum, v, i) => sum + shares[i]! * vertices[v]!.x, 0),
  y: triangle.reduce((sum, v, i) => sum + shares[i]! * vertices[v]!.y, 0),
})

/** What pins hold of a mesh: the very places they are in, and vertices where they lie beside it. */
function holdsOf(
  vertices: readonly Point[],
  triangles: readonly Triangle[],
  pins: readonly (Point & { stiffness?: number; angle?: number })[],
  targets: readonly Point[],
) {
  const holds: (TriangleSpot & { target: Point; weight: number })[] = []
  const vertexHold = (v: number, x: number, y: number, weight: number) =>
    holds.push({ triangle: [v, v, v], shares: [1, 0, 0], target: { x, y }, weight })
  // Relies on createWarpMesh starting with the top left corner, the vertex below it and the one to
  // its right.
  const [corner, below, right] = triangles[0]!.map((v) => vertices[v]!) as [Point, Point, Point]
  const cell = Math.max(below.y - corner.y, right.x - corner.x)
  for (const [i, pin] of pins.entries()) {
    const target = targets[i]!
    const spot = triangleAt(vertices, triangles, pin)
    // No stiffness, or 0, counts as 50 and weighs 1000. Above 5 the weight passes HELD and the pin
    // is exact; a stiffness of 4 weighs 80 and gives way a little.
    if (spot) holds.push({ ...spot, target, weight: (1000 * (pin.stiffness || 50)) / 50 })
    else
      for (const [v, { targetX, targetY, weight }] of pinVertexTargets(vertices, [pin], [target]))
        vertexHold(v, targetX, targetY, weight)
    if (!pin.angle) continue
    const turn = (pin.angle * Math.PI) / 180
    const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
    // An angle needs more than one held point, so the vertices around the pin are turned with it.
    // The reach of 1.1 cells takes in direct neighbours: with cells of 40 by 20 it is 44 pixels,
    // just short of the diagonal one at 44.7.
    for (const [v, vertex] of vertices.entries()) {
      const [x, y] = [vertex.x - pin.x, vertex.y - pin.y]
      if (Math.hypot(x, y) <= cell * 1.1)
        vertexHold(v, target.x + x * cos - y * sin, target.y + x * sin + y * cos, 1000)
    }
  }
  return holds
}

/** From this weight on a vertex stays exactly where its pin puts it. */
const HELD = 100
/**
 * Large beside the edge weights, so the edges hardly shift a held place, yet finite, so held and
 * soft pins go through the same matrix.
 */
const HELD_WEIGHT = 1e7

const MOST_ROUNDS = 10
/** Pixels; less movement than this between two rounds ends them. */
const STILL = 0.01

/** Brings places of a mesh to their targets and lets everything else follow as stiffly as paper would. */
function solvePuppetWarp(
  vertices: readonly Point[],
  rest: readonly (Point & { stiffness?: number; angle?: number })[],
  targets: readonly Point[],
  triangles: readonly Triangle[],
): Point[] {
  if (!rest.length || rest.length !== targets.length) return [...vertices]
  const holds = holdsOf(vertices, triangles, rest, targets)
  const edges = triangles.map((triangle) => weightedEdges(vertices, triangle))
  // The furthest two linked vertices lie apart by index. With 12 columns that is 13, so 169
  // vertices need 169 × 14 numbers instead of 169 × 169.
  const band = Math.max(
    ...triangles.flatMap(([a, b, c]) => [Math.abs(a - b), Math.abs(b - c), Math.abs(a - c)]),
  )
  const size = vertices.length
  const matrix = new Float64Array(size * (band + 1))
  // Must match the layout that bandSolver reads.
  const diagonal = (row: number) => row * (band + 1) + band
  for (const { i, j, weight } of edges.flat()) {
    matrix[diagonal(i)]! += weight
    matrix[diagonal(j)]! += weight
    matrix[diagonal(Math.max(i, j)) - Math.abs(i - j)]! -= weight
  }
  // The matrix and the right side must use the same pull, or places would be drawn to a scaled
  // target.
  const pull = (weight: number) => (weight > HELD ? HELD_WEIGHT : weight)
  for (const { triangle, shares, weight } of holds)
    for (const [i, row] of triangle.entries())
      for (const [j, column] of triangle.entries())
        if (column <= row) matrix[diagonal(row) - row + column]! += pull(weight) * shares[i]! * shares[j]!
  // The matrix depends on the rest mesh and the holds alone, so one factorisation serves all
  // rounds. It overwrites the matrix, so all weights must be in by now.
  const solve = bandSolver(size, band, matrix)

  let deformed: readonly Point[] = turnedLike(vertices, rest, targets)
  for (let round = 0; round <= MOST_ROUNDS; round++) {
    // Made anew each round because solving overwrites both arrays.
    const right = { x: new Float64Array(size), y: new Float64Array(size) }
    for (const { triangle, shares, target, weight } of holds)
      for (const [i, v] of triangle.entries()) {
        right.x[v]! += pull(weight) * shares[i]! * target.x
        right.y[v]! += pull(weight) * shares[i]! * target.y
      }
    for (const sides of edges) {
      const map = [0, 0, 0, 0] as [number, number, number, number]
      const ways = sides.map(({ i, j, weight }) => {
        const own = { x: vertices[i]!.x - vertices[j]!.x, y: vertices[i]!.y - vertices[j]!.y }
        const now = { x: deformed[i]!.x - deformed[j]!.x, y: deformed[i]!.y - deformed[j]!.y }
        map[0] += weight * own.x * now.x
        map[1] += weight * own.x * now.y
        map[2] += weight * own.y * now.x
        map[3] += weight * own.y * now.y
        return { i, j, weight, own }
      })
      // The map is made of rows, the turn that comes of it is the other way round.
      const { cos, sin: back } = arapBestRotation(...map)
      // A quarter turn taking 1,0 to 0,1 and 0,1 to -1,0 gives the map 0, 1, -1, 0 and a sine of
      // -1; turned round it is 1, as it should be.
      const sin = -back
      for (const { i, j, weight, own } of ways) {
        const x = weight * (own.x * cos - own.y * sin)
        const y = weight * (own.x * sin + own.y * cos)
        right.x[i]! += x
        right.x[j]! -= x
        right.y[i]! += y
        right.y[j]! -= y
      }
    }
    const [x, y] = [solve(right.x), solve(right.y)]
    const next = vertices.map((_, v) => ({ x: x[v]!, y: y[v]! }))
    // Measured against the round before, so it has to come ahead of the assignment.
    const moved = Math.max(...next.map((to, v) => Math.hypot(to.x - deformed[v]!.x, to.y - deformed[v]!.y)))
    deformed = next
    if (moved < STILL) break
  }
  return [...deformed]
}

export interface PuppetMesh {
  vertices: readonly Point[]
  deformed: readonly Point[]
  /** Those that lie above come last. */
  triangles: readonly Triangle[]
}

/**
 * Overlap pins deeper than this raise the triangles around them and shallower ones lower them; a
 * pin without a depth counts as 100.
 */
const DEFAULT_DEPTH = 50

/** The picture's mesh as its pins bend it at a time of the clip; nothing while there are too few pins. */
export function puppetMesh(
  pins: readonly PuppetPin[],
  { width, height, density, time }: { width: number; height: number; density?: string; time: number },
): PuppetMesh | null {
  if (pins.length < FEWEST_PINS) return null
  const cells = DENSITY_CELLS[density ?? ''] ?? OTHER_CELLS
  const { vertices, triangles } = createWarpMesh(width, height, cells, cells)
  const inPixels = (x: number, y: number) => ({ x: (x / 100) * width, y: (y / 100) * height })
  // From here on x and y are the rest place in pixels, and target is where the pin stands now. A
  // pin without a rest place rests where it stands and so pulls nothing.
  const placed = puppetPinsAtTime(pins, time).map((pin) => ({
    ...pin,
    ...inPixels(pin.restX ?? pin.x, pin.restY ?? pin.y),
    target: inPixels(pin.x, pin.y),
  }))
  const moving = placed.filter(({ type }) => type === 'deform' || type === 'bend')
  const targets = moving.map(({ target }) => target)
  const bent = solvePuppetWarp(vertices, moving, targets, triangles)
  // Stiffness becomes a share of 1 and extent goes from percent of the width to pixels: the
  // default 5 is 20 pixels on a width of 400.
  const starch = placed
    .filter(({ type }) => type === 'starch')
    .map(({ stiffness = 100, extent = 5, ...pin }) => ({
      ...pin,
      stiffness: stiffness / 100,
      extent: (extent / 100) * width,
    }))
  const deformed = starch.length
    ? applyStarchInfluence(bent, vertices, starchInfluence(vertices, starch))
    : bent
  const overlaps = placed.filter(({ type }) => type === 'overlap')
  if (!overlaps.length) return { vertices, deformed, triangles }
  // Measured on the rest mesh, so bending doesn't change the order. On a width of 400 the reach is
  // 50; a triangle 50 pixels from a pin of depth 100 gets 50 + 0.37 × 50, about 68.
  const depthOf = (triangle: Triangle) => {
    const x = triangle.reduce((sum, v) => sum + vertices[v]!.x, 0) / 3
    const y = triangle.reduce((sum, v) => sum + vertices[v]!.y, 0) / 3
    const reach = width / 8
    // What no pin reaches lies in the middle.
    return overlaps.reduce((depth, pin) => {
      const near = Math.exp(-((Math.hypot(pin.x - x, pin.y - y) / reach) ** 2))
      return depth + near * ((pin.depth ?? 100) - DEFAULT_DEPTH)
    }, DEFAULT_DEPTH)
  }
  const sorted = triangles
    .map((triangle) => ({ triangle, depth: depthOf(triangle) }))
    .toSorted((a, b) => a.depth - b.depth)
  return { vertices, deformed, triangles: sorted.map(({ triangle }) => triangle) }
}

/** Which place of the undeformed picture is seen at a point. */
export function restPlaceAt({ vertices, deformed, triangles }: PuppetMesh, point: Point): Point | null {
  // Goes from the top triangle down, so a fold shows what lies above. The shares found in the
  // deformed triangle then mix its rest corners.
  const found = triangleAt(deformed, triangles.toReversed(), point)
  return found && mixed(found, vertices)
}

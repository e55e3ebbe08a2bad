import type { BezierPath, Vec2 } from '../model/types'
import { add, distance, mix, subtract } from './vector'

/** A cubic Bézier curve: start, two control points, end. */
export type Segment = readonly [Vec2, Vec2, Vec2, Vec2]

const SLICES = 8
// Five points integrate the speed of a cubic over a short slice to about nine digits.
const GAUSS: readonly [at: number, weight: number][] = [
  [0, 0.5688888888888889],
  [-0.5384693101056831, 0.47862867049936647],
  [0.5384693101056831, 0.47862867049936647],
  [-0.906179845938664, 0.23692688505618908],
  [0.906179845938664, 0.23692688505618908],
]

const segmentCount = ({ vertices, closed }: BezierPath): number =>
  vertices.length < 2 ? 0 : vertices.length - (closed ? 0 : 1)

/** The curves of a path, the one that closes it included. */
export function pathSegments(path: BezierPath): Segment[] {
  const { vertices, inTangents, outTangents } = path
  return Array.from({ length: segmentCount(path) }, (_, index): Segment => {
    const next = (index + 1) % vertices.length
    const from = vertices[index]!
    const to = vertices[next]!
    return [from, add(from, outTangents[index]!), add(to, inTangents[next]!), to]
  })
}

export const isStraight = ([from, a, b, to]: Segment): boolean =>
  from[0] === a[0] && from[1] === a[1] && b[0] === to[0] && b[1] === to[1]

export function pointAt([from, a, b, to]: Segment, u: number): Vec2 {
  const v = 1 - u
  const [w0, w1, w2, w3] = [v ** 3, 3 * v * v * u, 3 * v * u * u, u ** 3]
  return [
    w0 * from[0] + w1 * a[0] + w2 * b[0] + w3 * to[0],
    w0 * from[1] + w1 * a[1] + w2 * b[1] + w3 * to[1],
  ]
}

export function derivativeAt([from, a, b, to]: Segment, u: number): Vec2 {
  const v = 1 - u
  const [w0, w1, w2] = [3 * v * v, 6 * v * u, 3 * u * u]
  return [
    w0 * (a[0] - from[0]) + w1 * (b[0] - a[0]) + w2 * (to[0] - b[0]),
    w0 * (a[1] - from[1]) + w1 * (b[1] - a[1]) + w2 * (to[1] - b[1]),
  ]
}

function lengthBetween(segment: Segment, from: number, to: number): number {
  const half = (to - from) / 2
  let sum = 0
  for (const [at, weight] of GAUSS) {
    const [dx, dy] = derivativeAt(segment, from + half * (1 + at))
    sum += weight * Math.sqrt(dx * dx + dy * dy)
  }
  return sum * half
}

/** Length of the curve up to each of its equal slices; the last entry is the whole length. */
export function lengthTable(segment: Segment): number[] {
  const table = [0]
  for (let slice = 0; slice < SLICES; slice++)
    table.push(table[slice]! + lengthBetween(segment, slice / SLICES, (slice + 1) / SLICES))
  return table
}

export const segmentLength = (segment: Segment): number =>
  isStraight(segment) ? distance(segment[0], segment[3]) : lengthTable(segment).at(-1)!

export const pathLength = (path: BezierPath): number =>
  pathSegments(path).reduce((sum, segment) => sum + segmentLength(segment), 0)

export function parameterAtLength(segment: Segment, length: number, table = lengthTable(segment)): number {
  if (length <= 0) return 0
  if (length >= table.at(-1)!) return 1
  let slice = 0
  while (table[slice + 1]! < length) slice++
  let low = slice / SLICES
  let high = (slice + 1) / SLICES
  const start = low
  const wanted = length - table[slice]!
  let u = low + ((high - low) * wanted) / (table[slice + 1]! - table[slice]!)
  for (let round = 0; round < 40; round++) {
    const miss = lengthBetween(segment, start, u) - wanted
    if (Math.abs(miss) < 1e-10) break
    if (miss > 0) high = u
    else low = u
    const speed = Math.hypot(...derivativeAt(segment, u))
    const next = u - miss / speed
    u = next > low && next < high ? next : (low + high) / 2
  }
  return u
}

export function splitSegment([from, a, b, to]: Segment, u: number): [Segment, Segment] {
  const ab = mix(a, b, u)
  const first = mix(from, a, u)
  const last = mix(b, to, u)
  const second = mix(first, ab, u)
  const third = mix(ab, last, u)
  const middle = mix(second, third, u)
  return [
    [from, first, second, middle],
    [middle, third, last, to],
  ]
}

/** The piece of a curve between two lengths; a straight one stays without handles. */
export function segmentPiece(segment: Segment, from: number, to: number): Segment {
  if (isStraight(segment)) {
    const whole = distance(segment[0], segment[3]) || 1
    const start = mix(segment[0], segment[3], from / whole)
    const end = mix(segment[0], segment[3], to / whole)
    return [start, start, end, end]
  }
  const table = lengthTable(segment)
  const begin = parameterAtLength(segment, from, table)
  const finish = parameterAtLength(segment, to, table)
  const [upTo] = splitSegment(segment, finish)
  return finish > 0 ? splitSegment(upTo, begin / finish)[1] : upTo
}

/** Curves that follow each other as one open path. */
export function pathOfSegments(segments: readonly Segment[]): BezierPath {
  const vertices = segments.map(([from]) => from)
  const inTangents = segments.map((_, index): Vec2 => {
    const previous = segments[index - 1]
    return previous ? subtract(previous[2], previous[3]) : [0, 0]
  })
  const outTangents = segments.map(([from, a]) => subtract(a, from))
  const last = segments.at(-1)
  if (last) {
    vertices.push(last[3])
    inTangents.push(subtract(last[2], last[3]))
    outTangents.push([0, 0])
  }
  return { vertices, inTangents, outTangents, closed: false }
}

function flattenInto(points: Vec2[], segment: Segment, tolerance: number, depth: number) {
  const [from, a, b, to] = segment
  // Distance of the control points from where a straight line would have them bounds the error.
  const ux = 3 * a[0] - 2 * from[0] - to[0]
  const uy = 3 * a[1] - 2 * from[1] - to[1]
  const vx = 3 * b[0] - 2 * to[0] - from[0]
  const vy = 3 * b[1] - 2 * to[1] - from[1]
  const error = Math.max(ux * ux, vx * vx) + Math.max(uy * uy, vy * vy)
  if (depth === 0 || error <= 16 * tolerance * tolerance) {
    points.push(to)
    return
  }
  const [left, right] = splitSegment(segment, 0.5)
  flattenInto(points, left, tolerance, depth - 1)
  flattenInto(points, right, tolerance, depth - 1)
}

/** The path as points no farther than the tolerance from the curve; the last point of a closed one is its first. */
export function flattenPath(path: BezierPath, tolerance = 0.25): Vec2[] {
  const first = path.vertices[0]
  if (!first) return []
  const points: Vec2[] = [first]
  for (const segment of pathSegments(path)) {
    if (isStraight(segment)) points.push(segment[3])
    else flattenInto(points, segment, tolerance, 12)
  }
  return points
}

type Change = (points: readonly Vec2[]) => readonly Vec2[]

/** The path with its points changed, and its handles like them or in a way of their own. */
export const withPoints = (path: BezierPath, points: Change, handles = points): BezierPath => ({
  vertices: points(path.vertices),
  inTangents: handles(path.inTangents),
  outTangents: handles(path.outTangents),
  closed: path.closed,
})

/** The same closed path from another of its points on. */
export const startingAt = (path: BezierPath, first: number) =>
  withPoints(path, (points) => [...points.slice(first), ...points.slice(0, first)])

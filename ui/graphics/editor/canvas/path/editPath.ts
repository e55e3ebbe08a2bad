/*
 * Finds what a place on the screen means on a path and builds the changed path for each kind of
 * edit. Vertices are in the path's own space and handles are offsets from their vertex, while hits
 * and drags arrive in screen pixels; the matrix leads from the first to the second. The functions
 * leave their input untouched, and an edit that cannot be made answers with the same object, so
 * that callers can tell by identity that nothing happened.
 */
import {
  type BezierPath,
  type Mat3,
  mat3InvertAffine,
  mat3TransformPoint,
  mat3TransformVector,
  pathSegments,
  pointAt,
  splitSegment,
  type Vec2,
  withPoints,
} from '@/common/graphics'

export interface PathHit {
  index: number
  part: 'vertex' | 'in' | 'out'
}

const NONE: Vec2 = [0, 0]
const distance = (a: Vec2, b: Vec2) => Math.hypot(a[0] - b[0], a[1] - b[1])
const minus = (a: Vec2, b: Vec2): Vec2 => [a[0] - b[0], a[1] - b[1]]
const plus = (a: Vec2, b: Vec2): Vec2 => [a[0] + b[0], a[1] + b[1]]

/**
 * The small tolerance also catches handles that arithmetic has left just beside zero.
 */
export const isZero = ([x, y]: Vec2): boolean => Math.abs(x) < 1e-9 && Math.abs(y) < 1e-9

/** With both handles at every point, also where none was stored. */
export const wholePath = ({ vertices, inTangents, outTangents, closed }: BezierPath): BezierPath => ({
  vertices,
  inTangents: vertices.map((_, index) => inTangents[index] ?? NONE),
  outTangents: vertices.map((_, index) => outTangents[index] ?? NONE),
  closed,
})

/** The point or handle at a place of the screen; points go before handles. */
export function pathEditHit(path: BezierPath, matrix: Mat3, at: Vec2, radius: number): PathHit | null {
  let best: PathHit | null = null
  let least = radius
  const offer = (hit: PathHit, point: Vec2) => {
    const away = distance(mat3TransformPoint(matrix, point), at)
    // The limit shrinks with each find, so the closest one wins. At equal distance the later offer
    // replaces the earlier: of two points in one place, the one with the higher index is taken.
    if (away > least) return
    least = away
    best = hit
  }
  for (const [index, vertex] of path.vertices.entries()) offer({ index, part: 'vertex' }, vertex)
  // A point within reach wins even over a closer handle, say at 5 pixels against 1. Otherwise a
  // short handle could make its point impossible to grab.
  if (best) return best
  for (const [index, vertex] of path.vertices.entries())
    for (const [part, handles] of [
      ['in', path.inTangents],
      ['out', path.outTangents],
    ] as const) {
      const handle = handles[index] ?? NONE
      if (!isZero(handle)) offer({ index, part }, plus(vertex, handle))
    }
  return best
}

const SAMPLES = 64
const ROUNDS = 40

export function nearestPointOnPath(path: BezierPath, to: Vec2) {
  // Stays null for a path without segments. Distances here are in the path's own units, not in
  // pixels.
  let nearest: { segment: number; t: number; dist: number; point: Vec2 } | null = null
  for (const [index, segment] of pathSegments(wholePath(path)).entries()) {
    const away = (t: number) => distance(pointAt(segment, t), to)
    let best = 0
    let least = Infinity
    for (let step = 0; step <= SAMPLES; step++) {
      const dist = away(step / SAMPLES)
      if (dist < least) [best, least] = [step / SAMPLES, dist]
    }
    // A curve can come close to the place more than once, so the samples first pick the stretch,
    // one step to either side of the best. Each round then drops a third of it: a width of 1/32
    // times (2/3)^40 leaves about 3e-9 in t.
    let [low, high] = [Math.max(0, best - 1 / SAMPLES), Math.min(1, best + 1 / SAMPLES)]
    for (let round = 0; round < ROUNDS; round++) {
      const third = (high - low) / 3
      if (away(low + third) < away(high - third)) high -= third
      else low += third
    }
    const t = (low + high) / 2
    const dist = away(t)
    if (!nearest || dist < nearest.dist) nearest = { segment: index, t, dist, point: pointAt(segment, t) }
  }
  return nearest
}

/** A further point on a curve, whose shape stays. */
export function insertPathVertex(path: BezierPath, index: number, t: number): BezierPath {
  const whole = wholePath(path)
  const segment = pathSegments(whole)[index]
  if (!segment) return path
  const [first, second] = splitSegment(segment, Math.min(1, Math.max(0, t)))
  // Wraps round for the closing segment: with 3 vertices and index 2 the neighbour is vertex 0,
  // and the new point goes to the end of the list.
  const next = (index + 1) % whole.vertices.length
  // Both neighbours are changed before anything is spliced in, while the old indices still hold.
  // Their handles get shorter because each now spans only a part of the curve: split at t = 0.5,
  // an out handle of [0, 50] becomes [0, 25].
  const outTangents = whole.outTangents.with(index, minus(first[1], first[0]))
  const inTangents = whole.inTangents.with(next, minus(second[2], second[3]))
  return {
    vertices: whole.vertices.toSpliced(index + 1, 0, first[3]),
    inTangents: inTangents.toSpliced(index + 1, 0, minus(first[2], first[3])),
    outTangents: outTangents.toSpliced(index + 1, 0, minus(second[1], first[3])),
    closed: whole.closed,
  }
}

const FEWEST_VERTICES = 2

/** The same path when it would lose its last line. */
export function deletePathVertex(path: BezierPath, index: number): BezierPath {
  // The index may also be missing here, as the same one is applied to the path of each key.
  if (path.vertices.length <= FEWEST_VERTICES || !path.vertices[index]) return path
  return withPoints(wholePath(path), (points) => points.toSpliced(index, 1))
}

/** The path after a point or handle was dragged by some way on the screen. */
export function draggedPath(
  path: BezierPath,
  { index, part }: PathHit,
  matrix: Mat3,
  way: Vec2,
  breaks: boolean,
): BezierPath {
  const inverse = mat3InvertAffine(matrix)
  if (!inverse) return path
  const whole = wholePath(path)
  // The way is a direction, so only scale and rotation are undone and not the shift. At a scale of
  // 2, a way of [-120, 160] becomes [-60, 80].
  const by = mat3TransformVector(inverse, way)
  if (part === 'vertex')
    return { ...whole, vertices: whole.vertices.with(index, plus(whole.vertices[index]!, by)) }
  const [own, other] =
    part === 'in' ? (['inTangents', 'outTangents'] as const) : (['outTangents', 'inTangents'] as const)
  const handle = plus(whole[own][index]!, by)
  const moved = { ...whole, [own]: whole[own].with(index, handle) }
  // A handle of zero length has no direction to turn the other one to, and would make the share
  // below a division by zero.
  if (breaks || isZero(handle)) return moved
  // A smooth point stays smooth: the other handle turns along and keeps its length.
  const share = Math.hypot(...whole[other][index]!) / Math.hypot(...handle)
  // With a handle of [0, 100] and an opposite one of [-30, -10], about 31.6 long, the share is
  // 0.316 and the opposite becomes [0, -31.6]. An opposite handle of zero stays zero.
  return { ...moved, [other]: whole[other].with(index, [0 - handle[0] * share, 0 - handle[1] * share]) }
}

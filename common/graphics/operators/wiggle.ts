/*
 * Shifts the points of paths by smooth noise that depends on time and on the place along the path.
 * Each usable path is first split into more points, which are then moved and, if asked for, given
 * smooth handles. The length covered so far is carried from path to path, so their order affects
 * the result. A path that is unusable, or whose result is not finite, is returned as it was.
 */
import type { BezierPath, Vec2 } from '../model/types'
import { isStraight, pathSegments, segmentLength, segmentPiece } from '../path/segments'
import { add, subtract, times } from '../path/vector'
import { valueNoise1D } from './noise'
import { isUsable, isWellFormed, type PathOperator } from './types'

const SHORTEST = 0.25
/** Length after which the next value of the noise is reached. */
const NOISE_STEP = 20

interface Node {
  vertex: Vec2
  into: Vec2
  out: Vec2
  /** Length of the path up to here. */
  at: number
}

/** The path with more points, `detail` of them on each 100 px. */
function subdivided(path: BezierPath, detail: number): { nodes: Node[]; length: number } {
  const segments = pathSegments(path)
  const nodes: Node[] = [
    { vertex: path.vertices[0]!, into: path.inTangents[0]!, out: path.outTangents[0]!, at: 0 },
  ]
  let start = 0
  for (const [i, segment] of segments.entries()) {
    const length = segmentLength(segment)
    const wanted = detail > 0 ? Math.max(1, Math.round((length * detail) / 100)) : 1
    // Keeps pieces from getting shorter than SHORTEST: length 1 with detail 1000 wants 10 pieces
    // but gets 4.
    const count = Math.min(wanted, Math.max(1, Math.floor(length / SHORTEST)))
    const next = (i + 1) % path.vertices.length
    for (let n = 0; n < count; n++) {
      const [from, a, b, to] =
        count === 1 ? segment : segmentPiece(segment, (length * n) / count, (length * (n + 1)) / count)
      // Splitting a curve shortens its handles, so the point where this piece begins needs a new
      // one.
      if (!isStraight(segment)) nodes.at(-1)!.out = subtract(a, from)
      const isLast = n === count - 1
      nodes.push({
        vertex: isLast ? path.vertices[next]! : to,
        into: subtract(b, to),
        out: isLast ? path.outTangents[next]! : [0, 0],
        at: start + (length * (n + 1)) / count,
      })
    }
    start += length
  }
  // The last segment of a closed path ends on a second copy of the first point. The copy goes, but
  // its incoming handle is the right one after splitting.
  if (path.closed) nodes[0]!.into = nodes.pop()!.into
  return { nodes, length: start }
}

const isZero = ([x, y]: Vec2) => x === 0 && y === 0

/**
 * Gives handles to points that have none: a sixth of the way between the two neighbours, so
 * neighbours at (0, 0) and (60, 0) give (10, 0) and (-10, 0). Existing handles stay, and so do the
 * outer sides of an open path's ends.
 */
function smoothed(nodes: readonly Node[], closed: boolean): Node[] {
  const last = nodes.length - 1
  const neighbour = (i: number) =>
    nodes[closed ? (i + nodes.length) % nodes.length : Math.min(last, Math.max(0, i))]!.vertex
  return nodes.map((node, i) => {
    const along = times(subtract(neighbour(i + 1), neighbour(i - 1)), 1 / 6)
    const keepsIn = !isZero(node.into) || (!closed && i === 0)
    const keepsOut = !isZero(node.out) || (!closed && i === last)
    return { ...node, into: keepsIn ? node.into : times(along, -1), out: keepsOut ? node.out : along }
  })
}

/** Moves the points of all paths by a noise that runs on from one to the next, and with time. */
export const wiggle: PathOperator = (paths, params, { t, seed: contextSeed }) => {
  const size = params.number('size', 10)
  if (size === 0) return paths.map((path) => [path])
  // A seed that is not a number counts as 0, and the sum is wrapped to a 32-bit integer.
  const seed = (Math.round(params.number('seed', 0)) + (Math.round(contextSeed) || 0)) | 0
  const phase =
    (Number.isFinite(t) ? t : 0) * params.number('wigglesPerSecond', 2) +
    params.number('temporalPhase', 0) / 360
  // At a correlation of 100 this is 0, so all points read the same noise and move together. At 0,
  // with no spatial phase, points 20 apart are one noise step apart.
  const spatial = (1 - params.number('correlation', 50) / 100) * (1 + params.number('spatialPhase', 0) / 360)
  const detail = params.number('detail', 5)
  const isSmooth = params.text('points', 'corner') === 'smooth'
  let before = 0
  return paths.map((path) => {
    if (!isUsable(path)) return [path]
    const { nodes, length } = subdivided(path, detail)
    const moved = nodes.map((node) => {
      const u = phase + ((before + node.at) / NOISE_STEP) * spatial
      if (!Number.isFinite(u)) return node
      const by: Vec2 = [valueNoise1D(seed, 0, u) * size, valueNoise1D(seed, 1, u) * size]
      return { ...node, vertex: add(node.vertex, by) }
    })
    before += length
    // Smoothing comes after the move, because the handles are taken from where the neighbours are
    // now.
    const shown = isSmooth ? smoothed(moved, path.closed) : moved
    const next: BezierPath = {
      vertices: shown.map(({ vertex }) => vertex),
      inTangents: shown.map(({ into }) => into),
      outTangents: shown.map(({ out }) => out),
      closed: path.closed,
    }
    return [isWellFormed(next) ? next : path]
  })
}

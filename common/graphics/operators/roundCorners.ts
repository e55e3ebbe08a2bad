/*
 * Replaces each sharp corner of a path, meaning an inner point whose two tangents are zero, by two
 * points joined with a curve. The cuts are worked out first, then each segment is shortened by the
 * cuts at its ends, and the points are rebuilt from the shortened pieces. Neighbours that coincide
 * afterwards are joined. Cuts are measured along the path, so a corner beside a curved segment
 * works too.
 */
import type { BezierPath, Vec2 } from '../model/types'
import { pathSegments, type Segment, segmentLength, segmentPiece } from '../path/segments'
import { distance, subtract, times } from '../path/vector'
import { endDirection, startDirection } from './direction'
import { each, type PathOperator } from './types'

const CLOSE = 1e-9
const HANDLE = 0.5522847498

interface Node {
  at: Vec2
  into: Vec2
  out: Vec2
}

const isZero = ([x, y]: Vec2) => Math.abs(x) <= CLOSE && Math.abs(y) <= CLOSE

/** Corners that lie on each other after rounding are one. */
function merged(nodes: readonly Node[], closed: boolean): Node[] {
  // Joining drops the handles between the two points, so both must be zero or a curve would be
  // lost.
  const meets = (a: Node, b: Node) => distance(a.at, b.at) < CLOSE && isZero(a.out) && isZero(b.into)
  const kept: Node[] = []
  for (const node of nodes) {
    const last = kept.at(-1)
    if (last && meets(last, node)) kept[kept.length - 1] = { ...last, out: node.out }
    else kept.push(node)
  }
  // In a closed path the last point also neighbours the first. The first keeps its place, so the
  // path still starts there.
  if (closed && kept.length > 1 && meets(kept.at(-1)!, kept[0]!)) {
    const last = kept.pop()!
    kept[0] = { ...kept[0]!, into: last.into }
  }
  return kept
}

function rounded(path: BezierPath, radius: number): BezierPath {
  const { vertices, inTangents, outTangents, closed } = path
  const segments = pathSegments(path)
  const lengths = segments.map(segmentLength)
  // The -1 at the start of an open path finds no segment, which later marks that point as an end.
  const before = (i: number) => (i > 0 ? i - 1 : closed ? segments.length - 1 : -1)
  const cuts = vertices.map((_, i) => {
    const isEnd = !closed && (i === 0 || i === vertices.length - 1)
    if (isEnd || !isZero(inTangents[i]!) || !isZero(outTangents[i]!)) return 0
    // Taking at most half of each neighbour keeps the cuts at both ends of a segment from
    // overlapping: radius 10 between lengths 12 and 30 gives 6.
    const cut = Math.min(radius, lengths[before(i)]! / 2, lengths[i]! / 2)
    return cut > CLOSE ? cut : 0
  })
  if (!cuts.some((cut) => cut > 0)) return path

  const pieces = segments.map((segment, i): Segment => {
    const from = cuts[i]!
    const to = lengths[i]! - cuts[(i + 1) % vertices.length]!
    if (to - from > CLOSE) return segmentPiece(segment, from, to)
    // Nothing is left between the two cuts, so the piece shrinks to the place where the first one
    // ends.
    const [, , , end] = segmentPiece(segment, 0, from)
    return [end, end, end, end]
  })
  const nodes = vertices.flatMap((vertex, i): Node[] => {
    const incoming = pieces[before(i)]
    const outgoing = pieces[i]
    const into = incoming ? subtract(incoming[2], incoming[3]) : inTangents[i]!
    const out = outgoing ? subtract(outgoing[1], outgoing[0]) : outTangents[i]!
    const cut = cuts[i]!
    if (!cut || !incoming || !outgoing) return [{ at: outgoing?.[0] ?? incoming?.[3] ?? vertex, into, out }]
    // A piece that shrank to a point has no direction of its own, so the whole segment is asked
    // instead.
    const arrives = endDirection(incoming) ?? endDirection(segments[before(i)]!) ?? [0, 0]
    const leaves = startDirection(outgoing) ?? startDirection(segments[i]!) ?? [0, 0]
    return [
      { at: incoming[3], into, out: times(arrives, HANDLE * cut) },
      { at: outgoing[0], into: times(leaves, -HANDLE * cut), out },
    ]
  })
  const kept = merged(nodes, closed)
  return {
    vertices: kept.map(({ at }) => at),
    inTangents: kept.map(({ into }) => into),
    outTangents: kept.map(({ out }) => out),
    closed,
  }
}

export const roundCorners: PathOperator = (paths, params) => {
  const radius = params.number('radius', 10)
  return radius > 0 ? each((path) => rounded(path, radius))(paths) : paths.map((path) => [path])
}

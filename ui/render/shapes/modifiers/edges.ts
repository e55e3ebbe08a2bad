/*
 * Reworks the edges and corners of a path: as zigzags, moved sideways, or with rounded corners.
 * `zigZag` goes through the parsed segments directly, while `offsetPath` and `roundCorners` first
 * sort them into outlines with `outlinesOf`, because a corner needs the edges on both its sides.
 * For a closed outline the last edge is therefore the neighbour of the first. Edges shorter than a
 * small limit have no usable direction and are passed over or kept as they are.
 */
import type { Point } from '@/common/project'
import { type PathSegment, pair, parsePathSegments, pointBetween, segmentsToPathData } from '../pathText'
import { curveAt, curvePoints } from './curve'
import { numberOr, type PathModifier } from './types'

const distance = (a: Point, b: Point) => Math.hypot(b.x - a.x, b.y - a.y)

const MOST_RIDGES = 500

/** Replaces every edge by a zigzag line that runs along it, also the one that closes the path. */
export const zigZag: PathModifier = (path, params) => {
  const ridges = Math.min(MOST_RIDGES, Math.max(2, Math.round(numberOr(params, 'ridges', 8))))
  const amplitude = numberOr(params, 'amplitude', 15)
  const segments = parsePathSegments(path).flatMap((segment): PathSegment[] => {
    const { type, points } = segment
    if (type === 'M' || distance(points[0]!, points.at(-1)!) < 0.1) return [segment]
    const to = (share: number, aside: number): PathSegment => {
      const { point, way } = curveAt(points, share)
      // Where a curve has no direction, dividing by 1 leaves the point on the curve instead of
      // giving NaN.
      const length = Math.hypot(way.x, way.y) || 1
      const place = { x: point.x - (way.y / length) * aside, y: point.y + (way.x / length) * aside }
      return { type: 'L', points: [place, place] }
    }
    // A ridge has its peak at the middle of its share and ends on the edge. Two ridges peak at
    // 0.25 and 0.75, on opposite sides, and touch the edge at 0.5 and 1.
    const line = Array.from({ length: ridges }, (_, i) => [
      to((i + 0.5) / ridges, i % 2 ? -amplitude : amplitude),
      to((i + 1) / ridges, 0),
    ]).flat()
    return type === 'Z' ? [...line, segment] : line
  })
  return segmentsToPathData(segments)
}

/** One subpath: its edges in order, and whether the last one leads back to the first. */
interface Outline {
  start: Point
  edges: Point[][]
  closed: boolean
}

function outlinesOf(path: string): Outline[] {
  const outlines: Outline[] = []
  for (const { type, points } of parsePathSegments(path)) {
    const current = outlines.at(-1)
    if (type === 'M' || !current) outlines.push({ start: points.at(-1)!, edges: [], closed: false })
    else if (type !== 'Z') current.edges.push(points)
    else {
      current.closed = true
      // Many paths are already back at their start before Z; an edge without length would spoil
      // the corner there.
      if (distance(points[0]!, points[1]!) > 0.001) current.edges.push(points)
    }
  }
  return outlines
}

/** How far a sharp corner may move, as a multiple of the offset. */
const MITER_LIMIT = 4
const CURVE_STEPS = 16

function offsetPoints(vertices: readonly Point[], closed: boolean, amount: number): Point[] {
  const count = vertices.length
  // Wraps around in a closed outline; in an open one the places before the first and after the
  // last vertex are undefined.
  const at = (i: number): Point | undefined => vertices[closed ? (i + count) % count : i]
  const area = vertices.reduce((sum, { x, y }, i) => {
    const next = vertices[(i + 1) % count]!
    return sum + x * next.y - next.x * y
  }, 0)
  // The sign of the area tells which way the outline runs, and the normals are flipped to match,
  // so a positive amount goes outwards either way. Open lines have no outside and move to one
  // fixed side of their direction.
  const side = closed && count >= 3 && area > 0 ? -1 : 1
  const normal = (from: Point | undefined, to: Point | undefined): Point | null => {
    const length = from && to ? distance(from, to) : 0
    return length < 0.001
      ? null
      : { x: (-side * (to!.y - from!.y)) / length, y: (side * (to!.x - from!.x)) / length }
  }
  return vertices.map((vertex, i) => {
    const before = normal(at(i - 1), vertex)
    const after = normal(vertex, at(i + 1))
    // At the end of an open line, or beside an edge without length, the one normal there is counts
    // for both.
    const first = before ?? after
    const second = after ?? before
    if (!first || !second) return vertex
    const sum = { x: first.x + second.x, y: first.y + second.y }
    const length = Math.hypot(sum.x, sum.y)
    // The edges run back on themselves and their normals cancel out, so there is no direction
    // between them.
    if (length < 1e-8) return { x: vertex.x + first.x * amount, y: vertex.y + first.y * amount }
    const way = { x: sum.x / length, y: sum.y / length }
    const along = first.x * way.x + first.y * way.y
    const limit = MITER_LIMIT * Math.abs(amount)
    // Dividing by the cosine of half the turn keeps both edges at the full offset: 10 at a right
    // angle needs a step of about 14.1. Sharp corners would shoot far out and stop at 40.
    const step = Math.abs(along) < 1e-8 ? amount : Math.max(-limit, Math.min(limit, amount / along))
    return { x: vertex.x + way.x * step, y: vertex.y + way.y * step }
  })
}

/** Moves all edges outwards, or inwards for a negative amount. */
export const offsetPath: PathModifier = (path, params) => {
  const amount = numberOr(params, 'amount', 0)
  if (Math.abs(amount) < 0.1) return path
  const segments = outlinesOf(path).flatMap(({ start, edges, closed }): PathSegment[] => {
    const vertices = [start, ...edges.flatMap((edge) => curvePoints(edge, edge.length > 2 ? CURVE_STEPS : 1))]
    // The start would otherwise be there twice, and its corner would miss the edge on one side.
    if (closed && vertices.length > 1 && distance(start, vertices.at(-1)!) <= 0.001) vertices.pop()
    const moved = vertices.length > 1 ? offsetPoints(vertices, closed, amount) : vertices
    const drawn = moved.map(
      (point, i): PathSegment =>
        i === 0 ? { type: 'M', points: [point] } : { type: 'L', points: [point, point] },
    )
    return closed && moved.length > 1 ? [...drawn, { type: 'Z', points: [] }] : drawn
  })
  return segmentsToPathData(segments)
}

/**
 * The two points must differ; `rounded` makes sure of it by asking `isStraight` first.
 */
const toward = (from: Point, to: Point, length: number) => pointBetween(from, to, length / distance(from, to))

const isStraight = (edge: readonly Point[] | undefined) =>
  edge?.length === 2 && distance(edge[0]!, edge[1]!) >= 0.1

/** Rounds the corners between straight edges; curves stay as they are. */
function rounded({ start, edges, closed }: Outline, radius: number): string {
  const text = (edge: readonly Point[], to: Point) =>
    edge.length > 2
      ? `${edge.length > 3 ? 'C' : 'Q'}${[...edge.slice(1, -1), to].map(pair).join(' ')}`
      : `L${pair(to)}`
  const last = edges.at(-1)
  const corners = closed ? edges.map((edge) => edge[0]!) : [start, ...edges.map((edge) => edge.at(-1)!)]
  // Part `i` draws the edge before corner `i` and then the rounding, so an edge is written once
  // its shortened end is known.
  const parts = corners.map((corner, i) => {
    const before = i > 0 ? edges[i - 1] : closed ? last : undefined
    const after = edges[i]
    const arrive = (point: Point) => (i === 0 ? `M${pair(point)}` : text(edges[i - 1]!, point))
    if (!isStraight(before) || !isStraight(after)) return arrive(corner)
    const [from, to] = [before![0]!, after![1]!]
    // At most half of either edge, so that roundings at both ends fit: with a radius of 20, an
    // edge of 30 gives 15 to each.
    const cut = Math.min(radius, distance(from, corner) / 2, distance(corner, to) / 2)
    return `${arrive(toward(corner, from, cut))} Q${pair(corner)} ${pair(toward(corner, to, cut))}`
  })
  // Z can only draw a straight edge, so a closing curve has to be written out.
  if (closed && last && last.length > 2) parts.push(text(last, last.at(-1)!))
  return [...parts, ...(closed ? ['Z'] : [])].join(' ')
}

export const roundCorners: PathModifier = (path, params) => {
  const radius = numberOr(params, 'radius', 10)
  const outlines = outlinesOf(path)
  const corners = outlines.reduce((sum, { edges, closed }) => sum + edges.length + (closed ? 0 : 1), 0)
  return radius < 0.5 || corners < 3 ? path : outlines.map((outline) => rounded(outline, radius)).join(' ')
}

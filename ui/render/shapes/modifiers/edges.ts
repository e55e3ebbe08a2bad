import type { Point } from '@/common/project'
import {
  endPoints,
  isClosed,
  type PathSegment,
  pair,
  parsePathSegments,
  segmentsToPathData,
} from '../pathText'
import { numberOr, type PathModifier } from './types'

const MOST_RIDGES = 500

/** Replaces every edge by a zigzag line. */
export const zigZag: PathModifier = (path, params) => {
  const ridges = Math.min(MOST_RIDGES, Math.max(2, Math.round(numberOr(params, 'ridges', 8))))
  const amplitude = numberOr(params, 'amplitude', 15)
  const segments = parsePathSegments(path).flatMap((segment): PathSegment[] => {
    const [from, to] = [segment.points[0]!, segment.points.at(-1)!]
    const [dx, dy] = [to.x - from.x, to.y - from.y]
    const length = Math.hypot(dx, dy)
    if (segment.type === 'M' || segment.type === 'Z' || length < 0.1) return [segment]
    const line = (point: Point): PathSegment => ({ type: 'L', points: [from, point] })
    const along = (share: number, aside: number): Point => ({
      x: from.x + dx * share - (dy / length) * aside,
      y: from.y + dy * share + (dx / length) * aside,
    })
    return Array.from({ length: ridges }, (_, i) => [
      line(along((i + 0.5) / ridges, i % 2 ? -amplitude : amplitude)),
      line(along((i + 1) / ridges, 0)),
    ]).flat()
  })
  return segmentsToPathData(segments)
}

const distance = (a: Point, b: Point) => Math.hypot(b.x - a.x, b.y - a.y)
const toward = (from: Point, to: Point, length: number): Point => {
  const share = length / distance(from, to)
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
}

interface Outline {
  vertices: Point[]
  closed: boolean
}

/** Each subpath by its corners; curves become straight edges. */
function outlinesOf(path: string): Outline[] {
  const outlines: Outline[] = []
  for (const { type, points } of parsePathSegments(path)) {
    const current = outlines.at(-1)
    if (type === 'M' || !current) outlines.push({ vertices: [points.at(-1)!], closed: false })
    else if (type === 'Z') current.closed = true
    else current.vertices.push(points.at(-1)!)
  }
  for (const { vertices, closed } of outlines) {
    const [first, last] = [vertices[0]!, vertices.at(-1)!]
    const repeats = Math.abs(first.x - last.x) <= 0.001 && Math.abs(first.y - last.y) <= 0.001
    if (closed && vertices.length > 1 && repeats) vertices.pop()
  }
  return outlines
}

/** How far a sharp corner may move, as a multiple of the offset. */
const MITER_LIMIT = 4

function offsetOutline({ vertices, closed }: Outline, amount: number): Point[] {
  const count = vertices.length
  const at = (i: number): Point | undefined => vertices[closed ? (i + count) % count : i]
  const area = vertices.reduce((sum, { x, y }, i) => {
    const next = vertices[(i + 1) % count]!
    return sum + x * next.y - next.x * y
  }, 0)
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
    const first = before ?? after
    const second = after ?? before
    if (!first || !second) return vertex
    const sum = { x: first.x + second.x, y: first.y + second.y }
    const length = Math.hypot(sum.x, sum.y)
    if (length < 1e-8) return { x: vertex.x + first.x * amount, y: vertex.y + first.y * amount }
    const way = { x: sum.x / length, y: sum.y / length }
    const along = first.x * way.x + first.y * way.y
    const limit = MITER_LIMIT * Math.abs(amount)
    const step = Math.abs(along) < 1e-8 ? amount : Math.max(-limit, Math.min(limit, amount / along))
    return { x: vertex.x + way.x * step, y: vertex.y + way.y * step }
  })
}

/** Moves all edges outwards, or inwards for a negative amount. */
export const offsetPath: PathModifier = (path, params) => {
  const amount = numberOr(params, 'amount', 0)
  if (Math.abs(amount) < 0.1) return path
  const segments = outlinesOf(path).flatMap((outline): PathSegment[] => {
    const moved = outline.vertices.length > 1 ? offsetOutline(outline, amount) : outline.vertices
    const drawn = moved.map(
      (point, i): PathSegment =>
        i === 0 ? { type: 'M', points: [point] } : { type: 'L', points: [point, point] },
    )
    return outline.closed && moved.length > 1 ? [...drawn, { type: 'Z', points: [] }] : drawn
  })
  return segmentsToPathData(segments)
}

/** Rounds every corner where two edges meet. */
function roundOutline(vertices: readonly Point[], closed: boolean, radius: number): string {
  const count = vertices.length
  const parts = vertices.map((vertex, i) => {
    const letter = i === 0 ? 'M' : 'L'
    const [previous, next] = [vertices.at(i - 1)!, vertices[(i + 1) % count]!]
    const [before, after] = [distance(vertex, previous), distance(vertex, next)]
    const isEnd = !closed && (i === 0 || i === count - 1)
    if (isEnd || before < 0.1 || after < 0.1) return letter + pair(vertex)
    const cut = Math.min(radius, before / 2, after / 2)
    return `${letter}${pair(toward(vertex, previous, cut))} Q${pair(vertex)} ${pair(toward(vertex, next, cut))}`
  })
  return [...parts, ...(closed ? ['Z'] : [])].join(' ')
}

export const roundCorners: PathModifier = (path, params) => {
  const radius = numberOr(params, 'radius', 10)
  const segments = parsePathSegments(path)
  if (radius < 0.5 || endPoints(segments).length < 3) return path
  // One outline after the other: joined, they would be tied together by lines.
  const outlines = outlinesOf(path)
  return outlines.length > 1
    ? outlines.map(({ vertices, closed }) => roundOutline(vertices, closed, radius)).join(' ')
    : roundOutline(endPoints(segments), isClosed(segments), radius)
}

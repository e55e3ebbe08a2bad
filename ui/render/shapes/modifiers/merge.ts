/*
 * Combines the subpaths of a path into one shape. For subtracting and intersecting, `outlineOf`
 * flattens them to polygons, cuts their edges wherever they meet, keeps the pieces that have the
 * wanted area on just one side and links these to closed outlines. Excluding needs no cutting and
 * relies on the fill rule; other modes leave the path as it is. Results are cached by mode and
 * path.
 */
import { Lru } from '@/common/basics'
import type { Point } from '@/common/project'
import { NO_PATH } from '../outline'
import { asEvenOdd, pair, parsePathSegments, pointBetween } from '../pathText'
import { splitSubpaths } from '../subpaths'
import { curvePoints } from './curve'
import type { PathModifier } from './types'

const CURVE_POINTS = 24
/** Nobody sees a smaller distance. */
const NEAR = 0.01

const flattenPathToPoints = (path: string): Point[] =>
  parsePathSegments(path).flatMap(({ type, points }) => {
    // Polygons close themselves, as the edge to the first point is taken from the last one.
    if (type === 'Z') return []
    if (type === 'M' || type === 'L') return [points.at(-1)!]
    return curvePoints(points, CURVE_POINTS)
  })

const cross = (a: Point, b: Point) => a.x * b.y - a.y * b.x
const minus = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y })

type Edge = readonly [Point, Point]

const isNear = (a: Point, b: Point) => Math.abs(a.x - b.x) + Math.abs(a.y - b.y) < NEAR

/** An edge in pieces that no other one crosses or ends on. */
function piecesOf([a, b]: Edge, others: readonly Edge[]): Edge[] {
  const way = minus(b, a)
  const beside = ({ x, y }: Point) => way.x * (y - a.y) - way.y * (x - a.x)
  const crossing = others.filter(([from, to]) => {
    // Where along the other edge the endless line through `a` and `b` cuts it, from 0 to 1.
    // Parallel edges, and the edge itself, give NaN or an infinite value and drop out. The small
    // tolerance keeps edges that just end on the line.
    const there = beside(from) / (beside(from) - beside(to))
    return there > -1e-6 && there < 1 + 1e-6
  })
  const cuts = crossing.map(([from, to]) => {
    const other = minus(to, from)
    return cross(minus(from, a), other) / cross(way, other)
  })
  // Cuts at the ends add nothing; cuts at 0.25 and 0.75 make three pieces.
  const shares = [0, ...cuts.filter((share) => share > 0 && share < 1).sort((x, y) => x - y), 1]
  const places = shares.map((share) => pointBetween(a, b, share))
  return places.slice(1).map((place, i) => [places[i]!, place])
}

const isInside = (polygon: readonly Point[], { x, y }: Point) =>
  polygon.reduce((turns, b, i) => {
    const a = polygon.at(i - 1)!
    // Counts edges that pass to the right of the point. Including equality on one side only makes
    // a corner at exactly this height count once, and level edges are out before the division.
    const crosses = a.y <= y !== b.y <= y && a.x + ((y - a.y) / (b.y - a.y)) * (b.x - a.x) > x
    return crosses ? turns + Math.sign(b.y - a.y) : turns
  }, 0) !== 0

/** The outline of all places that count, by the parts in which they lie. */
function outlineOf(subpaths: readonly string[], counts: (isIn: readonly boolean[]) => boolean): string {
  const polygons = subpaths.map(flattenPathToPoints)
  const edges = polygons
    .flatMap((polygon) => polygon.map((point, i): Edge => [polygon.at(i - 1)!, point]))
    .filter(([from, to]) => !isNear(from, to))
  const kept: Edge[] = []
  for (const [from, to] of edges.flatMap((edge) => piecesOf(edge, edges))) {
    const { x, y } = minus(to, from)
    // Scaled by the length of the piece, so the two test places lie `NEAR` from its middle.
    const aside = NEAR / Math.hypot(x, y)
    const [left, right] = [aside, -aside].map((by) => {
      const place = { x: (from.x + to.x) / 2 + y * by, y: (from.y + to.y) / 2 - x * by }
      return counts(polygons.map((polygon) => isInside(polygon, place)))
    })
    // Turned so that the wanted area is on the left; pieces then follow each other from end to
    // start.
    const [start, end] = left ? [from, to] : [to, from]
    // Parts may share an edge.
    if (left !== right && !kept.some((edge) => isNear(edge[0], start) && isNear(edge[1], end)))
      kept.push([start, end])
  }
  const outlines: string[] = []
  while (kept.length > 0) {
    const line = [...kept.pop()!]
    for (;;) {
      const next = kept.findIndex(([start]) => isNear(start, line.at(-1)!))
      if (next < 0) break
      line.push(kept.splice(next, 1)[0]![1])
    }
    // The first point is dropped because a closed line comes back to it at the end.
    outlines.push(`M${line.slice(1).map(pair).join(' L')} Z`)
  }
  return outlines.join(' ') || NO_PATH
}

const MODES: Readonly<Record<string, (subpaths: readonly string[]) => string>> = {
  subtract: (subpaths) =>
    outlineOf(subpaths, ([isInFirst, ...others]) => isInFirst! && !others.includes(true)),
  intersect: (subpaths) => outlineOf(subpaths, (isIn) => !isIn.includes(false)),
  // With the even-odd rule, places covered twice stay empty.
  exclude: (subpaths) => asEvenOdd(subpaths.join(' ')),
}

/** A film shows most of them in many pictures. */
const merged = new Lru<string>(32)

/** Joins the parts of a path to one outline. */
export const mergePaths: PathModifier = (path, { mode }) => {
  const name = String(mode ?? 'add')
  const subpaths = splitSubpaths(path)
  return Object.hasOwn(MODES, name) && subpaths.length > 1
    ? merged.get(`${name} ${path}`, () => MODES[name]!(subpaths))
    : path
}

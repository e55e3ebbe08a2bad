import type { Point } from '@/common/project'
import { NO_PATH } from '../outline'
import { asEvenOdd, pair, parsePathSegments } from '../pathText'
import { splitSubpaths } from '../subpaths'
import { curvePoints } from './curve'
import type { PathModifier } from './types'

const CURVE_POINTS = 24

const flattenPathToPoints = (path: string): Point[] =>
  parsePathSegments(path).flatMap(({ type, points }) => {
    if (type === 'Z') return []
    if (type === 'M' || type === 'L') return [points.at(-1)!]
    return curvePoints(points, CURVE_POINTS)
  })

const cross = (a: Point, b: Point) => a.x * b.y - a.y * b.x
const minus = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y })

const isInsideEdge = (point: Point, from: Point, to: Point) => cross(minus(to, from), minus(point, from)) >= 0

function lineIntersection(a: Point, b: Point, from: Point, to: Point): Point | null {
  const [way, edge] = [minus(b, a), minus(to, from)]
  const across = cross(way, edge)
  if (Math.abs(across) < 1e-10) return null
  const share = cross(minus(from, a), edge) / across
  return { x: a.x + way.x * share, y: a.y + way.y * share }
}

/** The part of a polygon that lies in another one, which turns clockwise on the screen. */
function clipPolygonConvex(polygon: readonly Point[], frame: readonly Point[]): Point[] {
  if (polygon.length < 3 || frame.length < 3) return []
  let kept = [...polygon]
  for (const [i, from] of frame.entries()) {
    const to = frame[(i + 1) % frame.length]!
    kept = kept.flatMap((point, k) => {
      const previous = kept.at(k - 1)!
      const isInside = isInsideEdge(point, from, to)
      const crosses = isInside !== isInsideEdge(previous, from, to)
      const crossing = crosses ? lineIntersection(previous, point, from, to) : null
      return [...(crossing ? [crossing] : []), ...(isInside ? [point] : [])]
    })
    if (kept.length === 0) break
  }
  return kept
}

const polygonToPathData = (polygon: readonly Point[]): string =>
  polygon.length ? `${polygon.map((point, i) => `${i ? 'L' : 'M'}${pair(point)} `).join('')}Z` : NO_PATH

/** The corners of a part, clockwise on the screen. */
function polygonOf(path: string): Point[] {
  const points = flattenPathToPoints(path)
  const area = points.reduce((sum, point, i) => sum + cross(points.at(i - 1)!, point), 0)
  return area < 0 ? points.toReversed() : points
}

const isConvex = (polygon: readonly Point[]) =>
  polygon.every((point, i) => isInsideEdge(polygon[(i + 1) % polygon.length]!, polygon.at(i - 1)!, point))

const sharedBy = (one: readonly Point[], other: readonly Point[]) =>
  isConvex(other) ? clipPolygonConvex(one, other) : clipPolygonConvex(other, one)

/** What a part takes away of another one, without what lies beside it. */
function holeIn(whole: readonly Point[], part: string): string {
  const polygon = polygonOf(part)
  return [whole, polygon].some(isConvex) ? polygonToPathData(sharedBy(whole, polygon)) : part
}

const MODES: Readonly<Record<string, (subpaths: readonly string[]) => string>> = {
  subtract: ([first, ...others]) =>
    asEvenOdd([first, ...others.map((other) => holeIn(polygonOf(first!), other))].join(' ')),
  intersect: (subpaths) => polygonToPathData(subpaths.map(polygonOf).reduce(sharedBy)),
  exclude: (subpaths) => asEvenOdd(subpaths.join(' ')),
}

/** Joins the parts of a path to one outline. */
export const mergePaths: PathModifier = (path, { mode }) => {
  const name = String(mode ?? 'add')
  const subpaths = splitSubpaths(path)
  return Object.hasOwn(MODES, name) && subpaths.length > 1 ? MODES[name]!(subpaths) : path
}

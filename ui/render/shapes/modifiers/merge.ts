import type { Point } from '@/common/project'
import { NO_PATH } from '../outline'
import { asEvenOdd, endPoints, isClosed, pair, parsePathSegments } from '../pathText'
import { splitSubpaths } from '../subpaths'
import { curvePoints } from './curve'
import type { PathModifier } from './types'

const CURVE_POINTS = 8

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

/** The same outline the other way round; curves become straight. */
function reversePathPolyline(path: string): string {
  const segments = parsePathSegments(path)
  if (segments.length < 2) return path
  const points = endPoints(segments).toReversed()
  const drawn = points.map((point, i) => `${i ? 'L' : 'M'}${pair(point)}`)
  return [...drawn, ...(isClosed(segments) ? ['Z'] : [])].join(' ')
}

function intersection(subpaths: readonly string[]): string {
  const [first, ...others] = subpaths.map(flattenPathToPoints)
  let common = first!
  for (const other of others) {
    common = clipPolygonConvex(common, other)
    if (common.length < 3) return NO_PATH
  }
  return polygonToPathData(common)
}

const MODES: Readonly<Record<string, (subpaths: readonly string[]) => string>> = {
  subtract: ([first, ...others]) => [first, ...others.map(reversePathPolyline)].join(' '),
  intersect: intersection,
  exclude: (subpaths) =>
    asEvenOdd(subpaths.map((path, i) => (i % 2 ? reversePathPolyline(path) : path)).join(' ')),
}

/** Joins the parts of a path to one outline. */
export const mergePaths: PathModifier = (path, { mode }) => {
  const name = String(mode ?? 'add')
  const subpaths = splitSubpaths(path)
  return Object.hasOwn(MODES, name) && subpaths.length > 1 ? MODES[name]!(subpaths) : path
}

/*
 * Bends the sides of a path around a centre. `puckerBloat` moves corners and handles in opposite
 * directions, while `twist` turns points by an angle that grows with their distance. Both parse
 * the path, work on its segments and write it out again, and both return the path as it is when
 * the change would be too small to matter. Straight sides are turned into curves first, since a
 * line has no points between its ends that could move.
 */
import { isRecord } from '@/common/basics'
import type { Point } from '@/common/project'
import { type PathSegment, parsePathSegments, segmentsToPathData } from '../pathText'
import { curvePieces } from './curve'
import { centreOf, mapPoints, numberOr, type PathModifier } from './types'

/** A line or curve as a cubic one; the handles of a line lie on its ends. */
function asCubic({ type, points }: PathSegment): [Point, Point, Point, Point] {
  const [from, to] = [points[0]!, points.at(-1)!]
  if (type === 'C') return points as [Point, Point, Point, Point]
  if (type !== 'Q') return [from, from, to, to]
  const control = points[1]!
  // The same curve as a cubic has its handles two thirds of the way from the ends to the control
  // point: an end at 0 and a control at 30 give 20.
  const handle = ({ x, y }: Point) => ({ x: (x + 2 * control.x) / 3, y: (y + 2 * control.y) / 3 })
  return [from, handle(from), handle(to), to]
}

/** Draws the corners to the middle and the handles between them out, or for negative amounts the other way. */
export const puckerBloat: PathModifier = (path, params) => {
  const share = numberOr(params, 'amount', 0) / 100
  if (Math.abs(share) < 0.01) return path
  const segments = parsePathSegments(path)
  // Handles are left out, and so is the closing segment, which leads back to a corner already in
  // the list.
  const corners = segments.filter(({ type }) => type !== 'Z').map(({ points }) => points.at(-1)!)
  const centre = centreOf([{ type: 'M', points: corners }])
  // Scales the distance from the centre by 1 + `by`. With an amount of 20, a corner at 100 goes to
  // 80 and a line's handle on that corner to 120, which makes the side bulge.
  const moved = ({ x, y }: Point, by: number): Point => ({
    x: x + (x - centre.x) * by,
    y: y + (y - centre.y) * by,
  })
  return segmentsToPathData(
    segments.flatMap((segment): PathSegment[] => {
      if (segment.type === 'M') return [{ type: 'M', points: [moved(segment.points[0]!, -share)] }]
      const [from, a, b, to] = asCubic(segment)
      const isEmpty = Math.hypot(to.x - from.x, to.y - from.y) < 0.001 && segment.type === 'Z'
      const curve: PathSegment = {
        type: 'C',
        points: [moved(from, -share), moved(a, share), moved(b, share), moved(to, -share)],
      }
      // The closing side needs a curve of its own, as Z alone would draw it straight.
      return [...(isEmpty ? [] : [curve]), ...(segment.type === 'Z' ? [segment] : [])]
    }),
  )
}

function twistCentre(segments: readonly PathSegment[], chosen: unknown) {
  const centre = centreOf(segments)
  if (typeof chosen === 'number') {
    const heights = segments.flatMap(({ points }) => points.map(({ y }) => y))
    const top = heights.reduce((least, y) => Math.min(least, y), Infinity)
    const bottom = heights.reduce((most, y) => Math.max(most, y), -Infinity)
    // A number is a percentage of the height from the top: between 20 and 120, 25 gives 45.
    return { x: centre.x, y: top + ((bottom - top) * chosen) / 100 }
  }
  return isRecord(chosen) ? { x: Number(chosen.x ?? centre.x), y: Number(chosen.y ?? centre.y) } : centre
}

const TWISTED_PIECES = 24

/** A side in pieces that are short enough to follow a turn that grows along it. */
function sidePieces(segment: PathSegment, farthest: number): PathSegment[] {
  const { type, points } = segment
  const [from, to] = [points[0]!, points.at(-1)!]
  if (type === 'M' || Math.hypot(to.x - from.x, to.y - from.y) < 0.001) return [segment]
  const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }
  // A control point in the middle puts the handles at the thirds of a line, so that equal steps
  // give pieces of equal length. The plain cubic of a line, with handles on its ends, would bunch
  // them there.
  const curve = asCubic(points.length > 2 ? segment : { type: 'Q', points: [from, middle, to] })
  const ways = curve.slice(1).map(({ x, y }, i) => Math.hypot(x - curve[i]!.x, y - curve[i]!.y))
  const share = ways.reduce((sum, way) => sum + way, 0) / farthest
  // A side at least as long as the farthest distance gets 24 pieces, one half as long 12. Sides
  // without length were returned above, so there is at least one.
  const count = Math.ceil(TWISTED_PIECES * Math.min(1, share))
  const pieces = curvePieces(curve, count).map((piece): PathSegment => ({ type: 'C', points: piece }))
  return type === 'Z' ? [...pieces, segment] : pieces
}

/** Turns each point, the farther out the more. */
export const twist: PathModifier = (path, params) => {
  const angle = (numberOr(params, 'angle', 0) * Math.PI) / 180
  if (Math.abs(angle) < 0.001) return path
  const segments = parsePathSegments(path)
  const centre = twistCentre(segments, params.center)
  const reach = ({ x, y }: { x: number; y: number }) => Math.hypot(x - centre.x, y - centre.y)
  const farthest = segments.reduce((most, { points }) => Math.max(most, ...points.map(reach)), 0)
  // The negation also catches NaN, which a chosen centre that is no number leads to.
  if (!(farthest >= 0.1)) return path
  // `isWhole` is set when a later modifier works side by side; it would otherwise treat each short
  // piece as a side.
  const sides = params.isWhole ? segments : segments.flatMap((segment) => sidePieces(segment, farthest))
  return segmentsToPathData(
    mapPoints(sides, (point) => {
      // The farthest point turns by the full angle, one at half that distance by half of it, and
      // the centre stays.
      const turn = (angle * reach(point)) / farthest
      const [dx, dy] = [point.x - centre.x, point.y - centre.y]
      return {
        x: centre.x + dx * Math.cos(turn) - dy * Math.sin(turn),
        y: centre.y + dx * Math.sin(turn) + dy * Math.cos(turn),
      }
    }),
  )
}

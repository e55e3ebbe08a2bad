/*
 * Turns a path into a zigzag around its old course. Points are spread evenly over each segment,
 * corners included, and then pushed to alternating sides, at right angles to the path's direction.
 * The old handles are not carried over: the new ones are zero, or follow the tangent when smooth
 * points are asked for.
 */
import type { BezierPath, Vec2 } from '../model/types'
import { lengthTable, parameterAtLength, pathSegments, pointAt } from '../path/segments'
import { add, times } from '../path/vector'
import { endDirection, startDirection, tangentAt, unit } from './direction'
import { each, type PathOperator } from './types'

const SHORTEST = 0.25
const HANDLE = 0.3642

interface Ridge {
  at: Vec2
  tangent: Vec2
  /** Length of the way from the one before. */
  spacing: number
}

function ridgesOf(path: BezierPath, ridges: number): Ridge[] {
  const segments = pathSegments(path)
  const tables = segments.map(lengthTable)
  const points: Ridge[] = []
  const spacings = segments.map((_, i) => {
    const length = tables[i]!.at(-1)!
    // The count of ridges is per segment, and is lowered where they would come closer than
    // SHORTEST: length 1 with 5 ridges gets 3 inner points, 0.25 apart.
    return length / (Math.min(ridges, Math.max(0, Math.floor(length / SHORTEST) - 1)) + 1)
  })
  const corner = (at: Vec2, before: number, after: number, spacing: number): Ridge => {
    const arrives = segments[before] && endDirection(segments[before])
    const leaves = segments[after] && startDirection(segments[after])
    const [a, b] = [arrives ?? leaves ?? ([1, 0] as const), leaves ?? arrives ?? ([1, 0] as const)]
    const sum = add(a, b)
    // Where the path turns straight back, the two directions cancel out and their sum has no
    // usable direction, so the leaving one is taken.
    return { at, tangent: Math.hypot(...sum) < 1e-9 ? b : unit(sum), spacing }
  }
  for (const [i, segment] of segments.entries()) {
    const before = i > 0 ? i - 1 : path.closed ? segments.length - 1 : -1
    points.push(corner(segment[0], before, i, spacings[before] ?? 0))
    const spacing = spacings[i]!
    // Gets the number of inner points back from the spacing; rounding removes the error of the
    // division. A segment without length gives NaN here, and the loop doesn't run.
    const inner = Math.round(tables[i]!.at(-1)! / spacing) - 1
    for (let n = 1; n <= inner; n++) {
      const u = parameterAtLength(segment, n * spacing, tables[i])
      points.push({ at: pointAt(segment, u), tangent: tangentAt(segment, u), spacing })
    }
  }
  const last = segments.length - 1
  if (!path.closed) points.push(corner(segments[last]![3], last, -1, spacings[last]!))
  return points
}

function zigzagged(path: BezierPath, ridges: number, size: number, isSmooth: boolean): BezierPath {
  const points = ridgesOf(path, ridges)
  const end = points.length - 1
  // The incoming handle uses the point's own spacing and the outgoing one that of the next point,
  // so both handles on a stretch have the same length.
  const handle = (i: number, spacing: number, isOuter: boolean): Vec2 =>
    isSmooth && !isOuter ? times(points[i]!.tangent, spacing * HANDLE) : [0, 0]
  return {
    vertices: points.map(({ at, tangent: [x, y] }, i) => add(at, times([-y, x], i % 2 ? -size : size))),
    inTangents: points.map(({ spacing }, i) => handle(i, -spacing, !path.closed && i === 0)),
    outTangents: points.map((_, i) =>
      handle(i, points[(i + 1) % points.length]!.spacing, !path.closed && i === end),
    ),
    closed: path.closed,
  }
}

export const zigzag: PathOperator = (paths, params) => {
  const ridges = Math.max(0, Math.round(params.number('ridges', 5)))
  const size = params.number('size', 10)
  if (ridges === 0 || size === 0) return paths.map((path) => [path])
  const isSmooth = params.text('points', 'corner') === 'smooth'
  return each((path) => zigzagged(path, ridges, size, isSmooth))(paths)
}

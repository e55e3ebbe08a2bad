/*
 * Grows or shrinks outlines by flattening them to lines of points, moving each edge along its
 * normal and joining the edges again at the corners. The way around decides which side is outside,
 * and a closed path inside an odd number of others counts as a hole and moves the opposite way. A
 * closed outline that doesn't survive gives an empty list, while an open line that can't be moved
 * stays as it was.
 */
import type { Vec2 } from '../model/types'
import { distanceToOutline } from '../path/places'
import { flattenPath } from '../path/segments'
import { add, distance, polygon, subtract, times } from '../path/vector'
import { isWellFormed, type PathOperator } from './types'

const TOLERANCE = 0.05
const CLOSE = 1e-9
/** Each outline is compared with all others to find holes: with more of them the picture would stop. */
const MOST_COMPARED = 2000

interface CornerStyle {
  join: 'miter' | 'round' | 'bevel'
  miterLimit: number
  tolerance: number
}

/** The outline around a corner between two edges, given by their normals, at a distance from it. */
export function cornerPoints(
  at: Vec2,
  before: Vec2,
  after: Vec2,
  step: number,
  { join, miterLimit, tolerance }: CornerStyle,
): Vec2[] {
  const start = add(at, times(before, step))
  const end = add(at, times(after, step))
  // Both normals must have length 1: then these are the sine and cosine of the turn, and the sign
  // of `cross * step` tells the inside from the outside.
  const cross = before[0] * after[1] - before[1] * after[0]
  const dot = before[0] * after[0] + before[1] * after[1]
  if (Math.abs(cross) < CLOSE && dot > 0) return [start]
  // Where the two moved edges cross. At a right angle `dot` is 0, so a step of 10 reaches 14.14
  // from the corner; near a full reversal `1 + dot` nears 0 and the tip runs off to infinity.
  const tip = () => add(at, times(add(before, after), step / (1 + dot)))
  // Inside of the turn the edges meet; outside the join fills the gap between them.
  if (cross * step >= 0) return dot > -1 + CLOSE ? [tip()] : [start, end]
  // The root is the tip's distance divided by the step: 1.41 for a right angle. Beyond the limit
  // the corner is cut off like a bevel.
  if (join === 'miter') return Math.sqrt(2 / (1 + dot)) <= miterLimit ? [tip()] : [start, end]
  if (join === 'bevel') return [start, end]
  const angle = Math.atan2(cross, dot)
  const radius = Math.abs(step)
  // The widest turn whose chord stays within the tolerance of the arc. Radius 10 and tolerance
  // 0.05 give about 0.2 radians, so a right angle takes 8 pieces and 9 points.
  const piece = 2 * Math.acos(Math.max(0, 1 - tolerance / Math.max(radius, tolerance)))
  const count = Math.max(1, Math.ceil(Math.abs(angle) / piece))
  return Array.from({ length: count + 1 }, (_, i) => {
    const turn = (angle * i) / count
    const [c, s] = [Math.cos(turn), Math.sin(turn)]
    return add(at, times([before[0] * c - before[1] * s, before[0] * s + before[1] * c], step))
  })
}

/** Twice the area that a polygon encloses; its sign tells the way around. */
export const areaSum = (points: readonly Vec2[]): number =>
  points.reduce((sum, [x, y], i) => {
    const [nextX, nextY] = points[(i + 1) % points.length]!
    return sum + x * nextY - nextX * y
  }, 0)

const isInside = ([x, y]: Vec2, points: readonly Vec2[]): boolean => {
  let inside = false
  for (let i = 0, j = points.length - 1; i < points.length; j = i++) {
    const [ax, ay] = points[i]!
    const [bx, by] = points[j]!
    // Counts the edges to the right of the point. An edge must have one end above `y` and one not,
    // which skips level edges and so keeps the division from meeting 0.
    if (ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax) inside = !inside
  }
  return inside
}

/** Whether a shrunken outline still is one: it must lie in the old one, at least somewhere at full distance. */
function isShrunkenWell(next: readonly Vec2[], points: readonly Vec2[], step: number): boolean {
  // Rounding may leave a good point slightly short of the full distance or just outside the
  // outline, so both tests give way a little.
  const depth = Math.abs(step) * (1 - 1e-6) - 1e-9
  const slack = 1e-6 * Math.max(1, Math.abs(step))
  return (
    next.some((point) => distanceToOutline(point, points) >= depth) &&
    next.every((point) => isInside(point, points) || distanceToOutline(point, points) <= slack)
  )
}

/** A line of points moved sideways; a closed one grows for positive amounts. None when nothing is left. */
function offsetPolyline(
  points: readonly Vec2[],
  closed: boolean,
  amount: number,
  style: CornerStyle,
): Vec2[] | null {
  const count = points.length
  if (count < (closed ? 3 : 2)) return null
  const area = closed ? areaSum(points) : 0
  if (closed && Math.abs(area) <= 1e-12) return null
  const step = closed && area <= 0 ? amount : -amount
  // The last normal of an open line belongs to the edge back to its start, and the loop below
  // doesn't use it.
  const normals = points.map((point, i): Vec2 => {
    const [dx, dy] = subtract(points[(i + 1) % count]!, point)
    const length = Math.hypot(dx, dy)
    return [-dy / length, dx / length]
  })
  const next: Vec2[] = []
  for (const [i, point] of points.entries()) {
    if (!closed && i === 0) next.push(add(point, times(normals[0]!, step)))
    else if (!closed && i === count - 1) next.push(add(point, times(normals[count - 2]!, step)))
    else next.push(...cornerPoints(point, normals[(i + count - 1) % count]!, normals[i]!, step, style))
  }
  if (!next.every(([x, y]) => Number.isFinite(x) && Number.isFinite(y))) return null
  if (!closed) return next
  const nextArea = areaSum(next)
  // A changed sign means that the outline has turned inside out. This misses a square of 100
  // shrunk by 60: both axes flip, so the sign stays, but its corners lie only 40 deep and
  // `isShrunkenWell` rejects it.
  if (Math.sign(nextArea) !== Math.sign(area) || Math.abs(nextArea) <= 1e-9) return null
  return amount < 0 && !isShrunkenWell(next, points, step) ? null : next
}

/**
 * Equal neighbours would make an edge without length, whose normal is 0 divided by 0. A closed
 * line also drops an end that repeats its start, because the edge between them is implied.
 */
export const withoutDoubles = (points: readonly Vec2[], closed: boolean): Vec2[] => {
  const kept = points.filter((point, i) => i === 0 || distance(point, points[i - 1]!) >= CLOSE)
  if (closed && kept.length > 1 && distance(kept[0]!, kept.at(-1)!) < CLOSE) kept.pop()
  return kept
}

export const offset: PathOperator = (paths, params) => {
  const amount = params.number('amount', 10)
  if (amount === 0) return paths.map((path) => [path])
  const join = params.text('join', 'miter')
  const style: CornerStyle = {
    join: join === 'round' || join === 'bevel' ? join : 'miter',
    miterLimit: params.number('miterLimit', 4),
    tolerance: TOLERANCE,
  }
  // Flattened once up front, since each line may be compared with many others. A malformed path
  // becomes an empty line and is handed back unchanged below.
  const lines = paths.map((path) =>
    isWellFormed(path) ? withoutDoubles(flattenPath(path, TOLERANCE), path.closed) : [],
  )
  const compared = paths.length > MOST_COMPARED ? [] : paths
  return paths.map((path, index) => {
    const line = lines[index]!
    if (line.length < 2) return [path]
    // Only the first point is tested, which stands for the whole line as long as outlines don't
    // cross. A square in a square has one around it and is a hole; a third inside both has two and
    // grows again.
    const around = compared.filter(
      (other, i) => i !== index && other.closed && lines[i]!.length >= 3 && isInside(line[0]!, lines[i]!),
    )
    const isHole = path.closed && around.length % 2 === 1
    const next = offsetPolyline(line, path.closed, isHole ? -amount : amount, style)
    if (next) return [polygon(next, path.closed)]
    return path.closed ? [] : [path]
  })
}

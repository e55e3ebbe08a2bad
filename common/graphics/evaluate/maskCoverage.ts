import { clamp01 } from '@/common/basics'
import type { Vec2 } from '../model/types'
import { pathSegments, pointAt } from '../path/segments'
import { distance, mix, subtract } from '../path/vector'
import type { EvaluatedMask } from './masks'

const STEPS = 16

type Outline = readonly Vec2[]

/** Enclosed an odd number of times, as masks are filled. */
function isEnclosed([x, y]: Vec2, outline: Outline): boolean {
  let inside = false
  for (const [i, [ax, ay]] of outline.entries()) {
    const [bx, by] = outline[(i + 1) % outline.length]!
    if (ay <= y !== by <= y && x < ax + ((bx - ax) * (y - ay)) / (by - ay)) inside = !inside
  }
  return inside
}

function distanceToLine(point: Vec2, a: Vec2, b: Vec2): number {
  const [dx, dy] = subtract(b, a)
  const [px, py] = subtract(point, a)
  const length = dx * dx + dy * dy
  return distance(point, mix(a, b, length > 0 ? clamp01((px * dx + py * dy) / length) : 0))
}

const distanceToOutline = (point: Vec2, outline: Outline): number =>
  outline.reduce(
    (least, a, i) => Math.min(least, distanceToLine(point, a, outline[(i + 1) % outline.length]!)),
    Infinity,
  )

/** Whether a point of the layer lies in a mask, grown or shrunk as it is drawn. */
function pointInMask({ path, expansion }: EvaluatedMask, point: Vec2): boolean {
  if (!path.closed || path.vertices.length < 3) return false
  const outline = pathSegments(path).flatMap((segment) =>
    Array.from({ length: STEPS }, (_, step) => pointAt(segment, step / STEPS)),
  )
  const isInside = isEnclosed(point, outline)
  if (expansion === 0) return isInside
  const isNear = distanceToOutline(point, outline) <= Math.abs(expansion)
  return expansion > 0 ? isInside || isNear : isInside && !isNear
}

const COMBINE: Readonly<Record<EvaluatedMask['mode'], (covered: number, share: number) => number>> = {
  add: (c, m) => c + m - c * m,
  subtract: (c, m) => c * (1 - m),
  intersect: (c, m) => c * m,
  difference: (c, m) => c + m - 2 * c * m,
  none: (c) => c,
}

/** How much of a layer its masks let through at a point, without their soft edges. */
export function maskCoverageAt(masks: readonly EvaluatedMask[], x: number, y: number): number {
  const active = masks.filter(({ mode }) => mode !== 'none')
  if (active.length === 0) return 1
  const covered = active.reduce(
    (sum, mask) => {
      const isIn = pointInMask(mask, [x, y]) !== mask.inverted
      return COMBINE[mask.mode](sum, isIn ? clamp01(mask.opacity / 100) : 0)
    },
    active[0]!.mode === 'add' ? 0 : 1,
  )
  return clamp01(covered)
}

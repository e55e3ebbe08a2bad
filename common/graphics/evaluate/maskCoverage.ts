import { clamp01 } from '@/common/basics'
import type { Vec2 } from '../model/types'
import { distanceToOutline, flattenBezierPath, pointInPaths } from '../path/places'
import type { EvaluatedMask } from './masks'

/** Whether a point of the layer lies in a mask, grown or shrunk as it is drawn. */
function pointInMask({ path, expansion }: EvaluatedMask, point: Vec2): boolean {
  if (!path.closed || path.vertices.length < 3) return false
  // Filled wherever it is enclosed an odd number of times.
  const isInside = pointInPaths([path], point, 'evenodd')
  if (expansion === 0) return isInside
  const isNear = distanceToOutline(point, flattenBezierPath(path)) <= Math.abs(expansion)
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

/*
 * Lists the copies that a repeater makes at one time, each with its placement, matrix and opacity.
 * The transform in the item describes a single step, and copy k applies it k + offset times. Both
 * numbers may have fractions, so growth and opacity are also defined between whole copies.
 */
import { clamp01 } from '@/common/basics'
import { finiteOr } from '../model/checks'
import { findGroup } from '../model/tree'
import type { GraphicGroup } from '../model/types'
import { type Mat3, type Placement, placementMatrix } from './matrix'
import { groupReader } from './transform'

export interface RepeaterCopy {
  place: Placement
  matrix: Mat3
  opacity: number
}

/** More copies than anybody can tell apart would only stop the picture. */
const MOST_COPIES = 10_000

/** Growth after some steps, also between two of them. */
function scaleAfter(percent: number, steps: number): number {
  const factor = percent / 100
  // 50 percent gives 0.25 after two steps and about 0.71 after half a step.
  if (factor > 0 || (factor !== 0 && Number.isInteger(steps))) return factor ** steps
  // A negative base has no real power at a broken step, so a straight line stands in, which meets
  // 1 at step 0 and the factor at step 1.
  if (factor < 0) return 1 + (factor - 1) * steps
  // Keeps a scale of 0 from becoming infinite at negative steps.
  return steps === 0 ? 1 : 0
}

export function repeaterCopies(item: GraphicGroup, t: number, most = MOST_COPIES): RepeaterCopy[] {
  const { number } = groupReader(item, t)
  const transform = groupReader(findGroup(item, 'transform'), t)
  const copies = Math.min(MOST_COPIES, most, Math.max(0, finiteOr(number('copies', 3), 0)))
  const offset = finiteOr(number('offset', 0), 0)
  const whole = Math.floor(copies)
  const anchor = transform.pair('anchor', [0, 0])
  const [x, y] = transform.pair('position', [100, 0])
  const [scaleX, scaleY] = transform.pair('scale', [100, 100])
  const rotation = transform.number('rotation', 0)
  const start = transform.number('startOpacity', 100)
  const end = transform.number('endOpacity', 100)

  return Array.from({ length: Math.ceil(copies) }, (_, k) => {
    const step = k + offset
    // With 3.5 copies there are four entries, and the one at index 3 has half its opacity. With a
    // whole number no index reaches this case.
    const isPartial = k === whole
    const way = whole > 1 ? Math.min(1, k / (whole - 1)) : isPartial && k > 0 ? 1 : 0
    const opacity = ((start + (end - start) * way) / 100) * (isPartial ? copies - whole : 1)
    // At step 0 the position equals the anchor, so that copy stays exactly where the original is.
    const place: Placement = {
      anchor,
      position: [anchor[0] + step * x, anchor[1] + step * y],
      rotation: step * rotation,
      scale: [100 * scaleAfter(scaleX, step), 100 * scaleAfter(scaleY, step)],
    }
    return { place, matrix: placementMatrix(place), opacity: clamp01(opacity) }
  })
}

import { clamp01 } from '@/common/basics'
import { easingHandles } from '@/common/easing'
import type { Keyframe } from '@/common/project'
import { type EasingCurve, LINEAR_CURVE, solveEasing } from '../keys/easing'
import { type Segment, splitSegment } from '../path/segments'

/** How a value goes from one keyframe of a clip to the next. */
export type TimelineCurve = 'hold' | EasingCurve

/** The timeline eases with parabolas, which a Bézier curve meets exactly. */
export const EASE_IN: EasingCurve = [1 / 3, 0, 2 / 3, 1 / 3]
export const EASE_OUT: EasingCurve = [1 / 3, 2 / 3, 2 / 3, 1]

export function timelineEasingCurve(keyframe: Keyframe<unknown>): TimelineCurve {
  if (keyframe.easing === 'hold') return 'hold'
  if (!/^(ease-in|ease-out|bezier)$/.test(keyframe.easing ?? '')) return LINEAR_CURVE
  const [x1, y1, x2, y2] = easingHandles(keyframe)
  return [clamp01(x1), y1, clamp01(x2), y2]
}

export const sameCurve = (a: TimelineCurve, b: TimelineCurve): boolean =>
  a === 'hold' || b === 'hold' ? a === b : a.every((value, index) => Math.abs(value - b[index]!) < 1e-9)

const FLAT = 1e-12

/** The easing of a part of a way, as an easing of its own; none where that part leads nowhere. */
export function subCurve(curve: EasingCurve, from: number, to: number): EasingCurve | null {
  if (from <= 0 && to >= 1) return curve
  const [x1, y1, x2, y2] = curve
  // With even steps in y the solver answers the place on the curve itself.
  const placeAt = (x: number) => solveEasing([x1, 1 / 3, x2, 2 / 3], x)
  const end = to >= 1 ? 1 : placeAt(to)
  const start = from <= 0 ? 0 : placeAt(from)
  let segment: Segment = [
    [0, 0],
    [x1, y1],
    [x2, y2],
    [1, 1],
  ]
  if (end < 1) segment = splitSegment(segment, end)[0]
  if (start > 0) segment = splitSegment(segment, start / end)[1]
  const [a, b, c, d] = segment
  const width = d[0] - a[0]
  const height = d[1] - a[1]
  if (!(width > 0) || Math.abs(height) < FLAT) return null
  return [
    clamp01((b[0] - a[0]) / width),
    (b[1] - a[1]) / height,
    clamp01((c[0] - a[0]) / width),
    (c[1] - a[1]) / height,
  ]
}

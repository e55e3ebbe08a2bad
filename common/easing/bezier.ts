import type { BezierHandles, Keyframe } from '@/common/project'

/** x1, y1, x2, y2 of the two control points between (0, 0) and (1, 1). */
export type BezierPoints = readonly [number, number, number, number]

/** What a keyframe gets when its way becomes a curve. */
export const DEFAULT_BEZIER_HANDLES: Readonly<Required<BezierHandles>> = {
  outX: 0.33,
  outY: 0,
  inX: 0.67,
  inY: 1,
}

const MAX_STEPS = 8
const CLOSE_ENOUGH = 1e-6

/** How far a cubic Bézier easing has come at a progress; may leave 0..1 where its handles overshoot. */
export function cubicBezierAt([x1, y1, x2, y2]: BezierPoints, progress: number): number {
  const at = (s: number, a: number, b: number) => 3 * (1 - s) ** 2 * s * a + 3 * (1 - s) * s ** 2 * b + s ** 3
  let s = progress
  for (let step = 0; step < MAX_STEPS; step++) {
    const miss = at(s, x1, x2) - progress
    const slope = 3 * (1 - s) ** 2 * x1 + 6 * (1 - s) * s * (x2 - x1) + 3 * s ** 2 * (1 - x2)
    if (Math.abs(miss) < CLOSE_ENOUGH || Math.abs(slope) < CLOSE_ENOUGH) break
    s = Math.min(1, Math.max(0, s - miss / slope))
  }
  return at(s, y1, y2)
}

/** Reads both spellings of a curve that projects hold; none when the keyframe has neither. */
export function bezierPointsOf(
  keyframe: Pick<Keyframe<unknown>, 'bezierPoints' | 'bezierHandles'>,
): BezierPoints | undefined {
  const { bezierPoints, bezierHandles } = keyframe
  if (bezierPoints?.length === 4) return bezierPoints
  if (!bezierHandles) return undefined
  const { outX = 0, outY = 0, inX = 1, inY = 1 } = bezierHandles
  return [outX, outY, inX, inY]
}

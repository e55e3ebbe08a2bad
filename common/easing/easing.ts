import type { Keyframe } from '@/common/project'
import { around } from './around'
import { between } from './between'
import { type BezierPoints, bezierPointsOf, cubicBezierAt } from './bezier'

const CURVES: Record<string, (p: number) => number> = {
  'ease-in': (p) => p * p,
  'ease-out': (p) => p * (2 - p),
  'ease-in-out': (p) => (p < 0.5 ? 2 * p * p : 1 - (2 - 2 * p) ** 2 / 2),
}

const STRAIGHT: BezierPoints = [1 / 3, 1 / 3, 2 / 3, 2 / 3]
const HANDLES: Record<string, BezierPoints> = {
  'ease-in': [1 / 3, 0, 2 / 3, 1 / 3],
  'ease-out': [1 / 3, 2 / 3, 2 / 3, 1],
  'ease-in-out': [0.45, 0, 0.55, 1],
}

/** The handles of the way out of a keyframe, whatever it is called. */
export function easingHandles(
  keyframe: Pick<Keyframe<unknown>, 'easing' | 'bezierPoints' | 'bezierHandles'>,
): BezierPoints {
  const { easing = '' } = keyframe
  if (easing === 'bezier') return bezierPointsOf(keyframe) ?? [0.42, 0, 0.58, 1]
  return Object.hasOwn(HANDLES, easing) ? HANDLES[easing]! : STRAIGHT
}

export function applyEasing(progress: number, easing?: string, points?: BezierPoints): number {
  if (easing === 'bezier') return points ? cubicBezierAt(points, progress) : progress
  return easing && Object.hasOwn(CURVES, easing) ? CURVES[easing]!(progress) : progress
}

/**
 * The value of an effect parameter at any time. Here the later keyframe shapes the way to itself, unlike with
 * a clip's own properties; "hold" still belongs to the earlier one.
 */
export function keyedValue<Value>(
  keyframes: readonly Keyframe<Value>[] | null | undefined,
  fallback: Value,
): (time: number) => Value {
  if (!keyframes?.length) return () => fallback
  const sorted = keyframes.toSorted((a, b) => a.time - b.time)
  return (time) => {
    const [a, b, share] = around(sorted, time)!
    if (!share || a.easing === 'hold') return a.value
    const p = applyEasing(share, b.easing, bezierPointsOf(b))
    return (between(a.value, b.value, p) as Value | undefined) ?? (p < 0.5 ? a.value : b.value)
  }
}

export const interpolateKeyframes = <Value>(
  keyframes: readonly Keyframe<Value>[] | null | undefined,
  fallback: Value,
  time: number,
): Value => keyedValue(keyframes, fallback)(time)

import { around, type BezierPoints, bezierPointsOf, cubicBezierAt } from '@/common/easing'
import type { Keyframe } from '@/common/project'

const CURVES: Readonly<Record<string, BezierPoints>> = {
  'ease-in': [0.42, 0, 1, 1],
  'ease-out': [0, 0, 0.58, 1],
  'ease-in-out': [0.42, 0, 0.58, 1],
}

function eased(keyframe: Keyframe<number>, progress: number): number {
  if (keyframe.easing === 'hold') return 0
  const curve = keyframe.easing === 'bezier' ? bezierPointsOf(keyframe) : CURVES[keyframe.easing ?? '']
  return curve ? cubicBezierAt(curve, progress) : progress
}

/** Where in its source a clip is at a time of its own. The keyframes are in time order; the earlier one shapes the way. */
export function evaluateTimeRemap(time: number, keyframes: readonly Keyframe<number>[]): number {
  const found = around(keyframes, time)
  if (!found) return time
  const [a, b, share] = found
  return a.value + (b.value - a.value) * eased(a, share)
}

/** The mapping with which a remap starts: it changes nothing yet. */
export const defaultTimeRemapKeyframes = (duration: number): Keyframe<number>[] =>
  [0, duration].map((time) => ({ time, value: time, easing: 'linear' }))

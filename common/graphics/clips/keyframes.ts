import type { Keyframe } from '@/common/project'
import { frameToTicks, ticksToFrame, ticksToSeconds } from '@/common/time'
import { type EasingCurve, LINEAR_CURVE, segmentBezierHandles } from '../keys/easing'
import { resolvedKeys } from '../keys/roving'
import { wayBetween } from '../keys/spatial'
import { propertyValueAt } from '../keys/value'
import type { FrameRate, GraphicKey, GraphicLeaf, GraphicValue } from '../model/types'
import { sameCurve, subCurve } from '../timeline/curves'

/** The stretch of a composition in which a clip lies, in ticks. */
export interface Span {
  start: number
  end: number
  fps: FrameRate
}

const withEasing = (keyframe: Keyframe<number>, curve: 'hold' | EasingCurve): Keyframe<number> => {
  if (curve === 'hold') return { ...keyframe, easing: 'hold' }
  if (sameCurve(curve, LINEAR_CURVE)) return { ...keyframe, easing: 'linear' }
  const [outX, outY, inX, inY] = curve
  return { ...keyframe, easing: 'bezier', bezierHandles: { outX, outY, inX, inY } }
}

/** The easing between two keys, cut to the part of it that lies in the span. */
function curveWithin(a: GraphicKey, b: GraphicKey, from: number, to: number): 'hold' | EasingCurve | null {
  const curve = segmentBezierHandles(a, b)
  if (curve === 'hold') return curve
  const duration = b.t - a.t
  return subCurve(curve, (from - a.t) / duration, (to - a.t) / duration)
}

/**
 * A graphic's value as keyframes of a clip, times counted from its start. A bent way through the picture has no
 * easing for each direction and is sampled.
 */
export function keyframesOf(
  leaf: GraphicLeaf,
  { start, end, fps }: Span,
  numberOf: (value: GraphicValue) => number,
): Keyframe<number>[] {
  const keys = resolvedKeys(leaf)
  if (keys.length === 0) return []
  const at = (t: number): Keyframe<number> => ({
    time: ticksToSeconds(t - start),
    value: numberOf(propertyValueAt(leaf, t)),
    easing: 'linear',
  })
  const list: Keyframe<number>[] = []
  for (const [index, a] of keys.entries()) {
    const b = keys[index + 1]
    const from = Math.max(a.t, start)
    const to = b ? Math.min(b.t, end) : end
    if (!b || to <= from) continue
    const curve = wayBetween(keys, index) ? null : curveWithin(a, b, from, to)
    list.push(curve ? withEasing(at(from), curve) : at(from))
    if (curve) continue
    for (let frame = ticksToFrame(from, fps) + 1; frameToTicks(frame, fps) < to; frame++)
      list.push(at(frameToTicks(frame, fps)))
  }
  const last = Math.min(Math.max(keys.at(-1)!.t, start), end)
  return [...list, at(last)]
}

export const numberPart =
  (index: number, map: (value: number) => number = (value) => value) =>
  (value: GraphicValue): number =>
    map(Number(Array.isArray(value) ? value[index] : value))

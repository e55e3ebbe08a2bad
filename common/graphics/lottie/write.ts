/*
 * Turns one property with its keys into the animation's value form, either still or a list of
 * keyframes. Ticks become frames, the codec shapes each value, and easing becomes bezier handles.
 * A bent way that isn't gone along evenly is sampled frame by frame instead.
 */
import { TICKS_PER_SECOND } from '@/common/time'
import { framesBetween } from '../keys/between'
import { segmentBezierHandles } from '../keys/easing'
import { resolvedKeys } from '../keys/roving'
import { wayBetween } from '../keys/spatial'
import { propertyValueAt } from '../keys/value'
import type { FrameRate, GraphicLeaf, GraphicValue } from '../model/types'
import type { Codec } from './codecs'
import type { LottieKeyframe, LottieValue } from './types'
import { isEvenlyPaced, isStraight } from './ways'

/**
 * Four decimals are kept, so keys may lie between frames: 1.5 seconds at 30000/1001 give 44.955.
 */
export const framesOf = (ticks: number, { num, den }: FrameRate) =>
  Math.round(((ticks * num) / (den * TICKS_PER_SECOND)) * 1e4) / 1e4

/**
 * Both handles lie on the diagonal, so the value runs linearly between two sampled frames.
 */
const EVENLY = { o: { x: [0], y: [0] }, i: { x: [1], y: [1] } }

export const still = (k: unknown): LottieValue => ({ a: 0, k })

/** A property with its keys; `map` moves values into the animation's own space. */
export function writeValue(
  leaf: GraphicLeaf | null,
  codec: Codec,
  fps: FrameRate,
  map: (value: GraphicValue) => GraphicValue = (value) => value,
): LottieValue {
  if (!leaf) return still(0)
  const keys = resolvedKeys(leaf)
  const written = (value: GraphicValue) => codec.write(map(value))
  if (keys.length === 0) return still(written(leaf.value))
  const k = keys.flatMap((key, index): LottieKeyframe[] => {
    const value = written(key.v)
    const s = Array.isArray(value) ? value : [value]
    const frame: LottieKeyframe = { t: framesOf(key.t, fps), s }
    const next = keys[index + 1]
    if (!next) return [frame]
    // Values that can't be blended, such as plain strings under a codec that isn't numeric, hold
    // until the next key.
    const curve = codec.isNumeric || typeof key.v === 'object' ? segmentBezierHandles(key, next) : 'hold'
    if (curve === 'hold') return [{ ...frame, h: 1 }]
    const [x1, y1, x2, y2] = curve
    const way = wayBetween(keys, index)
    // Handles can bend a way but not carry its uneven pace, so the places themselves are written.
    if (way && !isEvenlyPaced(way))
      return [key.t, ...framesBetween(key.t, next.t, fps)].map((t) => {
        const at = written(propertyValueAt(leaf, t))
        return { t: framesOf(t, fps), s: at as number[], ...EVENLY }
      })
    return [
      {
        ...frame,
        o: { x: [x1], y: [y1] },
        i: { x: [x2], y: [y2] },
        ...(way && !isStraight(way) && { to: [...way.outTangent], ti: [...way.inTangent] }),
      },
    ]
  })
  return { a: 1, k }
}

/*
 * Stretches a layer in time around an anchor tick, moving its ends, start time and keys through
 * one shared map so that they stay in step. The ratio of new to old percent becomes a fraction,
 * and the fraction a tick-to-tick function in whole-number arithmetic. A negative ratio also swaps
 * the ends and sends the keys through a reversal, which needs the finished in point. A separate
 * helper strips timing so that layers can be compared.
 */
import { frameToTicks, snapTicksToFrame } from '@/common/time'
import { isHoldProperty } from '../keys/hold'
import { sortKeysByTime } from '../keys/key'
import { mapLeaves, propertyPathOf } from '../model/tree'
import type { FrameRate, GraphicGroup, GraphicKey, GraphicLayer, GraphicLeaf } from '../model/types'
import { reversedKeys } from './reversed'
import { layerStretch } from './time'

interface Fraction {
  /** Carries the sign. */
  p: bigint
  /**
   * At least 1 and never negative; the rounding in the time map depends on that.
   */
  q: bigint
}

const MAX_DENOMINATOR = 1e12

/** The factor as a fraction, so that stretching there and back again ends on the same tick. */
function fractionOf(factor: number): Fraction {
  const sign = factor < 0 ? -1n : 1n
  const size = Math.abs(factor)
  if (Number.isSafeInteger(size)) return { p: sign * BigInt(size), q: 1n }
  let [p, q, lastP, lastQ] = [Math.floor(size), 1, 1, 0]
  let rest = size - p
  // Continued fraction: each round adds a term until p / q gives the same double again. For 2/3 it
  // goes 0/1, 1/1, 2/3. A rest of mere rounding noise makes the next term huge, and the limits
  // then keep the fraction before it.
  for (let term = 1; term < 64 && rest > 0 && p / q !== size; term++) {
    const inverse = 1 / rest
    const whole = Math.floor(inverse)
    const nextP = whole * p + lastP
    const nextQ = whole * q + lastQ
    if (nextQ > MAX_DENOMINATOR || nextP > Number.MAX_SAFE_INTEGER) break
    ;[lastP, lastQ, p, q] = [p, q, nextP, nextQ]
    rest = inverse - whole
  }
  return { p: sign * BigInt(p), q: BigInt(q) }
}

/**
 * BigInt division cuts towards zero, so negative quotients with a remainder need one less: -3 / 2
 * becomes -2. Right for a positive divisor only.
 */
const floorDiv = (a: bigint, b: bigint) => a / b - (a % b !== 0n && a < 0n ? 1n : 0n)

const timeMap = (anchor: number, { p, q }: Fraction) => {
  // Anchors may lie between two ticks: everything counts in halves.
  const twice = BigInt(Math.round(2 * anchor))
  return (tick: number) => {
    // With anchor 100 and factor 2/1, tick 130 gives 200 * -1 + 2 * 130 * 2 = 320 halves, which is
    // tick 160. Adding q before the division rounds to the nearest tick, ties upwards.
    const halves = twice * (q - p) + 2n * BigInt(Math.round(tick)) * p
    return Number(floorDiv(halves + q, 2n * q))
  }
}

export const mapAnimatedProperties = (
  group: GraphicGroup,
  change: (leaf: GraphicLeaf) => GraphicLeaf,
): GraphicGroup => mapLeaves(group, (leaf) => (leaf.keys.length > 0 ? change(leaf) : leaf))

function stretchedKeys(leaf: GraphicLeaf, map: (tick: number) => number, factor: number): GraphicLeaf {
  // The same change of value spread over twice the time runs at half the speed; the sign is left
  // to the reversal.
  const slower = (ease: GraphicKey['easeIn']) => ({ ...ease, speed: ease.speed / Math.abs(factor) })
  const keys = leaf.keys.map((key) => ({
    ...key,
    t: map(key.t),
    easeIn: slower(key.easeIn),
    easeOut: slower(key.easeOut),
  }))
  return { ...leaf, keys: sortKeysByTime(factor < 0 ? keys.reverse() : keys) }
}

function span(layer: GraphicLayer, map: (tick: number) => number, isReversed: boolean, fps?: FrameRate) {
  const ends = [map(layer.inPoint), map(layer.outPoint)]
  if (isReversed) ends.reverse()
  const [inPoint, outPoint] = fps ? ends.map((tick) => snapTicksToFrame(tick, fps)) : ends
  // Short layers can collapse to nothing once mapped and snapped; they keep one frame, or one tick
  // without a frame rate.
  if (outPoint! > inPoint!) return { inPoint: inPoint!, outPoint: outPoint! }
  const next = fps ? snapTicksToFrame(inPoint! + frameToTicks(1, fps), fps) : inPoint! + 1
  return { inPoint: inPoint!, outPoint: next }
}

/** The layer with its time made longer or shorter around a tick that stays; negative percents turn it around. */
export function setLayerStretch(
  layer: GraphicLayer,
  percent: number,
  anchor: number,
  fps?: FrameRate,
): GraphicLayer {
  const old = layerStretch(layer)
  if (!Number.isFinite(percent) || percent === 0 || percent === old) return layer
  // Relative to the present stretch: from 200 to 50 percent is a factor of 0.25.
  const factor = percent / old
  const map = timeMap(anchor, fractionOf(factor))
  const { stretch: _, ...rest } = layer
  const ends = span(layer, map, factor < 0, fps)
  const frame = fps ? frameToTicks(1, fps) : 1
  const jumps = ({ uid }: GraphicLeaf) => isHoldProperty(propertyPathOf(layer, uid) ?? '', layer)
  return {
    ...rest,
    ...ends,
    startTime: map(layer.startTime),
    root: mapAnimatedProperties(layer.root, (leaf) => {
      const stretched = stretchedKeys(leaf, map, factor)
      if (factor > 0) return stretched
      return { ...stretched, keys: reversedKeys(stretched.keys, jumps(leaf), ends.inPoint, frame) }
    }),
    ...(percent !== 100 && { stretch: percent }),
  }
}

/** What is left of a layer when its times don't count: two of them are the same layer at other times. */
export function layerWithoutTiming(layer: GraphicLayer): object {
  // Easing goes as well, because stretching changes its speeds. The keys left over have no time,
  // so they serve for comparison and not as real keys.
  const { inPoint: _in, outPoint: _out, startTime: _start, stretch: _stretch, ...rest } = layer
  const root = mapAnimatedProperties(layer.root, (leaf) => ({
    ...leaf,
    keys: leaf.keys.map(({ t: _t, easeIn: _i, easeOut: _o, ...key }) => key as GraphicKey),
  }))
  return { ...rest, root }
}

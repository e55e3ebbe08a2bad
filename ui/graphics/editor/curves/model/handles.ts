import { clamp } from '@/common/basics'
import { type GraphicKey, type KeyEase, valueDistance } from '@/common/graphics'
import type { Point } from '@/common/project'
import { TICKS_PER_SECOND } from '@/common/time'
import { partOf } from './entries'

export type GraphMode = 'value' | 'speed'
export type HandleSide = 'in' | 'out'

/** A handle closer to its key could not be caught again. */
const LEAST_INFLUENCE = 0.1
const LINEAR_INFLUENCE = 100 / 6

const durationOf = (a: GraphicKey, b: GraphicKey) => Math.max(1, b.t - a.t)

/** How a key leaves or arrives when a handle of the segment is dragged to a point. */
export function easeFromHandle(
  k0: GraphicKey,
  k1: GraphicKey,
  point: Point,
  side: HandleSide,
  mode: GraphMode,
  dim: number,
): KeyEase {
  const duration = durationOf(k0, k1)
  const extent = side === 'out' ? point.x - k0.t : k1.t - point.x
  const influence = clamp((extent / duration) * 100, LEAST_INFLUENCE, 100)
  if (mode === 'speed') return { speed: Math.max(0, point.y), influence }
  const [a, b] = [partOf(k0.v, dim), partOf(k1.v, dim)]
  const change = b - a
  const distance = valueDistance(k0.v, k1.v)
  if (change === 0 || distance === 0) return { speed: 0, influence }
  const share = side === 'out' ? (point.y - a) / change : (b - point.y) / change
  return { speed: (share * distance) / (((influence / 100) * duration) / TICKS_PER_SECOND), influence }
}

/** How a side moves now; a straight one goes at the speed of the whole way. */
export function easeOf(k0: GraphicKey, k1: GraphicKey, side: HandleSide): KeyEase | null {
  if (k0.outInterp === 'hold') return null
  const isBent = (side === 'out' ? k0.outInterp : k1.inInterp) === 'bezier'
  if (isBent) return side === 'out' ? k0.easeOut : k1.easeIn
  const seconds = durationOf(k0, k1) / TICKS_PER_SECOND
  return { speed: valueDistance(k0.v, k1.v) / seconds, influence: LINEAR_INFLUENCE }
}

/** Where the handle of a side stands; none where bending changes nothing. */
export function handlePoint(k0: GraphicKey, k1: GraphicKey, side: HandleSide, mode: GraphMode, dim: number) {
  const ease = easeOf(k0, k1, side)
  if (!ease) return null
  const { speed, influence } = ease
  const reach = (influence / 100) * durationOf(k0, k1)
  const x = side === 'out' ? k0.t + reach : k1.t - reach
  if (mode === 'speed') return { x, y: speed }
  const [a, b] = [partOf(k0.v, dim), partOf(k1.v, dim)]
  const distance = valueDistance(k0.v, k1.v)
  if (a === b || distance === 0) return null
  const rise = (speed * reach * (b - a)) / TICKS_PER_SECOND / distance
  return { x, y: side === 'out' ? a + rise : b - rise }
}

import { clamp01 } from '@/common/basics'
import { TICKS_PER_SECOND } from '@/common/time'
import type { GraphicKey, GraphicValue } from '../model/types'

/** x1, y1, x2, y2 of the control points between (0, 0) and (1, 1). */
export type EasingCurve = readonly [number, number, number, number]

export const LINEAR_CURVE: EasingCurve = [0, 0, 1, 1]

const CLOSE = 1e-10
const FLAT = 1e-9
/** How far the linear side of a half eased way keeps its direction. */
const LINEAR_INFLUENCE = 33.33
const LINEAR_HANDLE = 0.3333

const bezier = (u: number, a: number, b: number) =>
  3 * (1 - u) ** 2 * u * a + 3 * (1 - u) * u ** 2 * b + u ** 3

const slope = (u: number, a: number, b: number) =>
  3 * (1 - u) ** 2 * a + 6 * (1 - u) * u * (b - a) + 3 * u ** 2 * (1 - b)

/** Where on a curve an x lies. Where the quick search leaves it at a steep handle, a sure one goes on. */
function parameterAt([x1, , x2]: EasingCurve, x: number): number {
  let u = x
  for (let round = 0; round < 8; round++) {
    const miss = bezier(u, x1, x2) - x
    if (Math.abs(miss) < CLOSE) return u
    const rise = slope(u, x1, x2)
    if (Math.abs(rise) < FLAT) break
    u -= miss / rise
    if (u < 0 || u > 1) break
  }
  let low = 0
  let high = 1
  u = x
  for (let round = 0; round < 60; round++) {
    const miss = bezier(u, x1, x2) - x
    if (Math.abs(miss) < CLOSE) break
    if (miss < 0) low = u
    else high = u
    u = (low + high) / 2
  }
  return u
}

export function solveEasing(curve: EasingCurve, x: number): number {
  if (x <= 0) return 0
  if (x >= 1) return 1
  return bezier(parameterAt(curve, x), curve[1], curve[3])
}

/** How far apart two values are; texts and paths have no distance. */
export function valueDistance(a: GraphicValue, b: GraphicValue): number {
  if (typeof a === 'number' && typeof b === 'number') return Math.abs(b - a)
  if (!Array.isArray(a) || !Array.isArray(b)) return 0
  let sum = 0
  for (let i = 0; i < a.length; i++) sum += ((b[i] ?? a[i]) - a[i]) ** 2
  return Math.sqrt(sum)
}

/** The handles of the way from one key to the next, where at least one side is eased. */
function curveBetween(a: GraphicKey, b: GraphicKey, outInfluence: number, inInfluence: number): EasingCurve {
  const seconds = (b.t - a.t) / TICKS_PER_SECOND
  const distance = valueDistance(a.v, b.v)
  const leavesLinear = a.outInterp === 'linear'
  const arrivesLinear = b.inInterp === 'linear'
  const out = leavesLinear ? outInfluence : a.easeOut.influence
  const into = arrivesLinear ? inInfluence : b.easeIn.influence
  const x1 = clamp01(out / 100)
  const x2 = clamp01(1 - into / 100)
  // Paths and colours have no speed: their eased sides begin and end gently.
  const share = (speed: number, influence: number) =>
    distance === 0 ? 0 : (influence * speed * seconds) / distance
  return [
    x1,
    leavesLinear ? x1 : share(a.easeOut.speed, x1),
    x2,
    arrivesLinear ? x2 : 1 - share(b.easeIn.speed, into / 100),
  ]
}

const isLinear = (a: GraphicKey, b: GraphicKey) => a.outInterp === 'linear' && b.inInterp === 'linear'

/** How much of the way from one key to the next is done; overshoots where the handles do. */
export function easedProgress(a: GraphicKey, b: GraphicKey, t: number): number {
  if (a.outInterp === 'hold') return 0
  if (b.t <= a.t) return 1
  const s = clamp01((t - a.t) / (b.t - a.t))
  return isLinear(a, b) ? s : solveEasing(curveBetween(a, b, LINEAR_INFLUENCE, LINEAR_INFLUENCE), s)
}

/** The easing between two keys in the form that keyframes of a timeline have. */
export function segmentBezierHandles(a: GraphicKey, b: GraphicKey): 'hold' | EasingCurve {
  if (a.outInterp === 'hold') return 'hold'
  if (isLinear(a, b)) return LINEAR_CURVE
  const share = LINEAR_HANDLE * 100
  return curveBetween(a, b, share, share)
}

/** A curve that starts upright has no slope there; a little further on it has. */
const EDGE = 1e-4

/** How fast the value changes at a time between two keys, in units a second; negative while it swings back. */
export function segmentSpeedAt(a: GraphicKey, b: GraphicKey, t: number): number {
  const seconds = (b.t - a.t) / TICKS_PER_SECOND
  const distance = valueDistance(a.v, b.v)
  if (a.outInterp === 'hold' || seconds <= 0 || distance === 0) return 0
  if (isLinear(a, b)) return distance / seconds
  const curve = curveBetween(a, b, LINEAR_INFLUENCE, LINEAR_INFLUENCE)
  const [x1, y1, x2, y2] = curve
  const x = clamp01((t - a.t) / (b.t - a.t))
  const u = Math.min(1 - EDGE, Math.max(EDGE, x <= 0 ? 0 : x >= 1 ? 1 : parameterAt(curve, x)))
  return ((distance / seconds) * slope(u, y1, y2)) / Math.max(slope(u, x1, x2), FLAT)
}

import { clamp, rounded } from '@/common/basics'
import { easingHandles } from '@/common/easing'
import type { BezierHandles, Keyframe } from '@/common/project'
import { numberOf } from '../graph/curves'

export type Velocity = ReturnType<typeof velocityOf>

/** Mean speed between two keyframes; none without a neighbour. */
function meanSpeed(a: Keyframe | undefined, b: Keyframe | undefined): number | undefined {
  if (!a || !b) return undefined
  const seconds = b.time - a.time
  return seconds > 0 ? Math.abs((numberOf(b.value) - numberOf(a.value)) / seconds) : Number.NaN
}

export function velocityOf(keyframe: Keyframe, previous?: Keyframe, next?: Keyframe) {
  const [, , inX, inY] = easingHandles(previous ?? keyframe)
  const [outX, outY] = easingHandles(keyframe)
  /** How steep the curve is at the keyframe, beside the straight line. */
  const steepness = (along: number, up: number) => (along > 0 ? up / along : 0)
  return {
    inSpeed: rounded((meanSpeed(previous, keyframe) || 0) * steepness(1 - inX, 1 - inY), 2),
    /** Percent of the way that the speed shapes. */
    inInfluence: Math.round((1 - inX) * 100),
    outSpeed: rounded((meanSpeed(keyframe, next) || 0) * steepness(outX, outY), 2),
    outInfluence: Math.round(outX * 100),
  }
}

/** Handles that give a curve the wanted speed over the mean one: `in` where it reaches the keyframe, `out` behind it. */
export function handlesOfVelocity(
  velocity: Velocity,
  keyframe: Keyframe,
  previous?: Keyframe,
  next?: Keyframe,
): Required<BezierHandles> {
  const known = (mean: number | undefined) => (Number.isNaN(mean) ? 1 : (mean ?? 0))
  const [incoming, outgoing] = [known(meanSpeed(previous, keyframe)), known(meanSpeed(keyframe, next))]
  const outX = clamp(velocity.outInfluence / 100, 0.01, 0.99)
  const inX = clamp(1 - velocity.inInfluence / 100, 0.01, 0.99)
  const outY = outgoing > 0 ? (outX * velocity.outSpeed) / outgoing : 0
  const inY = incoming > 0 ? 1 - ((1 - inX) * velocity.inSpeed) / incoming : 1
  return {
    outX: rounded(outX, 3),
    outY: clamp(rounded(outY, 3), 0, 2),
    inX: rounded(inX, 3),
    inY: clamp(rounded(inY, 3), -1, 1),
  }
}

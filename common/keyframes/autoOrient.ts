import type { Keyframe } from '@/common/project'
import { sampleKeyframesLinear } from './sample'

type Path = readonly Keyframe<unknown>[] | null | undefined

const STEP = 0.016
const STANDING = 0.001

/** Heading of a motion path in degrees: 0 to the right, 90 down the frame. */
export function autoOrientAngle(
  xKeyframes: Path,
  yKeyframes: Path,
  time: number,
  valueAt: (keyframes: readonly Keyframe<unknown>[], time: number) => number = sampleKeyframesLinear,
): number {
  const x = xKeyframes ?? []
  const y = yKeyframes ?? []
  if (x.length < 2 && y.length < 2) return 0
  const move = (from: number, to: number): [number, number] => [
    valueAt(x, to) - valueAt(x, from),
    valueAt(y, to) - valueAt(y, from),
  ]
  const stands = ([dx, dy]: [number, number]) => Math.abs(dx) < STANDING && Math.abs(dy) < STANDING
  const ahead = move(time, time + STEP)
  // At the end of the path only the way behind tells the direction.
  const [dx, dy] = stands(ahead) ? move(time - STEP, time) : ahead
  return stands([dx, dy]) ? 0 : (Math.atan2(dy, dx) * 180) / Math.PI
}

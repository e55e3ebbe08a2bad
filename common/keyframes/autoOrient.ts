import type { Keyframe } from '@/common/project'
import { keyframeValueAt } from './sample'

type Path = readonly Keyframe<unknown>[] | null | undefined

const STEP = 0.016
const STANDING = 1e-6

const asSeen = (list: readonly Keyframe<unknown>[], time: number) =>
  Number(keyframeValueAt({ way: list as Keyframe[] }, 'way', time))

/** Heading of a motion path in degrees: 0 to the right, 90 down the frame. Who rests looks where the way led. */
export function autoOrientAngle(xKeyframes: Path, yKeyframes: Path, time: number, valueAt = asSeen): number {
  const x = xKeyframes ?? []
  const y = yKeyframes ?? []
  if (x.length < 2 && y.length < 2) return 0
  const move = (from: number): [number, number] => [
    valueAt(x, from + STEP) - valueAt(x, from),
    valueAt(y, from + STEP) - valueAt(y, from),
  ]
  const isPast = (moment: number) => Number(moment <= time)
  const keyed = [...x, ...y]
    .map((keyframe) => keyframe.time)
    .sort((a, b) => isPast(b) - isPast(a) || Math.abs(a - time) - Math.abs(b - time))
  for (const moment of [time, ...keyed]) {
    const way = [move(moment), move(moment - STEP)].find((one) => Math.hypot(...one) > STANDING)
    if (way) return (Math.atan2(way[1], way[0]) * 180) / Math.PI
  }
  return 0
}

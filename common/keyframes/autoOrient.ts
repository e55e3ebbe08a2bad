import type { Keyframe } from '@/common/project'
import { keyframeValueAt } from './sample'

type Path = readonly Keyframe<unknown>[] | null | undefined

const STEP = 0.016
const STANDING = 1e-6

const valueAt = (list: readonly Keyframe<unknown>[], time: number) =>
  Number(keyframeValueAt({ way: list as Keyframe[] }, 'way', time))

/** Heading of a motion path in degrees: 0 to the right, 90 down the frame. Who rests looks where the way led. */
export function autoOrientAngle(x: Path, y: Path, time: number): number {
  const lists = [x ?? [], y ?? []]
  if (lists.every((list) => list.length < 2)) return 0
  const move = (from: number) => lists.map((list) => valueAt(list, from + STEP) - valueAt(list, from))
  const isPast = (moment: number) => Number(moment <= time)
  const wayAt = (moment: number) =>
    [move(moment), move(moment - STEP)].find((one) => Math.hypot(...one) > STANDING)
  const keyed = () =>
    lists
      // Those amid a rest tell no way, and there can be thousands.
      .flatMap((list) =>
        list.filter(({ value }, i) => list[i - 1]?.value !== value || list[i + 1]?.value !== value),
      )
      .map((keyframe) => keyframe.time)
      .sort((a, b) => isPast(b) - isPast(a) || Math.abs(a - time) - Math.abs(b - time))
  const way = wayAt(time) ?? wayAt(keyed().find(wayAt) ?? time)
  return way ? (Math.atan2(way[1]!, way[0]!) * 180) / Math.PI : 0
}

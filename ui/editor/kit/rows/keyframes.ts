import { extentOf } from '@/common/basics'
import type { KeyframeMap } from '@/common/project'

/** A keyframe this near counts as standing at the playhead. */
export const KEYED_HERE_SECONDS = 0.05
const BESIDE_SECONDS = 0.01

const timesOf = (keyframes: KeyframeMap | undefined, property: string | undefined) =>
  ((property && keyframes?.[property]) || []).map(({ time }) => time)

export const isKeyedAt = (keyframes: KeyframeMap | undefined, property: string | undefined, time = 0) =>
  timesOf(keyframes, property).some((other) => Math.abs(other - time) <= KEYED_HERE_SECONDS)

/** The nearest keyframes before and behind a time. */
export function neighbourKeyframes(
  keyframes: KeyframeMap | undefined,
  property: string | undefined,
  time = 0,
) {
  const times = timesOf(keyframes, property)
  const before = times.filter((other) => other < time - BESIDE_SECONDS)
  const after = times.filter((other) => other > time + BESIDE_SECONDS)
  return {
    previous: before.length ? extentOf(before)[1] : null,
    next: after.length ? extentOf(after)[0] : null,
  }
}

import { clamp } from '@/common/basics'
import type { TimelineClip } from '@/common/project'

const FRAME_TOLERANCE = 0.001
const DEFAULT_FPS = 30

type Timed = { time: number }

const rateOf = (fps: number) => (fps > 0 ? fps : DEFAULT_FPS)

export const snapToFrame = (time: number, fps = DEFAULT_FPS) =>
  Number.isFinite(time) ? Math.round(time * rateOf(fps)) / rateOf(fps) : 0

export const clipLocalTime = (clip: TimelineClip | null | undefined, time: number) =>
  clip ? clamp(time - clip.start, 0, Math.max(0, clip.duration)) : 0

export const sortKeyframes = <T extends Timed>(list: readonly T[] | null | undefined): T[] =>
  Array.isArray(list) ? list.toSorted((a: T, b: T) => a.time - b.time) : []

/** The keyframe within half a frame of a time. */
export const keyframeNear = <T extends Timed>(
  list: readonly T[] | null | undefined,
  time: number,
  fps = DEFAULT_FPS,
): T | null => {
  const tolerance = Math.max(FRAME_TOLERANCE, 0.5 / rateOf(fps))
  return sortKeyframes(list).find((keyframe) => Math.abs(keyframe.time - time) < tolerance) ?? null
}

export const previousKeyframe = <T extends Timed>(list: readonly T[] | null | undefined, time: number) =>
  sortKeyframes(list).findLast((keyframe) => keyframe.time < time - FRAME_TOLERANCE) ?? null

export const nextKeyframe = <T extends Timed>(list: readonly T[] | null | undefined, time: number) =>
  sortKeyframes(list).find((keyframe) => keyframe.time > time + FRAME_TOLERANCE) ?? null

export const percentOf = (value: number, total: number) =>
  total > 0 ? clamp((value / total) * 100, 0, 100) : 0

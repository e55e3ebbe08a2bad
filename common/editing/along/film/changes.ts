import { isRemapped, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { sourceWaysOf } from '../../ops/limits'

export const ROUNDING = 1e-9

export const isSame = (a: number, b: number) => Math.abs(a - b) < ROUNDING

export const hasSameRange = (a: TimelineClip, b: TimelineClip) =>
  isSame(sourceRangeOf(a).in, sourceRangeOf(b).in) && isSame(sourceRangeOf(a).out, sourceRangeOf(b).out)

/** Whether more than its place changed: its edges, the stretch of source that it shows, or its speed. */
export const isTrimmed = (old: TimelineClip, now: TimelineClip) =>
  !isSame(old.duration, now.duration) || !hasSameRange(old, now) || old.speed !== now.speed

export const sourceOf = ({ mediaId, url, path }: TimelineClip) => mediaId ?? url ?? path

/** Whether a clip runs the other way now, or plays another copy that does. */
export const isTurned = (old: TimelineClip, now: TimelineClip) =>
  Boolean(old.isReversed) !== Boolean(now.isReversed) ||
  (old.reversedMediaPath ?? null) !== (now.reversedMediaPath ?? null)

/** How much of a clip was taken away at its beginning; less than nothing when it grew there. */
export const headTrimmed = (old: TimelineClip, now: TimelineClip) =>
  isRemapped(old) && isRemapped(now)
    ? old.timeRemap.keyframes[0]!.time - now.timeRemap.keyframes[0]!.time
    : sourceWaysOf(old).toClip(sourceRangeOf(now).in)

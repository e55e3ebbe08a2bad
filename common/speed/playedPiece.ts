import { evaluateTimeRemap } from '@/common/keyframes'
import { isRemapped, type TimelineClip } from '@/common/project'
import { clipTimeToSourceTime, sourceRangeOf } from './speed'
import type { SpeedTimeMap } from './timeMap'

/** What a clip plays of its source between two times after its start, in source seconds. */
export function playedBetween(
  clip: TimelineClip,
  from: number,
  to: number,
  length?: number,
  map?: SpeedTimeMap,
) {
  const keyframes = isRemapped(clip) ? clip.timeRemap.keyframes : []
  const turns = keyframes.map(({ time }) => time).filter((time) => time > from && time < to)
  const places = [from, ...turns, to].map((time) =>
    clipTimeToSourceTime(clip, evaluateTimeRemap(time, keyframes), length, map),
  )
  return { in: Math.min(...places), out: Math.max(...places) }
}

/**
 * The piece of its source that a clip plays, whatever the way through it. Once a time remap is switched on, the in and
 * out points mean the whole range that this may reach.
 */
export function playedPiece(clip: TimelineClip) {
  const range = sourceRangeOf(clip)
  if (!isRemapped(clip)) return range
  const played = playedBetween(clip, 0, clip.duration)
  return { in: Math.max(range.in, played.in), out: Math.min(range.out, played.out) }
}

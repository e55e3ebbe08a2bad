import { clipEnd, type TimelineClip } from '@/common/project'

/** A gap or overlap shorter than a film frame is a rounding, not an intention. */
const SEAM_SNAP_S = 1 / 24

const closest = (times: number[], to: number) => {
  const away = (time: number) => Math.abs(time - to)
  return times.filter((time) => away(time) < SEAM_SNAP_S).toSorted((a, b) => away(a) - away(b))[0]
}

/** Joins a clip to its neighbours where only a hair lies between, and keeps its picture in place. */
export function seamSnap(clips: TimelineClip[], start: number, duration: number, clip: TimelineClip) {
  const result = { ...clip }
  let from = Number(start)
  let to = from + Number(duration)
  const before = closest(clips.filter((other) => other.start < from).map(clipEnd), from)
  if (before !== undefined && before !== from) {
    for (const key of ['inPoint', 'sourceIn'] as const)
      if (result[key] != null) result[key] = Math.max(0, Number(result[key]) - (from - before))
    from = before
  }
  const starts = clips.map((other) => other.start).filter((time) => time > from)
  const after = closest(starts, to)
  if (after !== undefined && after !== to) {
    for (const key of ['outPoint', 'sourceOut'] as const)
      if (result[key] != null) result[key] = Number(result[key]) + (after - to)
    to = after
  }
  if (from !== Number(start) || to !== Number(start) + Number(duration)) result.duration = to - from
  return { start: from, duration: to - from, clip: result }
}

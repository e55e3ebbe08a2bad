import { clipEnd, type TimelineClip } from '@/common/project'

/** A gap or overlap shorter than a film frame is a rounding, not an intention. */
const SEAM_SNAP_S = 1 / 24

const closest = (times: number[], to: number) => {
  let best: number | undefined
  for (const time of times)
    if (Math.abs(time - to) < (best === undefined ? SEAM_SNAP_S : Math.abs(best - to))) best = time
  return best
}

/** Joins a clip to its neighbours where only a hair lies between, and keeps its picture in place. */
export function seamSnap(clips: TimelineClip[], start: number, duration: number, clip: TimelineClip) {
  const result = { ...clip }
  let from = Number(start)
  let to = from + Number(duration)
  const others = clips.map((other) => ({ start: Number(other.start), end: Number(clipEnd(other)) }))

  const before = closest(
    others.filter((other) => other.start < from).map((other) => other.end),
    from,
  )
  if (before !== undefined && before !== from) {
    for (const key of ['inPoint', 'sourceIn'] as const)
      if (result[key] != null) result[key] = Math.max(0, Number(result[key]) - (from - before))
    from = before
  }
  const after = closest(
    others.filter((other) => other.start > from).map((other) => other.start),
    to,
  )
  if (after !== undefined && after !== to) {
    for (const key of ['outPoint', 'sourceOut'] as const)
      if (result[key] != null) result[key] = Number(result[key]) + (after - to)
    to = after
  }
  if (from !== Number(start) || to !== Number(start) + Number(duration)) result.duration = to - from
  return { start: from, duration: to - from, clip: result }
}

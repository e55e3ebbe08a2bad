import { clamp } from '@/common/basics'
import { CUT_TOLERANCE_S, clipEnd, SHORTEST_BY_HAND_S, type TimelineClip } from '@/common/project'
import { wholeFrames } from '@/common/time'
import { ONE_DAY, type SourceStretch } from './source'

export interface TrimOrigin {
  start: number
  duration: number
  source: SourceStretch
  fps?: number
  /** How far the edges may go without covering a neighbour. */
  earliest: number
  latest: number
}

export type TrimmedClip = ReturnType<typeof result>

/** Free room around a clip on its track; a neighbour that it overlaps already does not bound it. */
export function roomAround(clips: readonly TimelineClip[], clip: TimelineClip) {
  let earliest = 0
  let latest = Number.POSITIVE_INFINITY
  for (const other of clips) {
    if (other.id === clip.id) continue
    if (clipEnd(other) <= clip.start + CUT_TOLERANCE_S) earliest = Math.max(earliest, clipEnd(other))
    else if (other.start >= clipEnd(clip) - CUT_TOLERANCE_S) latest = Math.min(latest, other.start)
  }
  return { earliest: Math.min(earliest, clip.start), latest: Math.max(latest, clipEnd(clip)) }
}

const reach = ({ source, fps }: TrimOrigin, from: number, to: number) =>
  source.endless ? ONE_DAY : wholeFrames(source.toClip(to) - source.toClip(from), fps)

function result({ source, ...origin }: TrimOrigin, start: number, duration: number) {
  const head = start - origin.start
  const inPoint = Math.max(source.from, source.toSource(head))
  // A text or graphic pulled back past its beginning lasts longer instead.
  const outPoint = source.free ? inPoint + duration * source.rate : source.toSource(head + duration)
  return { start, duration, inPoint, outPoint }
}

/** The clip with its end at `end`, as far as its source, its shortest length and its neighbour let it go. */
export function trimEndTo(origin: TrimOrigin, end: number) {
  const { start, duration, source, latest } = origin
  const shortest = Math.min(SHORTEST_BY_HAND_S, duration)
  const longest = Math.min(duration + reach(origin, source.out, source.to), latest - start)
  const length = clamp(end - start, shortest, Math.max(shortest, longest))
  return result(origin, start, length)
}

/** The clip with its start at `start`; its end stays. */
export function trimStartTo(origin: TrimOrigin, start: number) {
  const { duration, source, earliest } = origin
  const end = origin.start + duration
  const shortest = Math.min(SHORTEST_BY_HAND_S, duration)
  const lowest = Math.max(earliest, origin.start - reach(origin, source.from, source.in))
  const from = clamp(start, Math.min(lowest, end - shortest), end - shortest)
  return result(origin, from, end - from)
}

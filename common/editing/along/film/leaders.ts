import { countPassing } from '@/common/basics'
import { clipEnd, isRemapped, isSameTime, SAME_TIME_S, type TimelineClip } from '@/common/project'
import { isSameSpeed } from '@/common/speed'
import { isOnlyMoved, momentsOf } from '../../ops/moments'
import { headTrimmed, isSame, isTrimmed, isTurned, sourceOf } from './changes'

/** Whether both play the same way through their source, of which one can be a part. */
function isSameRemap(one: TimelineClip, other: TimelineClip): boolean {
  if (!isRemapped(one) || !isRemapped(other) || !isSameSpeed(one.speed, other.speed)) return false
  const [from, to] = [one.timeRemap.keyframes, other.timeRemap.keyframes]
  const by = to[0]!.time - from[0]!.time
  const isThere = ({ time, value }: (typeof to)[number], i: number) =>
    isSame(value, to[i]!.value) && isSame(time + by, to[i]!.time)
  return from.length === to.length && from.every(isThere)
}

/** From the moments of one clip to those at which another one shows the same first. */
export function wayTo(one: TimelineClip, other: TimelineClip): (time: number) => number {
  const by = other.start - one.start
  const isOther = sourceOf(one) !== sourceOf(other) || isTurned(one, other)
  if (isOther || (!isTrimmed(one, other) && one.timeRemap === other.timeRemap)) return (time) => time + by
  if (isSameRemap(one, other)) return (time) => time + by - headTrimmed(one, other)
  // A still has one picture, and pieces of its time.
  const [from, to] = [one, other].map((clip) => momentsOf({ ...clip, freezeSourceTime: undefined }))
  return (time) => other.start + to!.toTimes(from!.toMedium(time - one.start))[0]!
}

/** Where a clip can turn round in its source. */
const turnsOf = (clip: TimelineClip) => [
  clip.start,
  ...(isRemapped(clip) ? clip.timeRemap.keyframes : [])
    .map(({ time }) => clip.start + time)
    .filter((time) => time > clip.start && time < clipEnd(clip)),
  clipEnd(clip),
]

/** A stretch of a clip that an edit has left, in the times of before, and where each of its moments lies now. */
interface Stretch {
  now: Pick<TimelineClip, 'start' | 'duration'>
  from: number
  to: number
  /** For how long its last picture stands still then. */
  still?: number | false
  place(time: number): number
}

/** A clip that others belong to, and what is left of it. */
export interface Leader {
  from: number
  to: number
  left: readonly Stretch[]
  /** How far it was moved, where nothing else became of it. */
  by?: number
}

/** Of a whole one nothing is lost, even where its parts don't reach. */
export function leaderOf(old: TimelineClip, parts: readonly TimelineClip[], isWhole = false): Leader {
  const [from, to] = [old.start, clipEnd(old)]
  const [first] = parts
  if (first && parts.length === 1 && isOnlyMoved(old, first)) {
    const by = first.start - from
    return { from, to, by, left: [{ now: first, from, to, place: (time) => time + by }] }
  }
  const left = parts.map((now, i) => {
    const shown = turnsOf(now).map(wayTo(now, old))
    return {
      now,
      from: isWhole && i === 0 ? from : Math.max(from, Math.min(...shown)),
      to: isWhole && i === parts.length - 1 ? to : Math.min(to, Math.max(...shown)),
      still: now.isFreezeFrame && Math.max(0, now.duration - old.duration),
      place: wayTo(old, now),
    }
  })
  return { from, to, left }
}

/** How far a clip was moved that is whole and as fast as before, even if it was split; null for others. */
export function shiftOf({ from, to, left, by: whole }: Leader): number | null {
  if (whole !== undefined) return whole
  const [first] = left
  if (!first) return null
  const by = first.place(from) - from
  let reached = from
  for (const one of left) {
    const isNext = isSameTime(one.from, reached) && isSameTime(one.place(one.from) - one.from, by)
    if (!isNext || !isSameTime(one.place(one.to) - one.to, by)) return null
    reached = one.to
  }
  return isSameTime(reached, to) ? by : null
}

/** How much more of a clip is seen at its beginning and end than before, in the time of now. */
export function grownBy({ from, to, left, by }: Leader): [head: number, tail: number] {
  const [first, last] = [left[0], left.at(-1)]
  if (by !== undefined || !first || !last) return [0, 0]
  return [first.place(from) - first.now.start, clipEnd(last.now) - last.place(to)]
}

/** The place with which a clip shares most time; none when it shares nothing. */
export function mostShared<Place extends Pick<Stretch, 'from' | 'to'>>(
  { start, duration }: TimelineClip,
  places: readonly Place[],
): Place | undefined {
  let found: Place | undefined
  let most = SAME_TIME_S
  for (const place of places) {
    const shared = Math.min(start + duration, place.to) - Math.max(start, place.from)
    if (shared > most) [found, most] = [place, shared]
  }
  return found
}

/** Finds which of many places, of which none lies in another, a clip shares time with. */
export function sharing<Place extends Pick<Stretch, 'from' | 'to'>>(places: readonly Place[]) {
  const row = places.toSorted((one, other) => one.from - other.from)
  return ({ start, duration }: TimelineClip): Place[] => {
    const first = countPassing(row, ({ to }) => to <= start)
    let behind = first
    while (behind < row.length && row[behind]!.from < start + duration - SAME_TIME_S) behind++
    return row.slice(first, behind)
  }
}

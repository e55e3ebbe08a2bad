import {
  clipEnd,
  inTimeOrder,
  isMainTrack,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import { withClips } from './find'
import { isFreeAmong, overlaps } from './ripple'
import { seamSnap } from './seam'

/** Places summed up in two ways differ in their last digits. */
const EPSILON = 1e-6

export function insertClip(track: TimelineTrack, clip: TimelineClip): TimelineTrack {
  const clips = [...track.clips, clip]
  return withClips(track, isMainTrack(track) ? inTimeOrder(clips) : clips)
}

/** Places a new clip: where it wants to be when it is free there, else behind the track's last clip. */
export function placeClip(track: TimelineTrack, clip: TimelineClip): TimelineTrack {
  if (isFreeAmong(track.clips, clip)) return insertClip(track, clip)
  // Times from outside are often off by a rounding; that is no reason to send a clip to the end.
  const joined = seamSnap(track.clips, clip.start, clip.duration, clip)
  if (joined.duration > 0 && isFreeAmong(track.clips, joined))
    return insertClip(track, { ...joined.clip, start: joined.start })
  return insertClip(track, { ...clip, start: trackEnd(track) })
}

/** Where a clip that was dropped on others comes to lie: beside the first one in its way. */
export function freeStart(others: TimelineClip[], duration: number, wanted: number): number {
  const start = Math.max(0, wanted)
  const isFree = (place: number) => place >= 0 && isFreeAmong(others, { start: place, duration })
  const hit = others.find((clip) => overlaps(clip, start, duration))
  if (!hit) return start
  const isBehind = start + duration / 2 > hit.start + hit.duration / 2
  const end = Math.max(...others.map(clipEnd))
  const places = [isBehind ? clipEnd(hit) : hit.start - duration, wanted > end / 2 ? end : 0]
  return places.find(isFree) ?? nearestFree(others, duration, wanted)
}

/** The nearest start at which a clip lies on no other. */
export function nearestFree(others: readonly TimelineClip[], duration: number, wanted: number): number {
  const isFree = (start: number) => start >= 0 && isFreeAmong(others, { start, duration })
  const start = Math.max(0, wanted)
  if (isFree(start)) return start
  const distance = (place: number) => Math.abs(place - start)
  return others
    .flatMap((clip) => [clipEnd(clip), clip.start - duration])
    .sort((one, other) => distance(one) - distance(other))
    .find(isFree)!
}

const span = (clip: TimelineClip) => ({ start: clip.start, end: clipEnd(clip) })

/**
 * The offset nearest to `wanted` at which none of the moved clips covers another clip of its track. Packed
 * tracks are left out by the caller: they make room by themselves.
 */
export function freeOffset(
  tracks: readonly TimelineTrack[],
  moved: ReadonlySet<string>,
  wanted: number,
): number {
  const lanes = tracks
    .map(({ clips }) => ({
      movers: clips.filter((clip) => moved.has(clip.id)).map(span),
      obstacles: clips.filter((clip) => !moved.has(clip.id)).map(span),
    }))
    .filter((lane) => lane.movers.length)
  const least = 0 - Math.min(...lanes.flatMap((lane) => lane.movers.map((mover) => mover.start)))
  const isFree = (offset: number) =>
    lanes.every(({ movers, obstacles }) =>
      movers.every((mover) =>
        obstacles.every(
          (other) =>
            mover.start + offset >= other.end - EPSILON || mover.end + offset <= other.start + EPSILON,
        ),
      ),
    )

  const nearest = Math.max(least, wanted)
  if (isFree(nearest)) return nearest
  const edges = lanes.flatMap(({ movers, obstacles }) =>
    movers.flatMap((mover) =>
      obstacles.flatMap((other) => [other.end - mover.start, other.start - mover.end]),
    ),
  )
  return (
    edges
      .filter((offset) => offset >= least - EPSILON)
      .sort((a, b) => Math.abs(a - wanted) - Math.abs(b - wanted))
      .find(isFree) ?? 0
  )
}

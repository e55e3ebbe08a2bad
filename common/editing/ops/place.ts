import {
  clipEnd,
  inTimeOrder,
  isMainTrack,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import { withClips } from './find'
import { overlaps } from './ripple'
import { seamSnap } from './seam'

/** Adds a clip to a track's list; the main track keeps time order. */
export function insertClip(track: TimelineTrack, clip: TimelineClip): TimelineTrack {
  const clips = [...track.clips, clip]
  return withClips(track, isMainTrack(track) ? inTimeOrder(clips) : clips)
}

/** Places a new clip: where it wants to be when it is free there, else behind the track's last clip. */
export function placeClip(track: TimelineTrack, clip: TimelineClip): TimelineTrack {
  const isFree = (start: number, duration: number) =>
    !track.clips.some((other) => overlaps(other, start, duration))
  if (isFree(clip.start, clip.duration)) return insertClip(track, clip)
  // Times from outside are often off by a rounding; that is no reason to send a clip to the end.
  const joined = seamSnap(track.clips, clip.start, clip.duration, clip)
  if (joined.duration > 0 && isFree(joined.start, joined.duration))
    return insertClip(track, { ...joined.clip, start: joined.start })
  return insertClip(track, { ...clip, start: trackEnd(track) })
}

/** Where a clip that was dropped on others comes to lie: beside the first one in its way. */
export function freeStart(others: TimelineClip[], duration: number, wanted: number): number {
  const start = Math.max(0, wanted)
  const hit = others.find((clip) => overlaps(clip, start, duration))
  if (!hit) return start
  const beside =
    start + duration / 2 > hit.start + hit.duration / 2 ? clipEnd(hit) : Math.max(0, hit.start - duration)
  if (!others.some((clip) => clip !== hit && overlaps(clip, beside, duration))) return beside
  const end = Math.max(...others.map(clipEnd))
  return wanted > end / 2 ? end : 0
}

/** The nearest start at which a clip lies on no other. */
export function nearestFree(others: readonly TimelineClip[], duration: number, wanted: number): number {
  const isFree = (start: number) => start >= 0 && !others.some((clip) => overlaps(clip, start, duration))
  const start = Math.max(0, wanted)
  if (isFree(start)) return start
  const distance = (place: number) => Math.abs(place - start)
  return others
    .flatMap((clip) => [clipEnd(clip), clip.start - duration])
    .filter(isFree)
    .reduce((best, place) => (distance(place) < distance(best) ? place : best), Number.POSITIVE_INFINITY)
}

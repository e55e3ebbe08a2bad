import { clamp } from '@/common/basics'
import {
  clipEnd,
  type EditorState,
  isMainTrack,
  SAME_TIME_S,
  SHORTEST_CLIP_S,
  type TimelineClip,
} from '@/common/project'
import { withEnd, withStart } from './edges'
import { type FoundClip, mapTrackClips } from './find'
import { headroom } from './limits'
import { rippleTrack } from './ripple'

/**
 * Moves one edge of a clip by hand, as far as its source and its neighbours let it. On the main track later
 * clips make room or close up.
 */
export function nudgeEdge(
  state: EditorState,
  found: FoundClip,
  edge: 'start' | 'end',
  by: number,
): EditorState {
  const { clip, track } = found
  const room = headroom(state, clip)
  const main = isMainTrack(track)
  const end = clipEnd(clip)
  const others = track.clips.filter((other) => other !== clip)
  if (edge === 'end') {
    const next = Math.min(
      ...others.filter((other) => other.start >= end - SAME_TIME_S).map((other) => other.start),
    )
    const limit = main ? room.end : Math.min(room.end, Math.max(0, next - end))
    const delta = clamp(by, Math.min(0, SHORTEST_CLIP_S - clip.duration), limit)
    return delta ? resized(state, found, withEnd(clip, clip.duration + delta), main) : state
  }
  const previous = Math.max(
    0,
    ...others.filter((other) => clipEnd(other) <= clip.start + SAME_TIME_S).map(clipEnd),
  )
  const limit = main ? room.start : Math.min(room.start, Math.max(0, clip.start - previous))
  const delta = clamp(by, -limit, Math.max(0, clip.duration - SHORTEST_CLIP_S))
  if (!delta) return state
  const trimmed = withStart(clip, clip.start + delta)
  return resized(state, found, main ? { ...trimmed, start: clip.start } : trimmed, main)
}

/** Puts a clip of another length in place of one; where it `closesUp`, those behind it make room or follow. */
export function resized(
  state: EditorState,
  { clip, track }: FoundClip,
  next: TimelineClip,
  closesUp: boolean,
): EditorState {
  const placed = mapTrackClips(state, track.id, (one) => (one === clip ? next : one))
  return closesUp
    ? rippleTrack(placed, track.id, { from: clipEnd(clip), by: next.duration - clip.duration })
    : placed
}

import { clipEnd, type EditorState, inTimeOrder, type TimelineTrack } from '@/common/project'
import { findTrack } from './find'
import { ledOn } from './links'
import { isHeld } from './locks'
import { rearrange } from './ripple'

const EPSILON = 0.000001

function apart(track: TimelineTrack, led: ReadonlySet<string>): TimelineTrack['clips'] {
  let end = Number.NEGATIVE_INFINITY
  let moved = false
  const clips = inTimeOrder(track.clips).map((clip) => {
    // A sound stays with its picture; at the end of the edit it changes to a free track.
    const gives = clip.start < end - EPSILON && !isHeld(track, clip) && !led.has(clip.id)
    const next = gives ? { ...clip, start: end } : clip
    moved ||= gives
    end = Math.max(end, clipEnd(next))
    return next
  })
  return moved ? clips : track.clips
}

/** Later clips of a track make room for a longer one before them, and their sounds go with them. */
export function pushApart(state: EditorState, trackId: string): EditorState {
  const track = findTrack(state, trackId)
  return track ? rearrange(state, trackId, apart(track, ledOn(state, track))) : state
}

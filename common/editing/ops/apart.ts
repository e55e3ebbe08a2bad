import { clipEnd, type EditorState, inTimeOrder, type TimelineTrack } from '@/common/project'
import { findTrack, mapAllClips } from './find'
import { withinNeighbours } from './follow'
import { ledOn, soundsOf } from './links'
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

/** Later clips of a track make room for a longer one before them, whose sound ends where the next one begins. */
export function pushApart(state: EditorState, trackId: string): EditorState {
  const track = findTrack(state, trackId)
  if (!track) return state
  const clips = apart(track, ledOn(state, track))
  const pushed = rearrange(state, trackId, clips)
  const stayed = new Set(clips)
  const sounds = new Set(
    track.clips.filter((clip) => stayed.has(clip)).flatMap(({ id }) => soundsOf(state, id)),
  )
  if (!sounds.size) return pushed
  const homes = new Map(pushed.tracks.flatMap((home) => home.clips.map(({ id }) => [id, home] as const)))
  return mapAllClips(pushed, (clip) => {
    const home = sounds.has(clip.id) ? homes.get(clip.id) : undefined
    return home && !isHeld(home, clip) ? withinNeighbours(clip, home) : clip
  })
}

import { clipEnd, type EditorState, SAME_TIME_S, type TimelineClip } from '@/common/project'
import { withEnd, withStart } from './edges'
import { findClip } from './find'
import { isBoundToPicture, soundsOf } from './links'
import { isHeld } from './locks'
import { replaceClips } from './replace'
import { rippleTrack } from './ripple'
import { goesOn } from './takes'
import { resized } from './trim'

/** Takes away what a clip plays before or behind a time, with its sounds there, and closes the gap. */
export const trimAway = (side: 'start' | 'end') =>
  function trim(state: EditorState, { clipId, time }: { clipId: string; time: number }): EditorState {
    const found = findClip(state.tracks, clipId)
    if (!found) return state
    const { clip, track } = found
    const isBehind = (edge: number) => edge > time + SAME_TIME_S
    const isBefore = (edge: number) => edge < time - SAME_TIME_S
    const staysWhole = (one: TimelineClip) =>
      side === 'start' ? !isBefore(one.start) : !isBehind(clipEnd(one))
    const goesWhole = (one: TimelineClip) =>
      side === 'start' ? !isBehind(clipEnd(one)) : !isBefore(one.start)
    if (staysWhole(clip) || goesWhole(clip)) return state
    const later = withStart(clip, time)
    // It stays where it begins, since its sounds would come to lie before the film on the way there; a sound stays with its
    // picture.
    const start = isBoundToPicture(state, clip) ? later.start : clip.start
    const trimmed = side === 'start' ? { ...later, start } : withEnd(clip, time - clip.start)
    const sounds = new Set(soundsOf(state, clipId))
    const rest = replaceClips(resized(state, found, trimmed, false), (one, on) => {
      if (!sounds.has(one.id) || isHeld(on, one)) return undefined
      if (goesWhole(one))
        return on.clips.some((next) => goesOn({ clip: one, picture: clip }, next)) ? undefined : []
      // Of a voice that goes on behind its picture, as much is heard behind the new end.
      const late = side === 'end' ? clipEnd(one) - clipEnd(clip) : 0
      return late > SAME_TIME_S ? [withEnd(one, time + late - one.start)] : undefined
    })
    return rippleTrack(rest, track.id, { from: clipEnd(clip), by: trimmed.duration - clip.duration })
  }

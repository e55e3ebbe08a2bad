import {
  canCutAt,
  clipEnd,
  type EditorState,
  isMainTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import type { EditorContextValue } from '@/ui/editor/state'
import { findClip } from './selection'

/** The clip that a split at the playhead cuts: the selected one of an upper track, else the main track's. */
export function splitTargetAt(
  tracks: readonly TimelineTrack[],
  selectedClipId: string | null,
  time: number,
): TimelineClip | null {
  const selected = findClip(tracks, selectedClipId)
  if (selected && !isMainTrack(selected.track) && canCutAt(selected.clip, time)) return selected.clip
  for (const track of tracks) {
    const clip = isMainTrack(track) && track.clips.find((candidate) => canCutAt(candidate, time))
    if (clip) return clip
  }
  return null
}

export function splitAtPlayhead({ getState, dispatch, playhead }: EditorContextValue) {
  const { tracks, selectedClipId } = getState()
  const splitTime = playhead.getTime()
  const clip = splitTargetAt(tracks, selectedClipId, splitTime)
  if (clip) dispatch({ type: 'SPLIT_CLIP', payload: { clipId: clip.id, splitTime } })
}

function selectedAt({ tracks, selectedClipId }: EditorState, time: number) {
  const selected = findClip(tracks, selectedClipId)
  if (!selected || selected.track.locked) return null
  return canCutAt(selected.clip, time) ? selected : null
}

/** Keeps the part of the selected clip behind the playhead. */
export function trimLeftAtPlayhead({ getState, dispatch, playhead }: EditorContextValue) {
  const time = playhead.getTime()
  const selected = selectedAt(getState(), time)
  if (!selected) return
  const { clip, track } = selected
  dispatch({
    type: 'TRIM_CLIP_LEFT',
    payload: {
      clipId: clip.id,
      trackId: track.id,
      newStart: time,
      newDuration: clipEnd(clip) - time,
      newInPoint: clipTimeToSourceTime(clip, time - clip.start),
    },
  })
}

/** Keeps the part of the selected clip before the playhead. */
export function trimRightAtPlayhead({ getState, dispatch, playhead }: EditorContextValue) {
  const time = playhead.getTime()
  const selected = selectedAt(getState(), time)
  if (!selected) return
  const { clip, track } = selected
  dispatch({
    type: 'TRIM_CLIP',
    payload: { clipId: clip.id, trackId: track.id, newDuration: time - clip.start },
  })
}

import { actionWith, type EditorAction } from '@/common/editing'
import { isMainTrack, type TimelineClip, type TimelineTrack } from '@/common/project'
import type { Draft } from './draft'
import { isOver } from './lay'
import { Unfit } from './unfit'

/** Edits that take away what a run laid on a track before. */
export function emptying(draft: Draft, track: TimelineTrack | null): EditorAction[] {
  const clipIds = track && !track.locked ? track.clips.filter(draft.isOld).map(({ id }) => id) : []
  return clipIds.length > 0
    ? [actionWith('DELETE_SELECTED_CLIPS', { clipIds, forceRipple: isMainTrack(track!) })]
    : []
}

/** Refuses a place that clips of the user's take, unless they agreed that these go. */
export function makingRoom(
  draft: Draft,
  track: TimelineTrack | null,
  place?: Pick<TimelineClip, 'start' | 'duration'>,
): EditorAction[] {
  const isInTheWay = (clip: TimelineClip) => draft.isUsers(clip) && (!place || isOver(clip, place))
  if (track && !draft.mayReplace && track.clips.some(isInTheWay)) {
    draft.kept.add(track.name)
    throw new Unfit(`auf „${track.name}“ liegen eigene Clips`)
  }
  return emptying(draft, track)
}

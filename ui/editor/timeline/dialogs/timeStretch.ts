import { type EditorAction, isEndless } from '@/common/editing'
import { type EditorState, findClip, type TimelineClip } from '@/common/project'
import { DEFAULT_SPEED } from '@/common/speed'
import { chosenAt } from '@/ui/editor/commands'

/** With the one that somebody has clicked all chosen ones that move as it does, or stand still; sounds follow their pictures. */
export function stretchedWith(state: EditorState, clip: TimelineClip) {
  const found = findClip(state.tracks, clip.id)
  if (!state.selectedClipIds.includes(clip.id)) return found ? [found] : []
  return chosenAt(state, (one) => isEndless(one) === isEndless(clip))
}

/** So many percent as long. */
export function stretchActions(meant: ReturnType<typeof stretchedWith>, percent: number): EditorAction[] {
  const trackIds = new Set(meant.map(({ track }) => track.id))
  return [
    ...meant.map(({ clip: { id: clipId, speed } }): EditorAction => {
      const slower = { ...DEFAULT_SPEED, ...speed, mode: 'standard' as const, rate: 100 / percent }
      return { type: 'UPDATE_CLIP_SPEED', payload: { clipId, speed: slower } }
    }),
    ...[...trackIds].map(
      (trackId): EditorAction => ({ type: 'CLEANUP_TRACK_OVERLAPS', payload: { trackId } }),
    ),
  ]
}

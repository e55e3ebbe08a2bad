import { type EditorAction, isEndless } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { DEFAULT_SPEED } from '@/common/speed'
import { chosenWith } from '@/ui/editor/commands'

/** All chosen clips that move as the clicked one does, or stand still. */
export const stretchedWith = (state: EditorState, clip: TimelineClip) =>
  chosenWith(state, clip, (one) => isEndless(one) === isEndless(clip))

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

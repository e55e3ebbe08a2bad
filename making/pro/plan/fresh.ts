import type { EditorAction } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'

const pieceOf = ({ start, duration, mediaId, inPoint, outPoint, props }: TimelineClip) =>
  JSON.stringify([start, duration, mediaId, inPoint, outPoint, props?.text])

/** Leaves out what was worked out for clips that somebody has moved, cut or deleted meanwhile. */
export function stillFitting(
  actions: readonly EditorAction[],
  before: Pick<EditorState, 'tracks'>,
  now: Pick<EditorState, 'tracks'>,
): EditorAction[] {
  const pieces = ({ tracks }: typeof now) =>
    new Map(tracks.flatMap(({ clips }) => clips.map((clip) => [clip.id, pieceOf(clip)])))
  const [old, current] = [pieces(before), pieces(now)]
  return actions.filter(({ payload }) => {
    const clipId = (payload as { clipId?: string } | null)?.clipId
    return !clipId || old.get(clipId) === current.get(clipId)
  })
}

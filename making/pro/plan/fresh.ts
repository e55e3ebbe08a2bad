import type { EditorAction } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { textsOf } from '@/common/text'

const pieceOf = (clip: TimelineClip) =>
  JSON.stringify([clip.start, clip.duration, clip.mediaId, clip.inPoint, clip.outPoint, textsOf(clip)])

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

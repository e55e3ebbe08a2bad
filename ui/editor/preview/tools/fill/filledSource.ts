import { actionWith, type EditorAction, heldClips, piecesOf, sameShownLater } from '@/common/editing'
import { type EditorState, type MediaItem, playsSame, type TimelineClip } from '@/common/project'
import { sourceStretchOf } from '@/common/timeline'

/** Where a filled copy begins in its film, and how long it is; both in seconds. */
interface FilledPart {
  start: number
  seconds: number
}

/** Seconds by which a clip may show more than when the work began. */
const ROUNDING_S = 0.1

/**
 * The changes by which a clip plays a filled copy of its film, in all pieces that it was cut into meanwhile; one that
 * was trimmed longer, changed or locked stays as it is.
 */
export function filledPieces(
  { tracks, media }: Pick<EditorState, 'media' | 'tracks'>,
  clip: TimelineClip,
  medium: MediaItem | undefined,
  filled: MediaItem,
  part: FilledPart,
) {
  const held = heldClips(tracks)
  const pieces = piecesOf(tracks, clip.id)
  // The sound of a film may last longer than its picture, and so than its copy.
  const sent = sourceStretchOf(clip, medium)
  const open = pieces.filter((piece) => {
    const shown = !held.has(piece.id) && playsSame(media, clip, piece) && sourceStretchOf(piece, medium)
    return sent && shown && shown.start > sent.start - ROUNDING_S && shown.end < sent.end + ROUNDING_S
  })
  return {
    actions: open.flatMap((piece) => filledSourceActions(piece, medium, filled, part)),
    isWhole: pieces.length > 0 && open.length === pieces.length,
  }
}

/** It is as steady, clean and has the same looks as before. */
function filledSourceActions(
  clip: TimelineClip,
  medium: Pick<MediaItem, 'masterClipEffects' | 'changeOf'> | undefined,
  filled: MediaItem,
  { start, seconds }: FilledPart,
): EditorAction[] {
  const { newInPoint, newOutPoint, ...source } = sameShownLater(filled, clip, -start)
  const { masterClipEffects, changeOf } = medium ?? {}
  const updates = {
    masterClipEffects,
    changeOf: changeOf && { ...changeOf, from: changeOf.from + start },
  }
  return [
    { type: 'UPDATE_MEDIA', payload: { mediaId: filled.id, updates } },
    actionWith('REPLACE_CLIP_SOURCE', {
      ...source,
      newInPoint: Math.max(0, newInPoint),
      newOutPoint: Math.min(seconds, newOutPoint),
      newSourceDuration: seconds,
    }),
  ]
}

import { type EditorAction, newSourceOf } from '@/common/editing'
import type { MediaItem, TimelineClip } from '@/common/project'

/** Where a filled copy begins in its film, and how long it is; both in seconds. */
interface FilledPart {
  start: number
  seconds: number
}

/** The changes by which a clip plays a filled copy of its film, as steady, clean and with the same looks as before. */
export function filledSourceActions(
  clip: TimelineClip,
  medium: Pick<MediaItem, 'masterClipEffects'> | undefined,
  filled: MediaItem,
  { start, seconds }: FilledPart,
): EditorAction[] {
  const inPoint = clip.inPoint ?? clip.sourceIn ?? 0
  const outPoint = clip.outPoint ?? clip.sourceOut
  const { masterClipEffects } = medium ?? {}
  const looks: EditorAction[] = masterClipEffects?.length
    ? [{ type: 'UPDATE_MEDIA', payload: { mediaId: filled.id, updates: { masterClipEffects } } }]
    : []
  return [
    ...looks,
    {
      type: 'REPLACE_CLIP_SOURCE',
      payload: {
        clipId: clip.id,
        ...newSourceOf(filled),
        newInPoint: Math.max(0, inPoint - start),
        ...(outPoint !== undefined && { newOutPoint: Math.min(seconds, outPoint - start) }),
        newSourceDuration: seconds,
        sameTakeFrom: start,
      },
    },
  ]
}

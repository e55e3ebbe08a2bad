import { type EditorAction, newSourceOf } from '@/common/editing'
import type { MediaItem, TimelineClip } from '@/common/project'

/** Where a filled copy begins in its film, and how long it is; both in seconds. */
interface FilledPart {
  start: number
  seconds: number
}

/** The changes by which a clip plays a filled copy of its film, as steady and with the same looks as before. */
export function filledSourceActions(
  clip: TimelineClip,
  medium: Pick<MediaItem, 'masterClipEffects'> | undefined,
  filled: MediaItem,
  { start, seconds }: FilledPart,
): EditorAction[] {
  const inPoint = clip.inPoint ?? clip.sourceIn ?? 0
  const outPoint = clip.outPoint ?? clip.sourceOut
  const { stabilization } = clip
  const { masterClipEffects } = medium ?? {}
  const actions: EditorAction[] = [
    {
      type: 'REPLACE_CLIP_SOURCE',
      payload: {
        clipId: clip.id,
        ...newSourceOf(filled),
        newInPoint: Math.max(0, inPoint - start),
        ...(outPoint !== undefined && { newOutPoint: Math.min(seconds, outPoint - start) }),
        newSourceDuration: seconds,
      },
    },
  ]
  if (masterClipEffects?.length)
    actions.unshift({
      type: 'UPDATE_MEDIA',
      payload: { mediaId: filled.id, updates: { masterClipEffects } },
    })
  if (stabilization) {
    const corrections = stabilization.corrections.map((one) => ({ ...one, time: one.time - start }))
    actions.push({
      type: 'SET_STABILIZATION',
      payload: { clipId: clip.id, stabilization: { ...stabilization, corrections } },
    })
  }
  return actions
}

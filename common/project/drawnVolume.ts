import { isRecord } from '@/common/basics'
import type { TimelineClip } from './clip'

/** Beside a drawn volume, fades and giving way to speech once had no effect; such clips sound as they did. */
export function drawnAsHeard(clip: TimelineClip): TimelineClip {
  const next = isRecord(clip.renderedFrom) ? { ...clip, renderedFrom: drawnAsHeard(clip.renderedFrom) } : clip
  if (!isRecord(clip.keyframes) || !clip.keyframes.volume?.length) return next
  const { props } = next
  const { fadeIn, fadeOut, fadeInCut, fadeOutCut, ...audio } = next.audio ?? {}
  return {
    ...next,
    ...(isRecord(next.audio) && { audio }),
    ...(isRecord(props) && props.isDuckable && { props: { ...props, duckAmount: 0 } }),
  }
}

import { keyframeValueAt } from '@/common/keyframes'
import type { ActiveClip } from '@/common/timeline'

/** Clip-local seconds at which a clip's keyframes are read. */
export const clipTimeOf = (clip: Pick<ActiveClip, 'timelineClipTime' | 'clipTime'>) =>
  clip.timelineClipTime ?? clip.clipTime

/** A property as keyed at the clip's present time, else as set. */
export function clipPropertyAt<Value = number>(
  clip: ActiveClip,
  key: string,
  fallback: Value,
  time = clipTimeOf(clip),
): Value {
  if (clip.keyframes?.[key]?.length) return keyframeValueAt(clip.keyframes, key, time, fallback)
  return (clip.props?.[key] as Value | null | undefined) ?? fallback
}

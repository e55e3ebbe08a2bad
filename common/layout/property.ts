import { keyframeValueAt } from '@/common/keyframes'
import { CLIP_PROPERTIES } from '@/common/project'
import { type ActiveClip, mediaFrameRate, mediumTime, timeRemapAt } from '@/common/timeline'

/** Clip-local seconds at which a clip's keyframes are read. */
export const clipTimeOf = (clip: Pick<ActiveClip, 'timelineClipTime' | 'clipTime'>) =>
  clip.timelineClipTime ?? clip.clipTime

/** The same after the clip's time remap, for pictures that move by themselves. */
export const ownTimeOf = (clip: ActiveClip) => timeRemapAt(clip.timeRemap, clipTimeOf(clip))

/** Likewise for pictures that repeat: after a cut they go on where they were. */
export const loopTimeOf = (clip: ActiveClip) => (clip.inPoint ?? 0) + ownTimeOf(clip)

/** Seconds of the medium at which the shown picture lies, for what was measured there. */
export const pictureTimeOf = (clip: ActiveClip) =>
  mediumTime(clip, clip.clipTime, mediaFrameRate(clip.mediaItem))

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

export const PLACEMENT = ['posX', 'posY', 'scale', 'rotation', 'opacity'] as const
export type Placement = Record<(typeof PLACEMENT)[number], number>

/** Keyed or fixed placement of a clip, before anything moves it further. */
export const placementOf = (clip: ActiveClip): Placement =>
  Object.fromEntries(
    PLACEMENT.map((key) => [key, Number(clipPropertyAt(clip, key, CLIP_PROPERTIES[key].initial))]),
  ) as Placement

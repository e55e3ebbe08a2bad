import { CLIP_PROPERTIES } from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import { type ActiveClip, mediaFrameRate, mediumTime, timeRemapAt } from '@/common/timeline'

/** Clip-local seconds at which a clip's keyframes are read. */
export const clipTimeOf = (clip: Pick<ActiveClip, 'timelineClipTime' | 'clipTime'>) =>
  clip.timelineClipTime ?? clip.clipTime

/** The same after the clip's time remap, for pictures that move by themselves. */
export const ownTimeOf = (clip: ActiveClip) => timeRemapAt(clip.timeRemap, clipTimeOf(clip))

/** Likewise for pictures that repeat: at the speed of their clip, and after a cut they go on where they were. */
export const loopTimeOf = (clip: ActiveClip) => clipTimeToSourceTime(clip, ownTimeOf(clip))

/** Seconds of the medium at which the shown picture lies, for what was measured there. */
export function pictureTimeOf(clip: ActiveClip, hasPicturesBetween = true): number {
  const time = mediumTime(clip, clip.clipTime, mediaFrameRate(clip.mediaItem))
  // Where a clip that runs backwards was cut between two of them, this lies in the one before.
  return hasPicturesBetween ? time : Math.max(time, mediumTime(clip, clip.clipTime) - 1e-4)
}

export const PLACEMENT = ['posX', 'posY', 'scale', 'rotation', 'opacity'] as const
export type Placement = Record<(typeof PLACEMENT)[number], number>

/** A clip's own placement, before anything moves it further. */
export const placementOf = (clip: ActiveClip): Placement =>
  Object.fromEntries(
    PLACEMENT.map((key) => [key, Number(clip.props?.[key] ?? CLIP_PROPERTIES[key].initial)]),
  ) as Placement

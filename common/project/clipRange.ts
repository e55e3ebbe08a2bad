import type { TimelineClip, TimeRemap } from './clip'
import { clipIs } from './clipKinds'

/** Both spellings of a source range, for writing into a clip. */
export const sourceRange = (start: number, end: number) => ({
  inPoint: start,
  sourceIn: start,
  outPoint: end,
  sourceOut: end,
})

/** The fields of a clip that plays all there is of its source. */
export const wholeSource = (duration: number) => ({
  duration,
  originalDuration: duration,
  ...sourceRange(0, duration),
})

export type RemappedClip = TimelineClip & { timeRemap: TimeRemap }

/** Whether a time remap bends the clip's time; a single keyframe leads nowhere. */
export const isRemapped = <Clip extends Pick<TimelineClip, 'timeRemap'>>(
  clip: Clip,
): clip is Clip & { timeRemap: TimeRemap } =>
  clip.timeRemap?.enabled === true && clip.timeRemap.keyframes?.length > 1

/** Whether a clip may last as long as wanted, since no source bounds it. */
export const isFreeDurationClip = (
  clip: Partial<Pick<TimelineClip, 'type' | 'isToneGenerator'>> | null | undefined,
) => !!clip && (clipIs(clip, 'endless') || clip.isToneGenerator === true)

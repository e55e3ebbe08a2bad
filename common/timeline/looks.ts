import { holdsLooks, type TimelineClip, type TimelineTrack } from '@/common/project'
import { timelineEnd } from './clipOrder'
import { END_TOLERANCE, SAME_INSTANT } from './sourceTime'

/** A clip that lays a look over the film. */
export type EffectClip = Pick<
  TimelineClip,
  'id' | 'start' | 'duration' | 'effectId' | 'effectParams' | 'enabled' | 'disabled' | 'props'
>

const isEffectClipActive = ({ start, duration, enabled, disabled }: EffectClip, time: number) =>
  enabled !== false && !disabled && time >= start - SAME_INSTANT && time < start + duration - SAME_INSTANT

/** The looks over a moment of the film, the track in front last. Its last picture keeps them at its end. */
export function effectClipsAt(
  tracks: readonly TimelineTrack[],
  time: number,
  end = timelineEnd(tracks),
): EffectClip[] {
  const at = Math.min(time, end - END_TOLERANCE)
  return tracks
    .filter((track) => holdsLooks(track) && !track.hidden)
    .toReversed()
    .flatMap(({ clips }) => clips.filter((clip) => clip.type === 'effect' && isEffectClipActive(clip, at)))
}

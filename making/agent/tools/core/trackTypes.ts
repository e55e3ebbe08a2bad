/*
 * Matches clips to tracks by the kind of clip, counts the tracks kept at the top and finds what a
 * time span would overlap.
 */
import {
  CLIP_KINDS,
  type ClipType,
  playsOn,
  type TimelineClip,
  type TimelineTrack,
  type TrackType,
  trackKind,
} from '@/common/project'

export const trackTypeForClip = (type: ClipType): TrackType => CLIP_KINDS[type].track

/**
 * Both must agree: what the track holds matches the clip's home track, and playsOn accepts the
 * pair.
 */
export const clipFitsTrack = (type: TrackType, clipType: ClipType): boolean =>
  trackKind({ type }).holds === trackKind({ type: trackTypeForClip(clipType) }).holds &&
  playsOn({ type }, { type: clipType })

/** How many tracks at the top want to stay there. */
export function topTrackCount({ tracks }: { tracks: readonly TimelineTrack[] }): number {
  const first = tracks.findIndex((track) => !track.onTop)
  // No such track means all are onTop, or there are none.
  return first < 0 ? tracks.length : first
}

/** Touching clips do not overlap. */
export const overlappingClip = (
  { clips }: TimelineTrack,
  { start, duration }: Pick<TimelineClip, 'start' | 'duration'>,
) => clips.find((clip) => start < clip.start + clip.duration && start + duration > clip.start)

import type { TimelineClip } from './clip'
import type { TimelineTrack } from './track'

/** The main video track: its clips follow one another from 0 without gaps, and it can't be deleted. */
export function isMainTrack(track: Pick<TimelineTrack, 'id' | 'name' | 'isMainTrack'>): boolean {
  return track.id === 't1' || track.name === 'Main Track' || track.isMainTrack === true
}

export const clipEnd = (clip: Pick<TimelineClip, 'start' | 'duration'>) => clip.start + clip.duration

/** Where the last clip ends; 0 for a track without clips. */
export const trackEnd = (track: Pick<TimelineTrack, 'clips'>) =>
  track.clips.reduce((end, clip) => Math.max(end, clipEnd(clip)), 0)

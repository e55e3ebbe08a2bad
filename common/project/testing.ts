// Clips and tracks for tests.
import type { TimelineClip } from './clip'
import type { TimelineTrack } from './track'

/** A clip that plays its source from the start at normal speed. */
export const clip = (
  id: string,
  start: number,
  duration: number,
  more: Partial<TimelineClip> = {},
): TimelineClip => ({
  id,
  type: 'video',
  mediaId: 'm',
  title: id,
  start,
  duration,
  inPoint: 0,
  outPoint: duration,
  originalDuration: 1000,
  props: { opacity: 100, scale: 100, volume: 100 },
  keyframes: {},
  ...more,
})

export const track = (
  id: string,
  clips: TimelineClip[],
  more: Partial<TimelineTrack> = {},
): TimelineTrack => ({
  id,
  name: id,
  type: id.startsWith('a') ? 'audio' : 'video',
  clips,
  ...more,
})

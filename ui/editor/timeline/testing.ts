import type { TimelineClip, TimelineTrack } from '@/common/project'

export const clip = (
  id: string,
  start: number,
  duration: number,
  more: Partial<TimelineClip> = {},
): TimelineClip => ({ id, title: id, type: 'video', start, duration, inPoint: 0, ...more })

export const track = (
  id: string,
  clips: TimelineClip[],
  more: Partial<TimelineTrack> = {},
): TimelineTrack => ({ id, name: id, type: 'video', clips, ...more })

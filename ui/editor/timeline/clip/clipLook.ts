import type { TimelineClip } from '@/common/project'

const NARROWEST = 3

export const clipWidth = (clip: Pick<TimelineClip, 'duration'>, pxPerSec: number) =>
  Math.max(NARROWEST, clip.duration * pxPerSec)

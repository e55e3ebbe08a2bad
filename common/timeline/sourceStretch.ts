import { isPath } from '@/common/media'
import { isRemapped, type MediaItem, type TimelineClip } from '@/common/project'
import { clipFile } from './clipFile'
import { clipWindow, mediumTime } from './sourceTime'

type File = Pick<MediaItem, 'path' | 'url' | 'duration'>

export interface SourceStretch {
  path: string
  /** Source seconds. */
  start: number
  end: number
}

/** The part of its own file that a clip plays; none for clips without a film on this machine. What stands has one moment. */
export function sourceStretchOf(clip: TimelineClip, media?: File | null): SourceStretch | null {
  const path = clipFile(clip, media)
  const still = clip.freezeSourceTime ?? (clip.type === 'image' ? 0 : null)
  const range = still === null ? clipWindow(clip, media?.duration) : { start: still, end: still }
  if (!isPath(path) || !range) return null
  const ends = [mediumTime(clip, range.start), mediumTime(clip, range.end)]
  return { path, start: Math.min(...ends), end: Math.max(...ends) }
}

/** Whether another file can take the place of a clip's own: some play a copy, stand still or have times of their own. */
export const runsForwards = (clip: TimelineClip): boolean =>
  !clip.isReversed && clip.freezeSourceTime === undefined && !isRemapped(clip)

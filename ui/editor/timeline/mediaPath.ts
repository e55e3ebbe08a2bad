import { isPath } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'
import { clipFile } from '@/common/timeline'

/** The file that a clip's sound and pictures are read from: the light copy once there is one. */
export function mediaSourcePath(clip: TimelineClip, media: MediaItem | undefined): string | null {
  const file = (media?.proxyStatus === 'ready' && media.proxyPath) || clipFile(clip, media)
  return isPath(file) ? file : null
}

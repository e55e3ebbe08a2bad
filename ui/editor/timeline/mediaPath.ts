import { filePathOf } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'

/** The file that a clip's sound and pictures are read from: the light copy once there is one. */
export function mediaSourcePath(
  clip: Pick<TimelineClip, 'path' | 'url'>,
  media: MediaItem | undefined,
): string | null {
  if (media?.proxyStatus === 'ready' && media.proxyPath) return media.proxyPath
  return media?.path || clip.path || localPath(clip.url) || localPath(media?.url) || null
}

const localPath = (address: string | null | undefined) =>
  address?.startsWith('local-media://') ? filePathOf(address) : null

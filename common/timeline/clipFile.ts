import { filePathOf } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'

/** The file that a clip plays: that of its medium, which may have got another one or another place since the clip took it. */
export const clipFile = (
  clip: Pick<TimelineClip, 'path' | 'url' | 'src'>,
  medium: Pick<MediaItem, 'path' | 'url'> | null | undefined,
): string => filePathOf(medium?.path || medium?.url || clip.path || clip.url || clip.src)

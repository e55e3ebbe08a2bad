import type { MediaItem } from '@/common/project'

type Medium = Pick<MediaItem, 'id' | 'url' | 'path' | 'thumbnail' | 'duration'>

/** What `REPLACE_CLIP_SOURCE` has to know of the medium that a clip plays from then on. */
export const newSourceOf = ({ id, url, path, thumbnail, duration }: Medium) => ({
  newMediaId: id,
  newUrl: url ?? undefined,
  newPath: path ?? undefined,
  newThumbnail: thumbnail ?? undefined,
  newSourceDuration: duration,
})

import type { MediaItem } from '@/common/project'
import type { OutsideMedia } from './types'

/** A picture or clip from outside, as the project lists it under the name that the plan gives it. */
export const outsideItem = (name: string, media: OutsideMedia, source: string): MediaItem => ({
  id: media.id,
  assetUUID: media.id,
  name,
  type: media.type,
  duration: media.type === 'image' ? 0 : (media.duration ?? 0),
  width: media.width ?? undefined,
  height: media.height ?? undefined,
  url: media.url ?? null,
  path: media.path,
  source,
})

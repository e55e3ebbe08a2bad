import { type MediaItem, sourceRange, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'

type Medium = Pick<MediaItem, 'id' | 'url' | 'path' | 'thumbnail' | 'duration'>

/** What `REPLACE_CLIP_SOURCE` has to know of the medium that a clip plays from then on. */
export const newSourceOf = ({ id, url, path, thumbnail, duration }: Medium) => ({
  newMediaId: id,
  newUrl: url ?? undefined,
  newPath: path ?? undefined,
  newThumbnail: thumbnail ?? undefined,
  newSourceDuration: duration,
})

/** The same of a take, from a file in which it lies so many seconds later. */
export function sameShownLater(medium: Medium | undefined, clip: TimelineClip, by: number) {
  const { in: from, out: to } = sourceRangeOf(clip)
  const times = { newInPoint: from + by, newOutPoint: to + by, sameTakeFrom: -by }
  return { clipId: clip.id, ...(medium && newSourceOf(medium)), ...times }
}

/** A film in a photo's place is as fast and as loud as any: how long the photo stays is no speed. */
export const playingInstead = (clip: TimelineClip, { type }: Pick<MediaItem, 'type'>): TimelineClip =>
  clip.type === 'image' && type === 'video'
    ? {
        ...clip,
        type,
        ...sourceRange(0, clip.duration),
        speed: undefined,
        props: { ...clip.props, volume: 100 },
      }
    : clip

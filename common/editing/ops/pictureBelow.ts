import type { Size } from '@/common/geometry'
import { backThroughMatrix, savedPictureAt } from '@/common/layout'
import { isLed, isPinned } from '@/common/motion'
import { clipEnd, type MediaItem, type Point, type TimelineClip, type TimelineTrack } from '@/common/project'
import { parentIdOf } from '@/common/timeline'

/** A timeline, with what its pictures are fitted into. */
export interface Film {
  tracks: readonly TimelineTrack[]
  media: ReadonlyMap<string, MediaItem>
  frame: Size
}

/** Whether a clip has its place from a film below it; one that others lead has it from them. */
export const isHeldOnFilm = (clip: TimelineClip) => !parentIdOf(clip) && (isPinned(clip) || isLed(clip))

export const isOver = (clip: TimelineClip) => (other: TimelineClip) =>
  other.id !== clip.id && other.start < clipEnd(clip) && clip.start < clipEnd(other)

/** The pictures that are seen below a clip, from above. */
export function picturesBelow(clip: TimelineClip, { tracks }: Pick<Film, 'tracks'>): TimelineClip[] {
  const own = tracks.findIndex(({ clips }) => clips.some(({ id }) => id === clip.id))
  const isPicture = ({ type, disabled }: TimelineClip) => (type === 'video' || type === 'image') && !disabled
  return tracks
    .slice(own + 1)
    .flatMap(({ clips, hidden }) => (hidden ? [] : clips.filter(isOver(clip))))
    .filter((one) => isPicture(one) && !isHeldOnFilm(one))
}

/** Code moves a picture only for a moment. */
export const pictureOf = (clip: TimelineClip, { media, frame }: Film, time: number) =>
  savedPictureAt(
    { ...clip, props: { ...clip.props, expressions: undefined } },
    media.get(clip.mediaId ?? ''),
    frame,
    time,
  )

/** The way from a place of the frame into a picture, and whether that is seen there; null where numbers can't say it. */
export function placeIn(clip: TimelineClip, film: Film, time: number, place: Point) {
  const picture = pictureOf(clip, film, time)
  const back = picture && backThroughMatrix(picture.matrix)
  if (!back) return null
  const { x, y } = back(place)
  const { x0, y0, x1, y1 } = picture.seen
  return { back, isSeen: x >= x0 && x <= x1 && y >= y0 && y <= y1 }
}

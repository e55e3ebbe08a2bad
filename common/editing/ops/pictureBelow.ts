import { countPassing, keptFor, numberOr } from '@/common/basics'
import { isCaption } from '@/common/captions'
import { getEffectDefinition } from '@/common/effects'
import type { Size } from '@/common/geometry'
import { backThroughMatrix, type PicturePlace, savedPictureAt, transformToClipRect } from '@/common/layout'
import { isLed, isPinned } from '@/common/motion'
import {
  clipEnd,
  inTimeOrder,
  type MediaItem,
  type Point,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { multiplyMat4, scalingMat4, translationMat4 } from '@/common/space'
import { parentIdOf } from '@/common/timeline'

/** A timeline, with what its pictures are fitted into. */
export interface Film {
  tracks: readonly TimelineTrack[]
  media: ReadonlyMap<string, MediaItem>
  frame: Size
}

/** A clip, and that of the composition through which it is seen. */
export interface SeenClip extends TimelineClip {
  within?: SeenClip
}

/** Whether a clip has its place from a film below it; one that others lead has it from them. */
export const isHeldOnFilm = (clip: TimelineClip) => !parentIdOf(clip) && (isPinned(clip) || isLed(clip))

/** Neither itself nor the pictures within it, which have its id before their own. */
export const isOver = (clip: TimelineClip) => (other: TimelineClip) =>
  !`${other.id}/`.startsWith(`${clip.id}/`) && other.start < clipEnd(clip) && clip.start < clipEnd(other)

/** Clips in time order, of which none lies in another. */
type Row = readonly TimelineClip[]

/** Those of a row that share time with a clip. */
function sharedIn(row: Row, clip: TimelineClip): Row {
  const first = countPassing(row, (one) => clipEnd(one) <= clip.start)
  const end = clipEnd(clip)
  let behind = first
  while (behind < row.length && row[behind]!.start < end) behind++
  return row.slice(first, behind).filter(({ id }) => id !== clip.id)
}

const isPicture = (clip: TimelineClip) =>
  (clip.type === 'video' || clip.type === 'image') && !clip.disabled && !isHeldOnFilm(clip)

const isTitle = (clip: TimelineClip) => clip.type === 'text' && !isCaption(clip) && !parentIdOf(clip)

export const isSign = ({ type }: TimelineClip) => type === 'sticker' || type === 'shape'

const rowsIn = (tracks: Film['tracks'], isWanted: (clip: TimelineClip) => boolean): Row[] =>
  tracks.map(({ clips, hidden }) => (hidden ? [] : inTimeOrder(clips.filter(isWanted))))

/** A thousand marks ask for them at once. */
const sorted = keptFor((tracks: Film['tracks']) => ({
  pictures: rowsIn(tracks, isPicture),
  titles: rowsIn(tracks, isTitle),
  signs: rowsIn(tracks, isSign),
  leadTitles: new Set(
    tracks.flatMap(({ clips }) => clips.map((clip) => clip.type === 'text' && parentIdOf(clip))),
  ),
  trackOf: new Map(tracks.flatMap(({ clips }, at) => clips.map(({ id }) => [id, at]))),
}))

export const leadsTitle = ({ id }: TimelineClip, { tracks }: Film) => sorted(tracks).leadTitles.has(id)

export const titlesWith = (clip: TimelineClip, { tracks }: Pick<Film, 'tracks'>) =>
  sorted(tracks).titles.flatMap((row) => sharedIn(row, clip))

export const signsWith = (clip: TimelineClip, { tracks }: Film) =>
  sorted(tracks).signs.flatMap((row) => sharedIn(row, clip))

/** Grain, light and the like lie over what people mean. */
export const isVeil = ({ blendMode, props }: TimelineClip): boolean =>
  (blendMode ?? 'normal') !== 'normal' || numberOr(props?.opacity, 100) < 50

/** The pictures that are seen below a clip, from above; those that are looked through come last. */
export function picturesBelow(clip: TimelineClip, { tracks }: Pick<Film, 'tracks'>): TimelineClip[] {
  const { pictures, trackOf } = sorted(tracks)
  const below = pictures.slice((trackOf.get(clip.id) ?? -1) + 1).flatMap((row) => sharedIn(row, clip))
  return below.toSorted((one, other) => Number(isVeil(one)) - Number(isVeil(other)))
}

export function picturesAbove(clip: TimelineClip, { tracks }: Film): TimelineClip[] {
  const { pictures, trackOf } = sorted(tracks)
  return pictures.slice(0, trackOf.get(clip.id)).flatMap((row) => sharedIn(row, clip))
}

/** Whether parts of a picture were taken out of it, such as a green screen, for something else to be seen there. */
export const isCutOut = ({ props, bezierMasks = [], effectInstances = [] }: TimelineClip): boolean =>
  Boolean((props?.mask as { enabled?: boolean } | undefined)?.enabled) ||
  bezierMasks.length > 0 ||
  effectInstances.some(
    ({ effectId, enabled }) => enabled !== false && getEffectDefinition(effectId)?.category === 'keying',
  )

/** Percent of the frame that nobody sees. */
const EDGE = 0.1

/** Whether a picture takes the whole frame, and nothing is seen through it. */
export function fillsFrame(clip: TimelineClip, medium: MediaItem | undefined, frame: Size): boolean {
  const { blendMode = 'normal', props: { opacity = 100 } = {} } = clip
  if (opacity < 100 || blendMode !== 'normal' || isCutOut(clip)) return false
  const { x, y, w, h } = transformToClipRect(clip, medium, frame)
  return Math.max(x, y) < EDGE && Math.min(x + w, y + h) > 100 - EDGE
}

/** Code moves a picture only for a moment. */
export function pictureOf(clip: SeenClip, film: Film, time: number): PicturePlace | null {
  const { media, frame } = film
  const still = { ...clip, props: { ...clip.props, expressions: undefined } }
  const picture = savedPictureAt(still, media.get(clip.mediaId ?? ''), frame, time)
  if (!picture || !clip.within) return picture
  const around = pictureOf(clip.within, film, time)
  // A composition's picture is as large as the frame, and counted in shares of that.
  const steps = [translationMat4(0.5, 0.5, 0), scalingMat4(1 / frame.width, 1 / frame.height, 1)]
  return around && { ...picture, matrix: [...steps, picture.matrix].reduce(multiplyMat4, around.matrix) }
}

/** The way from a place of the frame into a picture, and whether it lies on that and is seen; null where that is unknown. */
export function placeIn(
  clip: SeenClip,
  film: Film,
  time: number,
  place: Point,
): { back: (place: Point) => Point; isOn: boolean; isSeen: boolean } | null {
  const picture = pictureOf(clip, film, time)
  const back = picture && backThroughMatrix(picture.matrix)
  if (!back) return null
  const { x, y } = back(place)
  const isOn = Math.min(x, y) >= 0 && Math.max(x, y) <= 1
  const { x0, y0, x1, y1 } = picture.seen
  const isLetThrough = !clip.within || placeIn(clip.within, film, time, place)?.isSeen === true
  return { back, isOn, isSeen: isLetThrough && x >= x0 && x <= x1 && y >= y0 && y <= y1 }
}

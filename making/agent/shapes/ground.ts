import { fillsFrame } from '@/common/editing'
import type { Size } from '@/common/geometry'
import { graphicTrackInsertIndex } from '@/common/graphics'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  holdsWords,
  inTimeOrder,
  isDrawn,
  isMainTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { topTrackCount } from '../tools/core/trackTypes'
import { isOpaque } from './color'
import type { ShapeSpec } from './spec'

type Box = Pick<ShapeSpec, 'shapeType' | 'x' | 'y' | 'w' | 'h'>

export const coversCanvas = ({ shapeType, x, y, w, h }: Box, canvas: Size) =>
  shapeType === 'rectangle' && x <= 1 && y <= 1 && x + w >= canvas.width - 1 && y + h >= canvas.height - 1

/** Whether a shape would hide all behind it: no veil, no frame around the picture, no flash. */
export const hidesAll = (spec: ShapeSpec, canvas: Size): boolean =>
  coversCanvas(spec, canvas) &&
  (spec.gradient
    ? spec.gradient.gradient.stops.every((stop) => stop.opacity === 100)
    : spec.fill !== 'none' && (spec.fillOpacity ?? 100) === 100) &&
  spec.opacity === 100 &&
  spec.blendMode === 'normal' &&
  !spec.animations.some(({ property, to }) => property === 'opacity' && to < 100)

export interface Film extends Pick<EditorState, 'tracks'> {
  media?: EditorState['media']
}

type Span = Pick<TimelineClip, 'start' | 'duration'>

/** Whether nothing is seen behind a clip. */
export function fillsPicture({ media = [] }: Film, clip: TimelineClip, canvas: Size): boolean {
  const { type, mediaId, props } = clip
  const isWhole = ['video', 'image'].includes(type) || (type === 'solid' && isOpaque(props?.solidColor))
  const medium = media.find(({ id }) => id === mediaId)
  return isWhole && fillsFrame(clip, medium, canvas)
}

/** Until when clips that fill the picture hide all behind them, from a time on without a gap. */
function hiddenUntil(full: TimelineClip[], start: number): number {
  let until = start
  for (const clip of inTimeOrder(full))
    if (clip.start < until + CUT_TOLERANCE_S) until = Math.max(until, clipEnd(clip))
  return until
}

export const areTogether = (one: Span, other: Span) =>
  one.start < other.start + other.duration && one.start + one.duration > other.start

/** Where a new track of pictures goes: below the words that are seen meanwhile, which it would hide. */
export function belowWords(film: Film, span: Span, canvas: Size): number {
  const { tracks } = film
  const isCovered = ({ clips }: TimelineTrack) =>
    clips.some((one) => areTogether(one, span) && fillsPicture(film, one, canvas))
  const cover = tracks.findIndex((track) => isMainTrack(track) || (!track.hidden && isCovered(track)))
  const lowest = tracks.slice(0, Math.max(0, cover)).findLastIndex(holdsWords)
  return Math.max(graphicTrackInsertIndex(tracks), topTrackCount(film), lowest + 1)
}

/** Told of a clip that nobody sees or hears, by its track or by what fills the picture above that. */
export function hiddenNotes(film: Film, clip: TimelineClip, canvas: Size): string[] {
  const own = film.tracks.findIndex(({ clips }) => clips.some(({ id }) => id === clip.id))
  // A locked track has not taken it.
  if (own < 0) return []
  const track = film.tracks[own]!
  if (track.hidden) return ['nobody sees it: its track is hidden']
  if (track.muted && clip.type === 'audio') return ['nobody hears it: its track is muted']
  const full = film.tracks
    .slice(0, own)
    .filter((track) => isDrawn(track) && !track.hidden)
    .flatMap(({ clips }) => clips.filter((one) => !one.disabled && areTogether(one, clip)))
    .filter((one) => fillsPicture(film, one, canvas))
  if (!isDrawn(track) || hiddenUntil(full, clip.start) <= clipEnd(clip) - CUT_TOLERANCE_S) return []
  return [
    `nobody sees it: its track lies below ${listed(full)}, which fill the picture — it needs one above them`,
  ]
}

/** How what is no footage gets a place of its own in the film. */
export function roomBetween({ tracks }: Film): string {
  const main = tracks.find(isMainTrack)
  const way = main
    ? `add it above them, then move_clip it there with trackId ${main.id}: they make room`
    : 'first move_clip those behind it, the last one first'
  return `If it was to go before or between clips, ${way}`
}

const listed = (clips: TimelineClip[]) => clips.map(({ id }) => id).join(', ')

/**
 * Where the track of something that fills the picture belongs: below all, or right above the pictures that would always
 * hide it. The note tells the model where something hides something.
 */
export function groundIn(film: Film, { start, duration }: Span, canvas: Size) {
  const end = start + duration
  const pictures = film.tracks
    .filter((track) => isDrawn(track) && !holdsWords(track) && !track.hidden)
    .flatMap(({ clips }) => clips.filter((clip) => !clip.disabled))
  const there = pictures.filter((clip) => areTogether(clip, { start, duration }))
  const full = there.filter((clip) => fillsPicture(film, clip, canvas))
  const above = (clips: TimelineClip[]) =>
    film.tracks.findIndex((track) => track.clips.some((clip) => clips.includes(clip)))
  const lowest = film.tracks.length
  if (hiddenUntil(full, start) < end - CUT_TOLERANCE_S)
    return {
      position: lowest,
      ...(there.length > 0 && {
        note: `it is seen around ${listed(there)}, which lie over it: to hide them, add_track a video track at position ${above(there)} and move_clip it there. ${roomBetween(film)}`,
      }),
    }
  const ids = listed(full)
  const isOfWholeFilm = pictures.every(
    (clip) => clip.start > start - CUT_TOLERANCE_S && clipEnd(clip) < end + CUT_TOLERANCE_S,
  )
  return isOfWholeFilm
    ? {
        position: lowest,
        note: `it lies behind ${ids}, which fill the picture and hide it: a scale below 100 shows it around them`,
      }
    : {
        position: above(full),
        note: `it hides ${ids} while it lasts. If it was to lie behind them, delete it, give them a scale below 100 and add it again. ${roomBetween(film)}`,
      }
}

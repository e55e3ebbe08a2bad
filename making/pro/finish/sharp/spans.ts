import { clamp, groupedBy, thousandths } from '@/common/basics'
import { isHeld } from '@/common/editing'
import { type EditorState, footageOf, isRemapped, type MediaItem } from '@/common/project'
import { clipWindow } from '@/common/timeline'
import { groupUses, MARGIN_S, pictureStart, type Use } from '@/making/excerpts'
import type { SharpPiece, SharpSpan } from './types'

const TOLERANCE_S = 0.05

const OUTSIDE = new Set([
  ...['webSearch', 'webVideo', 'webImage', 'stockVideo', 'stockPhoto', 'aiVideo', 'aiImage'],
  ...['stock', 'pexels', 'pixabay', 'web'],
])

type Outside = MediaItem & { webSource?: unknown }

const isOutsideClip = (medium: MediaItem): boolean =>
  Boolean(medium.outsideClip || (medium as Outside).webSource) || OUTSIDE.has(medium.source ?? '')

type Film = Pick<EditorState, 'tracks' | 'media'>

/** In seconds of the footage. */
interface FootageUse extends Use {
  /** The footage itself, also where the clip plays a piece of it. */
  origin: MediaItem
  /** Where the piece begins in it. */
  offset: number
}

/** Which footage of the user's the clips of a run show. Their own clips keep their files. */
export function footageUses({ tracks, media }: Film): FootageUse[] {
  const byId = new Map(media.map((item) => [item.id, item]))
  return tracks.flatMap((track) =>
    track.clips.flatMap((clip): FootageUse[] => {
      const item = byId.get(clip.mediaId ?? '')
      const isPlain = !clip.isReversed && !isRemapped(clip)
      if (clip.type !== 'video' || !item || !clip.runId || !isPlain || isHeld(track, clip)) return []
      const { medium: origin, offset } = footageOf(clip, media)!
      const window = clipWindow(clip, item.duration)
      if (!window || isOutsideClip(origin) || !(origin.sourceUrl || origin.originalPath)) return []
      return [{ clip, origin, a: window.start + offset, b: window.end + offset, offset }]
    }),
  )
}

/** The stretches that are worth having in the best quality. */
export function sharpSpans(film: Film): SharpSpan[] {
  return [...groupedBy(footageUses(film), ({ origin }) => origin)].flatMap(([media, uses]) =>
    groupUses(uses).map(({ a, b }) => ({
      mediaId: media.id,
      media,
      startS: pictureStart(Math.max(0, a - MARGIN_S), media.fps),
      endS: thousandths(clamp(b + MARGIN_S, 0, media.duration || Number.POSITIVE_INFINITY)),
      firstUseS: a,
      lastUseS: b,
    })),
  )
}

type Stretch = Pick<SharpSpan, 'mediaId' | 'startS' | 'endS'>

export const covers = (there: Stretch, wanted: Stretch): boolean =>
  there.mediaId === wanted.mediaId &&
  there.startS <= wanted.startS + TOLERANCE_S &&
  there.endS >= wanted.endS - TOLERANCE_S

type Piece = Pick<SharpPiece, 'mediaId' | 'startS' | 'duration'>

const holds = ({ startS, duration }: Piece, from: number, to: number) =>
  from >= startS - TOLERANCE_S && to <= startS + duration + TOLERANCE_S

/** Whether a clip shows nothing outside of a piece. */
export const liesIn = ({ a, b }: FootageUse, piece: Piece) => holds(piece, a, b)

/** Whether a piece has all that the clips of a span show, its margin aside. */
export const serves = (piece: Piece, { mediaId, firstUseS, lastUseS }: SharpSpan) =>
  piece.mediaId === mediaId && holds(piece, firstUseS, lastUseS)

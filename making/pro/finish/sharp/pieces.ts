/*
 * Finds the sharp pieces that a project holds and builds the edits that move clips onto one. The
 * clips come from footageUses, which measures them in seconds of the footage even where they play
 * an excerpt of it. They are then repointed with their own offsets, and rescaled where the new
 * file has another shape. Nothing is changed here: the caller gets actions to apply.
 */
import { hundredths } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import { fitInto } from '@/common/geometry'
import { fitOf } from '@/common/layout'
import { canvasOf, type EditorState, type MediaItem, type TimelineClip } from '@/common/project'
import { clock, repointActions } from '@/making/excerpts'
import { footageUses, liesIn } from './spans'
import type { SharpPiece } from './types'

type Film = Pick<EditorState, 'tracks' | 'media' | 'canvasSettings' | 'canvasWidth' | 'canvasHeight'>

interface Size {
  width?: number | null
  height?: number | null
}

/** How much larger a clip must be drawn so that it is as wide as before; 1 when nothing is known. */
function scaleFactor({ props }: Pick<TimelineClip, 'props'>, old: Size, now: Size, canvas: Size): number {
  const sized = ({ width, height }: Size) => ({ width: Number(width), height: Number(height) })
  const shown = (size: Size) => fitInto(sized(size), sized(canvas), fitOf({ props })).width
  // On a canvas of 1920×1080, a 1280×720 file fitted inside is 1920 wide and a 1440×1080 file is
  // 1440 wide, so the factor is 1920 / 1440 = 1.333.
  const factor = shown(old) / shown(now)
  // Sizes that are missing can end in NaN, infinity or 0 here, and the clip then keeps its scale.
  return Number.isFinite(factor) && factor > 0 ? factor : 1
}

/** Keeps the size of a clip whose new file has another shape, also where it grows or shrinks on the way. */
function rescaling(clip: TimelineClip, old: Size, now: Size, canvas: Size): EditorAction[] {
  const factor = scaleFactor(clip, old, now, canvas)
  const before = clip.props?.scale ?? 100
  const scale = hundredths(before * factor)
  if (Math.abs(scale - before) <= 0.01) return []
  // Keyframes hold scales of their own, so they need the same factor: 90 becomes 120 where the
  // clip goes from 100 to 133.33.
  const steps = clip.keyframes?.scale ?? []
  return [
    actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, props: { scale } }),
    ...steps.map(({ value }, keyframeIndex) =>
      actionWith('SET_KEYFRAME_VALUE', {
        clipId: clip.id,
        property: 'scale',
        keyframeIndex,
        value: hundredths(Number(value) * factor),
      }),
    ),
  ]
}

/** Those that the project has already. */
export const piecesIn = ({ media }: Pick<EditorState, 'media'>): SharpPiece[] =>
  media.flatMap(({ id, source, excerptOf, excerptStartS, duration, path, url, ...facts }) =>
    source === 'sharp' && excerptOf && excerptStartS !== undefined && duration && path
      ? [
          {
            mediaId: excerptOf,
            saved: { id, path, url: url ?? '' },
            width: facts.width ?? null,
            height: facts.height ?? null,
            fps: facts.fps ?? null,
            duration,
            startS: excerptStartS,
            from: 'project' as const,
          },
        ]
      : [],
  )

export function pieceActions(film: Film, piece: SharpPiece): EditorAction[] {
  // Clips that are on this piece already are left out, so applying it again does not scale them
  // twice. A clip that reaches beyond the piece keeps its file.
  const uses = footageUses(film).filter(
    (use) => use.origin.id === piece.mediaId && use.clip.mediaId !== piece.saved.id && liesIn(use, piece),
  )
  const origin = uses[0]?.origin
  if (!origin) return []
  const { width, height, fps, duration, startS } = piece
  const endS = startS + duration
  const { sourceUrl, originalPath, name = 'Video' } = origin
  const meta: Partial<MediaItem> = {
    ...(width && height && { width, height }),
    ...(fps && { fps }),
    duration,
    source: 'sharp',
    ...(sourceUrl && { sourceUrl }),
    ...(originalPath && { originalPath }),
  }
  // Seconds from the start of the footage to the start of the file that a clip plays now. For an
  // excerpt from 600 on, the in point 5 means second 605, which is 2.4 in a piece that starts at
  // 602.6.
  const offsets = new Map(uses.map(({ clip, offset }) => [clip.id, offset]))
  const span = {
    mediaId: origin.id,
    media: origin,
    source: '',
    startS,
    endS,
    clipIds: [...offsets.keys()],
  }
  const label = `${name} (scharf ${clock(startS)}–${clock(endS)})`
  return [
    ...repointActions(film, span, piece.saved, label, { meta, shiftOf: ({ id }) => offsets.get(id) ?? 0 }),
    ...uses.flatMap(({ clip }) => {
      // The old size is that of the file the clip plays now, which may be an excerpt and not the
      // footage itself.
      const old = film.media.find(({ id }) => id === clip.mediaId) ?? origin
      return rescaling(clip, old, piece, canvasOf(film))
    }),
  ]
}

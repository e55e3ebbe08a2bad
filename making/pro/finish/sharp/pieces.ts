import type { EditorAction } from '@/common/editing'
import { canvasOf, type EditorState, type MediaItem } from '@/common/project'
import { clock, repointActions } from '@/making/excerpts'
import { rescaling } from './scale'
import { footageUses, liesIn } from './spans'
import type { SharpPiece } from './types'

type Film = Pick<EditorState, 'tracks' | 'media' | 'canvasSettings' | 'canvasWidth' | 'canvasHeight'>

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
      const old = film.media.find(({ id }) => id === clip.mediaId) ?? origin
      return rescaling(clip, old, piece, canvasOf(film))
    }),
  ]
}

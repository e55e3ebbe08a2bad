import { normalizeClipRect } from '@/common/frame'
import { clipEnd, type EditorState, type TimelineClip, type TimelineTrack } from '@/common/project'
import { type CaptionRow, numberIn } from './request'

const layoutOf = (clip: TimelineClip) =>
  String(clip.props?.layout ?? (clip as { layout?: unknown }).layout ?? '').toLowerCase()

const isSplit = (track: TimelineTrack, clip: TimelineClip) => {
  const crop = normalizeClipRect(clip.props?.clipRect)
  return (
    layoutOf(clip).startsWith('split') ||
    /^split|panel\s*\d/i.test(track.name) ||
    (crop !== null && (crop.w < 99 || crop.h < 99))
  )
}

/** How the picture is laid out at a time; null when nobody says. */
function layoutAt({ tracks }: Pick<EditorState, 'tracks'>, time: number): string | null {
  const there = tracks
    .filter(({ type, hidden }) => type === 'video' && !hidden)
    .flatMap((track) =>
      track.clips
        .filter((clip) => clip.type === 'video' && !clip.disabled)
        .filter((clip) => clip.start <= time && time < clipEnd(clip))
        .map((clip) => ({ track, clip })),
    )
  if (there.some(({ track, clip }) => isSplit(track, clip))) return 'split'
  return there.map(({ clip }) => layoutOf(clip)).find(Boolean) ?? null
}

function read(row: CaptionRow) {
  const [height, share, layout] = Array.isArray(row) ? row : [row?.y_frac, row?.share, row?.layout]
  return { height: numberIn(height) ?? 0, share: numberIn(share) ?? 0, layout: (layout ?? '').toLowerCase() }
}

/** The height at which the reference has its captions in such a picture, 0 to 1. */
export function rowFor(
  cue: { start: number },
  wished: readonly CaptionRow[] | undefined,
  state: Pick<EditorState, 'tracks'>,
): number | null {
  const rows = (Array.isArray(wished) ? wished : [])
    .map(read)
    .filter(({ height }) => height > 0 && height < 1)
    .sort((a, b) => a.height - b.height)
  if (rows.length === 0) return null
  const layout = layoutAt(state, cue.start)
  const own = rows.find((row) => row.layout && layout?.startsWith(row.layout))
  if (own) return own.height
  const worth = ({ height, share }: (typeof rows)[number]) =>
    layout === 'split' ? -Math.abs(height - 0.5) : share
  return rows.reduce((found, row) => (worth(row) > worth(found) ? row : found)).height
}

import { isMainTrack, type ResponsivePlacement, type TimelineTrack } from '@/common/project'
import type { ClipRect } from './clipRect'

export type { ResponsivePlacement }

const FULL_FRAME: ClipRect = { x: 0, y: 0, w: 100, h: 100 }

/** The frame that placements refer to: the canvas, or what the main track's crop leaves of it. */
export function responsiveFrameRect(
  tracks: readonly TimelineTrack[] | null | undefined,
  time: number,
  mode?: string,
): ClipRect {
  if (mode !== 'clip') return FULL_FRAME
  const track = tracks?.find(isMainTrack) ?? tracks?.find(({ type }) => type === 'video')
  const clip = track?.clips?.find(({ start = 0, duration = 0 }) => start <= time && time < start + duration)
  if (!clip) return FULL_FRAME
  const { cropLeft, cropRight, cropTop, cropBottom } = (clip.props ?? {}) as Record<
    string,
    number | undefined
  >
  const x = cropLeft ?? 0
  const y = cropTop ?? 0
  const w = 100 - x - (cropRight ?? 0)
  const h = 100 - y - (cropBottom ?? 0)
  return w > 0 && h > 0 ? { x, y, w, h } : FULL_FRAME
}

function along(anchor: string | undefined, margin = 0): number {
  if (anchor === 'left' || anchor === 'top') return margin
  return anchor === 'right' || anchor === 'bottom' ? 100 - margin : 50
}

/** The text's centre in percent of the canvas. */
export const responsiveAnchorPoint = (
  placement: ResponsivePlacement,
  frame: ClipRect,
): { x: number; y: number } => ({
  x: frame.x + (along(placement.anchorX, placement.marginX) / 100) * frame.w,
  y: frame.y + (along(placement.anchorY, placement.marginY) / 100) * frame.h,
})

/** How far a clip is moved by being held at a place of the frame, in canvas pixels. */
export function responsiveShift(
  placement: ResponsivePlacement | undefined,
  tracks: readonly TimelineTrack[],
  time: number,
  canvas: { width: number; height: number },
): { x: number; y: number } {
  if (!placement) return { x: 0, y: 0 }
  const point = responsiveAnchorPoint(placement, responsiveFrameRect(tracks, time, placement.relativeTo))
  return { x: (point.x / 100 - 0.5) * canvas.width, y: (point.y / 100 - 0.5) * canvas.height }
}

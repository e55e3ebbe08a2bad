import { isMainTrack, type TimelineTrack } from '@/common/project'
import type { ClipRect } from './clipRect'

const FULL_FRAME: ClipRect = { x: 0, y: 0, w: 100, h: 100 }

/** The frame in percent that responsive text is placed in: the canvas, or what the main clip is cropped to. */
export function responsiveFrameRect(
  tracks: readonly TimelineTrack[],
  time: number,
  mode: string | undefined,
): ClipRect {
  if (mode !== 'clip') return FULL_FRAME
  const main = tracks.find(isMainTrack) ?? tracks.find(({ type }) => type === 'video')
  const clip = main?.clips.find(({ start, duration }) => start <= time && time < start + duration)
  const crop = (side: string) => Number(clip?.props?.[`crop${side}`]) || 0
  const w = 100 - crop('Left') - crop('Right')
  const h = 100 - crop('Top') - crop('Bottom')
  return clip && w > 0 && h > 0 ? { x: crop('Left'), y: crop('Top'), w, h } : FULL_FRAME
}

export interface ResponsivePlacement {
  anchorX?: string
  anchorY?: string
  marginX?: number
  marginY?: number
  relativeTo?: string
}

/** Where the centre of a responsive text lies, in percent of the canvas. */
export function responsiveAnchorPoint(placement: ResponsivePlacement, frame: ClipRect) {
  const along = (anchor: string | undefined, low: string, high: string, margin = 0) =>
    anchor === low ? margin : anchor === high ? 100 - margin : 50
  const { anchorX, anchorY, marginX, marginY } = placement
  return {
    x: frame.x + (along(anchorX, 'left', 'right', marginX) / 100) * frame.w,
    y: frame.y + (along(anchorY, 'top', 'bottom', marginY) / 100) * frame.h,
  }
}

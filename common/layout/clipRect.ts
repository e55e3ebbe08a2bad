import { hundredths } from '@/common/basics'
import type { ClipRect } from '@/common/frame'
import type { Size } from '@/common/geometry'
import type { MediaItem, TimelineClip } from '@/common/project'
import { savedPictureAt, throughMatrix } from './pictureAt'

const ALL: ClipRect = { x: 0, y: 0, w: 100, h: 100 }

/**
 * What a clip's picture covers of the canvas, in percent, once its animation is through; it may reach beyond the frame.
 * All of the frame where numbers can't say it, or where a clip that grows has no size yet.
 */
export function transformToClipRect(
  clip: TimelineClip,
  medium: MediaItem | null | undefined,
  frame: Size,
  time = clip.start,
): ClipRect {
  const place = savedPictureAt({ ...clip, animation: undefined }, medium, frame, time)
  if (!place) return ALL
  const corners = [0, 1].flatMap((x) => [0, 1].map((y) => throughMatrix(place.matrix, { x, y })))
  const span = (places: number[], length: number) => {
    const [low, high] = [Math.min(...places), Math.max(...places)]
    return [hundredths(50 + (100 * low) / length), hundredths((100 * (high - low)) / length)] as const
  }
  const [x, w] = span(
    corners.map((corner) => corner.x),
    frame.width,
  )
  const [y, h] = span(
    corners.map((corner) => corner.y),
    frame.height,
  )
  return w && h ? { x, y, w, h } : ALL
}

import { isOnItsSide, type Size } from '@/common/geometry'
import type { ClipProps } from '@/common/project'
import { coveringZoom } from './seenPlace'

export interface SplitLayout {
  id: string
  label: string
  /** Percent of the frame that the clip then fills. */
  area: [x: number, y: number, width: number, height: number]
}

export const SPLIT_LAYOUTS: readonly SplitLayout[] = [
  { id: 'none', label: 'Vollbild', area: [0, 0, 100, 100] },
  { id: 'split-left', label: 'Linke Hälfte', area: [0, 0, 50, 100] },
  { id: 'split-right', label: 'Rechte Hälfte', area: [50, 0, 50, 100] },
  { id: 'split-top', label: 'Obere Hälfte', area: [0, 0, 100, 50] },
  { id: 'split-bottom', label: 'Untere Hälfte', area: [0, 50, 100, 50] },
  { id: 'quad-tl', label: 'Oben links', area: [0, 0, 50, 50] },
  { id: 'quad-tr', label: 'Oben rechts', area: [50, 0, 50, 50] },
  { id: 'quad-bl', label: 'Unten links', area: [0, 50, 50, 50] },
]

/**
 * A half of the frame is filled with the middle of the clip, where people stand; a quarter has all of it at half its
 * size. `picture` is its size where the whole frame is the clip's.
 */
export function splitLayoutProps(
  layout: SplitLayout,
  canvas: Size,
  picture = canvas,
  rotation = 0,
): ClipProps {
  const { id, area } = layout
  const [x, y, width, height] = area
  if (id !== 'none' && rotation % 90 !== 0) {
    const quarter = 90 * Math.round(rotation / 90)
    const upright = splitLayoutProps(layout, canvas, picture, quarter)
    // The edges of one that was straightened are those that it had, which it covers up to the corners.
    const [across, down] = isOnItsSide(quarter)
      ? [picture.height, picture.width]
      : [picture.width, picture.height]
    const w = Math.min(width, (Number(upright.scale) * across) / canvas.width)
    const h = Math.min(height, (Number(upright.scale) * down) / canvas.height)
    const place = { width: (w / 100) * canvas.width, height: (h / 100) * canvas.height }
    const scale = Math.ceil(10_000 * coveringZoom(picture, place, rotation)) / 100
    const clipRect = { x: x + (width - w) / 2, y: y + (height - h) / 2, w, h }
    return { ...upright, scale, cropX: 0, cropW: 100, cropY: 0, cropH: 100, clipRect }
  }
  const aspect = canvas.width / canvas.height
  const isTurned = id !== 'none' && isOnItsSide(rotation)
  const [across, down] = isTurned ? [height / aspect, width * aspect] : [width, height]
  const filling = [(across * canvas.width) / picture.width, (down * canvas.height) / picture.height]
  // Rounded up: else a line of the ground shows at the edge.
  const scale = Math.ceil(100 * (width === height ? Math.min(width, ...filling) : Math.max(...filling))) / 100
  const [cropW, cropH] = [Math.min(100, (100 * across) / scale), Math.min(100, (100 * down) / scale)]
  return {
    splitLayout: id,
    scale,
    posX: ((x + width / 2 - 50) / 100) * canvas.width,
    posY: ((y + height / 2 - 50) / 100) * canvas.height,
    cropX: 50 - cropW / 2,
    cropW,
    cropY: 50 - cropH / 2,
    cropH,
  }
}

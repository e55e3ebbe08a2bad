import type { Size } from '@/common/geometry'
import type { ClipProps } from '@/common/project'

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
export function splitLayoutProps({ id, area }: SplitLayout, canvas: Size, picture: Size = canvas): ClipProps {
  const [x, y, width, height] = area
  const isHalf = width !== height
  const covering = Math.max((width * canvas.width) / picture.width, (height * canvas.height) / picture.height)
  // Rounded up: else a line of the ground shows at the edge.
  const scale = isHalf ? Math.ceil(covering * 100) / 100 : width
  const [cropW, cropH] = [(100 * width) / scale, (100 * height) / scale]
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

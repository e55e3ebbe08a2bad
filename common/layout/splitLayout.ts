import { isOnItsSide, type Size } from '@/common/geometry'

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
export function splitLayoutProps({ id, area }: SplitLayout, canvas: Size, picture = canvas, rotation = 0) {
  const [x, y, width, height] = area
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

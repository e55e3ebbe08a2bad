import { type Loose, numberAt } from './read'
import type { Box } from './types'

export interface FrameSize {
  w: number
  h: number
}

/** The size of a film's pictures; 0 where it is not known. */
export const frameSizeOf = (record: Loose, analysis: Loose): FrameSize => ({
  w:
    numberAt(analysis, 'frame_size.w', 'frame_size.width') ??
    numberAt(record, 'media.video.width', 'media.width') ??
    0,
  h:
    numberAt(analysis, 'frame_size.h', 'frame_size.height') ??
    numberAt(record, 'media.video.height', 'media.height') ??
    0,
})

/** Head and shoulders around a face; it may reach outside of the frame. */
export function cropAround([x1, y1, x2, y2]: Box): Box {
  const [width, height] = [x2 - x1, y2 - y1]
  return [x1 - width, y1 - 0.6 * height, x2 + width, y2 + 2.5 * height]
}

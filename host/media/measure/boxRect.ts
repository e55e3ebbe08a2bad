import type { Rect } from '@/common/geometry'

/** Grey levels that the content of a box changes by when it shows a new picture. */
export const NEW_PICTURE = 18
/** Wider and higher than this share, a box is the frame itself. */
const MAX_SIDE = 0.92

export const isWholeFrame = (rect: Rect, w: number, h: number) =>
  rect.w / w > MAX_SIDE && rect.h / h > MAX_SIDE

import type { Picture } from '@/common/media'
import { canDraw, decode, draw } from './canvas'

/** The views of a place, as they stand on its sheet: from left to right, then below. */
export const ROOM_VIEW_ORDER = ['master', 'opposite', 'left', 'right'] as const
export type RoomViewKey = (typeof ROOM_VIEW_ORDER)[number]

const GAP = 6

/** One picture of all views of a place; null where nothing can be drawn. */
export async function stitchRoomViews(
  views: readonly (Picture | null | undefined)[],
  { width, height }: { width: number; height: number } = { width: 1824, height: 1024 },
): Promise<Picture | null> {
  if (!canDraw()) return null
  const bitmaps = await Promise.all(views.map((view) => (view ? decode(view) : null)))
  const [w, h] = [(width - GAP) / 2, (height - GAP) / 2]
  return draw(width, height, (context) => {
    context.fillStyle = '#e8e8e8'
    context.fillRect(0, 0, width, height)
    for (const index of ROOM_VIEW_ORDER.keys()) {
      const [x, y] = [(index % 2) * (w + GAP), Math.floor(index / 2) * (h + GAP)]
      const bitmap = bitmaps[index]
      context.fillStyle = '#222'
      context.fillRect(x, y, w, h)
      if (!bitmap) continue
      // It fills its cell; what is too much is cut off on both sides.
      const scale = Math.max(w / bitmap.width, h / bitmap.height)
      const [cutW, cutH] = [w / scale, h / scale]
      const [cutX, cutY] = [(bitmap.width - cutW) / 2, (bitmap.height - cutH) / 2]
      context.drawImage(bitmap, cutX, cutY, cutW, cutH, x, y, w, h)
      bitmap.close()
    }
  })
}

/*
 * Cuts a sheet into one PNG for each view. Places detected in the pixels win over the given
 * fractions, which serve when no kind is given or detection returns null.
 */
import type { Picture } from '@/common/media'
import type { PackView } from '../views'
import { canDraw, decode, draw } from './canvas'
import { detectSheetRegions, type Regions, type SheetKind } from './regions'

type ViewPictures = Partial<Record<PackView, Picture>>

const SMALLEST_PX = 8

function pixelsOf(bitmap: ImageBitmap) {
  const { width, height } = bitmap
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.drawImage(bitmap, 0, 0)
  return context.getImageData(0, 0, width, height)
}

/** Takes a sheet apart into its figures; no views where it can't be read. */
export async function cutSheet(
  sheet: Picture | null,
  regions: Regions,
  kind?: SheetKind,
): Promise<ViewPictures> {
  const bitmap = sheet?.base64 && canDraw() ? await decode(sheet) : null
  if (!bitmap) return {}
  const { width, height } = bitmap
  const found = (kind && detectSheetRegions(pixelsOf(bitmap), kind)) ?? regions
  const views: ViewPictures = {}
  for (const [view, [x, y, w, h]] of Object.entries(found)) {
    // A width of 1/6 on a sheet of 1824 pixels gives 304; a sliver that rounds to 3 becomes 8.
    const size = [w * width, h * height].map((side) => Math.max(SMALLEST_PX, Math.round(side)))
    // The sheet is shifted left and up until the region’s corner lies at 0,0; the canvas edge
    // crops the rest.
    views[view as PackView] = await draw(size[0]!, size[1]!, (context) =>
      context.drawImage(bitmap, -Math.round(x * width), -Math.round(y * height)),
    )
  }
  bitmap.close()
  return views
}

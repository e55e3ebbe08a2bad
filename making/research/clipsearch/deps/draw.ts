/*
 * Draws on offscreen canvases and returns the results as JPEG data addresses. One way lays
 * separate pictures out as a labelled grid; the other cuts chosen cells out of an existing grid.
 * Both count cells from zero, row by row from the top left, so the column is the remainder and the
 * row the whole quotient of a division by the column count.
 */
import { dataAddressOf } from '@/common/media'
import type { Storyboard } from '@/host/bridge'
import { world } from '@/making/world'
import type { SheetTile } from './types'

const SHEET = { width: 1278, height: 864, gap: 6 }
const LABEL = { height: 46, margin: 18, left: 9, base: 36 }

const asAddress = async (canvas: OffscreenCanvas, quality: number): Promise<string> =>
  dataAddressOf(await canvas.convertToBlob({ type: 'image/jpeg', quality }))

async function pictureAt(address: string): Promise<ImageBitmap | null> {
  // A failed fetch becomes null instead of a rejection, since one rejection would end the
  // Promise.all over the whole sheet.
  const answer = await fetch(address).catch(() => null)
  return answer?.ok ? world.media.decode(await answer.blob()) : null
}

/** As many columns as rows, or one more. */
function sheetLayout(count: number) {
  const { width, height, gap } = SHEET
  // Seven tiles give ceil(2.65) = 3 columns and ceil(7 / 3) = 3 rows, so cells of 426 by 288 with
  // two left bare. The lower bound of 1 keeps an empty list from dividing by zero.
  const cols = Math.max(1, Math.ceil(Math.sqrt(count)))
  const rows = Math.max(1, Math.ceil(count / cols))
  const [cellW, cellH] = [Math.floor(width / cols), Math.floor(height / rows)]
  const tiles = Array.from({ length: count }, (_, at) => ({
    x: (at % cols) * cellW + gap / 2,
    y: Math.floor(at / cols) * cellH + gap / 2,
    w: cellW - gap,
    h: cellH - gap,
  }))
  return { cols, rows, width, height, tiles }
}

/** Pictures side by side, each with its label in the corner. One that doesn't load leaves its place empty. */
export async function canvasContactSheet(tiles: readonly SheetTile[]): Promise<string> {
  const layout = sheetLayout(tiles.length)
  const canvas = new OffscreenCanvas(layout.width, layout.height)
  const context = canvas.getContext('2d')!
  context.fillStyle = '#222'
  context.fillRect(0, 0, layout.width, layout.height)
  const pictures = await Promise.all(tiles.map(({ url }) => pictureAt(url)))
  tiles.forEach(({ label }, at) => {
    const { x, y, w, h } = layout.tiles[at]!
    const picture = pictures[at]
    if (picture) {
      // The smaller ratio fits the picture in without cropping: in a tile of 420 by 282, a picture
      // of 1200 by 800 is scaled by 0.35 to 420 by 280 and sits 1 pixel below the top.
      const scale = Math.min(w / picture.width, h / picture.height)
      const [width, height] = [picture.width * scale, picture.height * scale]
      context.drawImage(picture, x + (w - width) / 2, y + (h - height) / 2, width, height)
      picture.close()
    }
    context.font = 'bold 38px sans-serif'
    context.fillStyle = '#ffd400'
    context.fillRect(x, y, context.measureText(label).width + LABEL.margin, LABEL.height)
    context.fillStyle = '#000'
    context.fillText(label, x + LABEL.left, y + LABEL.base)
  })
  return asAddress(canvas, 0.88)
}

/** Cuts small pictures out of a sheet, twice as large. */
export async function canvasTiles(
  sheet: Blob,
  { cols, rows }: Pick<Storyboard, 'cols' | 'rows'>,
  cells: readonly number[],
): Promise<string[]> {
  const picture = await world.media.decode(sheet)
  if (!picture) return []
  const [across, down] = [Math.max(1, cols), Math.max(1, rows)]
  const [width, height] = [picture.width / across, picture.height / down]
  const cut = cells.map((cell) => {
    const canvas = new OffscreenCanvas(Math.round(width * 2), Math.round(height * 2))
    const context = canvas.getContext('2d')!
    context.imageSmoothingQuality = 'high'
    const [x, y] = [(cell % across) * width, Math.floor(cell / across) * height]
    context.drawImage(picture, x, y, width, height, 0, 0, canvas.width, canvas.height)
    return asAddress(canvas, 0.9)
  })
  // Each cell was drawn synchronously inside the map and only the JPEG encoding is still pending,
  // so the bitmap can be released before the promises settle.
  picture.close()
  return Promise.all(cut)
}

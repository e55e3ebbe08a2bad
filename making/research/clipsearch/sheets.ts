import type { KeyedPicture, SheetTile } from './deps/types'

const SHEET_TILES = 9

/** Many small pictures on few large ones, each with its label: a model reads them at the cost of one. */
export async function drawSheets(
  tiles: readonly SheetTile[],
  contactSheet: (tiles: readonly SheetTile[]) => Promise<string>,
  key: string,
): Promise<KeyedPicture[]> {
  const sheets: KeyedPicture[] = []
  for (let from = 0; from < tiles.length; from += SHEET_TILES) {
    const url = await contactSheet(tiles.slice(from, from + SHEET_TILES))
    if (!url) throw new Error('kein Kontaktbogen')
    sheets.push({ key: `${key}${sheets.length + 1}`, url })
  }
  return sheets
}

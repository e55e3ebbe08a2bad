/*
 * Copies each sheet into a folder named after the file of the series and answers packs that point
 * to the copies. The given packs are not altered, so they can be returned whole when a step fails.
 */
import { messageOf } from '@/common/basics'
import { seriesFilePath } from '@/making/script'
import type { AutoDeps } from '../deps'
import type { Packs } from './details'

/** Copies the sheets beside the series: the project that they were drawn in may be moved or deleted. */
export async function keepSheets(
  packs: Packs,
  seriesId: string,
  { fs, libraryPath }: Pick<AutoDeps, 'fs' | 'libraryPath'>,
): Promise<Packs> {
  if (!fs || !libraryPath) return packs
  const folder = seriesFilePath(libraryPath, seriesId).replace(/\.json$/, '')
  async function copied(path: string, name: string): Promise<string> {
    const data = await fs!.readFile(path)
    // A sheet that can't be read keeps its old path.
    if (!data) return path
    // Runs of other characters become one underscore: "red fox__front" from a .png file is stored
    // as "red_fox__front.png".
    const copy = `${folder}/${name.replace(/[^\w-]+/g, '_')}${/\.\w+$/.exec(path)?.[0] ?? ''}`
    await fs!.writeFile(copy, data)
    return copy
  }
  const kept: Packs = {}
  try {
    await fs.mkdir(folder)
    for (const [id, pack] of Object.entries(packs))
      for (const [view, sheet] of Object.entries(pack))
        kept[id] = {
          ...kept[id],
          [view]: { ...sheet, ...(sheet.path && { path: await copied(sheet.path, `${id}__${view}`) }) },
        }
    return kept
  } catch (error) {
    console.warn('[autovideo] the sheets of a series stay in its project:', messageOf(error))
    return packs
  }
}

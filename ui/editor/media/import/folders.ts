import { mediaKindOf } from '@/common/media'
import { globalToast } from '@/ui/shell/toast'
import type { ImportSource } from './byFeatures'

/** Cards of cameras keep their films a few folders down. */
const DEEPEST = 8

const byName = new Intl.Collator('de', { numeric: true }).compare

/** The media in a folder and those below it; null for what is none. */
async function mediaIn(folder: string, depth = 0): Promise<ImportSource[] | null> {
  const { fs } = globalThis.desktopApi!
  const info = await fs.stat(folder)
  if (!info.success || info.isFile) return null
  const listed = await fs.listDir(folder)
  const names = listed.entries.filter((name) => !name.startsWith('.')).sort(byName)
  const found = names.map(async (name) => {
    const path = `${folder}/${name}`
    if (mediaKindOf(name)) return [{ name, type: '', size: 0, path }]
    return depth < DEEPEST ? ((await mediaIn(path, depth + 1)) ?? []) : []
  })
  return (await Promise.all(found)).flat()
}

/** Puts what lies in dropped folders in their place. */
export async function openFolders(sources: readonly ImportSource[]): Promise<ImportSource[]> {
  const opened = sources.map(async (source) => {
    const { name, type, path } = source
    const inside = !type && path && !mediaKindOf(name) && globalThis.desktopApi ? await mediaIn(path) : null
    if (inside?.length === 0) globalToast.info(`Im Ordner „${name}“ liegen keine Medien.`)
    return inside ?? [source]
  })
  return (await Promise.all(opened)).flat()
}

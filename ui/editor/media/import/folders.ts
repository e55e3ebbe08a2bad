import { mediaKindOf } from '@/common/media'
import { inWords } from '@/common/reasons'
import { globalToast } from '@/ui/shell/toast'
import type { ImportSource } from './byFeatures'

/** Cards of cameras keep their films a few folders down. */
const DEEPEST = 8

const byName = new Intl.Collator('de', { numeric: true }).compare

/** The media in a folder and those below it; null for what is none. Tells of folders that can't be read. */
async function mediaIn(folder: string, depth = 0): Promise<ImportSource[] | null> {
  const { fs } = globalThis.desktopApi!
  const info = await fs.stat(folder)
  if (!info.success || info.isFile) return null
  const listed = await fs.listDir(folder)
  if (!listed.success) {
    globalToast.warning(inWords(listed.error))
    return []
  }
  const names = listed.entries.filter((name) => !name.startsWith('.')).sort(byName)
  const found = names.map(async (name) => {
    const path = `${folder}/${name}`
    if (mediaKindOf(name)) return [{ name, type: '', size: 0, path }]
    return depth < DEEPEST ? ((await mediaIn(path, depth + 1)) ?? []) : []
  })
  const media = (await Promise.all(found)).flat()
  if (depth === 0 && media.length === 0)
    globalToast.info(`Im Ordner „${folder.split('/').at(-1)}“ liegen keine Medien.`)
  return media
}

/** Puts what lies in dropped folders in their place. */
export async function openFolders(sources: readonly ImportSource[]): Promise<ImportSource[]> {
  const opened = sources.map(async (source) => {
    const { name, type, path } = source
    const isFolder = !type && path && !mediaKindOf(name) && globalThis.desktopApi
    return (isFolder && (await mediaIn(path))) || [source]
  })
  return (await Promise.all(opened)).flat()
}

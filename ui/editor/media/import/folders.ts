import { counted } from '@/common/basics'
import { mediaKindOf } from '@/common/media'
import { compareNames } from '@/common/names'
import { inWords } from '@/common/reasons'
import { globalToast } from '@/ui/shell/toast'
import type { ImportSource } from './byFeatures'

/** Cards of cameras keep their films a few folders down. */
const DEEPEST = 8

/** Where systems keep what was deleted from a disk, and other things that nobody put there. */
const HIDDEN = /^([.$]|recycler$|system volume information$|found\.\d+$|lost\+found$)/i

/** Where cameras keep small copies and thumbnails of their films, under the names of these with something behind. */
const BESIDE_FILMS = /^(sub|proxy|proxies|icon|thmbnl|thumbnails?)$/i
const stemOf = ({ name }: ImportSource) => name.replace(/\.[^.]*$/, '').toLowerCase()

/** Each film of a camera's card once. */
function withoutCopies(media: readonly ImportSource[]): readonly ImportSource[] {
  const isBeside = ({ path = '' }: ImportSource) => BESIDE_FILMS.test(path.split('/').at(-2) ?? '')
  const films = media.filter((file) => !isBeside(file)).map(stemOf)
  // Behind “Clip 1”, “Clip 10” is another one.
  const isOf = (copy: string, film: string) => copy.startsWith(film) && !/^\d/.test(copy.slice(film.length))
  const isCopy = (file: ImportSource) => isBeside(file) && films.some((film) => isOf(stemOf(file), film))
  const kept = media.filter((file) => !isCopy(file))
  const left = media.length - kept.length
  if (left > 0)
    globalToast.info(
      `${counted(left, 'kleine Kopie oder Vorschau', 'kleine Kopien und Vorschaubilder')} der Kamera ${left === 1 ? 'bleibt' : 'bleiben'} weg. Brauchst du sie, ziehe ihren Ordner einzeln herein.`,
    )
  return kept
}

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
  const names = listed.entries.filter((name) => !HIDDEN.test(name)).sort(compareNames)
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
    const inside = isFolder && (await mediaIn(path))
    return inside ? withoutCopies(inside) : [source]
  })
  return (await Promise.all(opened)).flat()
}

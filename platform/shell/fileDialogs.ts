import { access, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join, parse, resolve } from 'node:path'
import type { FileFilter, FolderEntry, ListedFolder } from '@/common/dialogs'
import { extensionsOf, FILE_TYPES } from '@/common/media'
import { soonAtDisk } from '@/platform/disks'

const KINDS = [
  ['video', 'Videodateien'],
  ['audio', 'Audiodateien'],
  ['image', 'Bilddateien'],
] as const

const READ_AT_ONCE = 64

export function filtersOfField(accept: string): FileFilter[] {
  const everything = { name: 'Alle Dateien', extensions: ['*'] }
  const wanted = accept
    .split(',')
    .map((part) => part.trim().toLowerCase())
    .filter(Boolean)
  if (wanted.length === 0 || wanted.includes('*') || wanted.includes('*/*')) return [everything]

  const names = new Set<string>()
  const extensions = new Set<string>()
  for (const part of wanted) {
    const kind = KINDS.find(([name]) => part === `${name}/*`)
    if (kind) {
      names.add(kind[1])
      for (const extension of extensionsOf(kind[0])) extensions.add(extension)
    } else if (part.startsWith('.')) {
      extensions.add(part.slice(1))
    } else {
      for (const [extension, { contentType }] of Object.entries(FILE_TYPES)) {
        if (contentType === part) extensions.add(extension.slice(1))
      }
    }
  }
  const name = names.size === 1 && wanted.length === 1 ? [...names][0]! : 'Passende Dateien'
  return [{ name, extensions: [...extensions] }, everything]
}

/** Keeps the proposed name from standing for a file that is there already. */
export async function freePath(path: string): Promise<string> {
  const { dir, name, ext } = parse(path)
  let free = path
  const isTaken = () => soonAtDisk(free, () => access(free).then(() => true))
  for (let n = 1; await isTaken(); n++) free = join(dir, `${name} (${n})${ext}`)
  return free
}

/** The content of a folder, or of the one that a file is or would be in; `~` is the user's own. */
export async function listFolder(wanted: string, showHidden: boolean): Promise<ListedFolder> {
  const whole = resolve(wanted.replace(/^~(?=$|[\\/])/, homedir()))
  const there = await stat(whole).catch(() => null)
  const isFolder = there?.isDirectory() ?? false
  const path = isFolder ? whole : dirname(whole)
  const file = basename(whole)
  // Whoever writes the name of a hidden file opens that one, and is asked before it is replaced.
  const names = (await readdir(path)).filter((name) => showHidden || name === file || !name.startsWith('.'))
  const entries: FolderEntry[] = []
  for (let at = 0; at < names.length; at += READ_AT_ONCE) {
    const facts = await Promise.all(
      names.slice(at, at + READ_AT_ONCE).map(async (name) => {
        const info = await stat(join(path, name)).catch(() => null) // a broken link
        return info && { name, isFolder: info.isDirectory(), size: info.size, modifiedAt: info.mtimeMs }
      }),
    )
    entries.push(...facts.filter((entry) => entry !== null))
  }
  const parent = dirname(path)
  const place = { path, parent: parent === path ? null : parent, entries }
  if (isFolder) return place
  // On most sticks and cards, "film.mp4" is the file that is listed as "Film.mp4".
  const isSame = (name: string) => name.localeCompare(file, 'de', { sensitivity: 'accent' }) === 0
  return { ...place, file: (there && !names.includes(file) && names.find(isSame)) || file }
}

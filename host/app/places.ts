import { access, readdir } from 'node:fs/promises'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import type { Place } from '@/common/dialogs'
import { type FolderName, openedByDesktop, systemFolder } from '@/host/paths'
import { getBasePath } from '@/host/projects'
import { soonAtDisk } from '@/platform/disks'

const FOLDERS: [FolderName, string, string][] = [
  ['home', 'Persönlicher Ordner', 'home'],
  ['desktop', 'Schreibtisch', 'desktop_windows'],
  ['documents', 'Dokumente', 'description'],
  ['downloads', 'Downloads', 'download'],
  ['videos', 'Videos', 'movie'],
  ['music', 'Musik', 'music_note'],
  ['pictures', 'Bilder', 'image'],
]

const isThere = ({ path }: Place) => soonAtDisk(path, () => access(path).then(() => true))

async function thoseThere(places: readonly Place[]): Promise<Place[]> {
  const found = await Promise.all(places.map(isThere))
  return places.filter((_, i) => found[i])
}

/** "smb-share:server=nas,share=filme" → "filme (nas)". */
function nameOfOpened(folder: string): string {
  const fact = (name: string) => new RegExp(`[:,]${name}=([^,]+)`).exec(folder)?.[1]
  const [share, computer] = [fact('share'), fact('server') ?? fact('host')]
  const name = share && computer ? `${share} (${computer})` : (computer?.replaceAll('_', ' ') ?? folder)
  return name.replaceAll('%20', ' ')
}

async function foldersIn(parent: string, nameOf = (folder: string) => folder) {
  const names = (await soonAtDisk(parent, () => readdir(parent))) ?? []
  return names.map((name): Place => ({ name: nameOf(name), path: join(parent, name), icon: 'hard_drive' }))
}

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'

async function disks(): Promise<Place[]> {
  if (process.platform === 'darwin') return foldersIn('/Volumes')
  if (process.platform === 'win32')
    return thoseThere(
      [...LETTERS].map((letter) => ({ name: `${letter}:`, path: `${letter}:\\`, icon: 'hard_drive' })),
    )
  const { username } = userInfo()
  const found = [`/media/${username}`, `/run/media/${username}`, '/mnt'].map((parent) => foldersIn(parent))
  return (await Promise.all([...found, foldersIn(openedByDesktop(), nameOfOpened)])).flat()
}

/** The folders at the side of the file dialogs. */
export async function places(): Promise<Place[]> {
  const own = FOLDERS.map(([folder, name, icon]) => ({ name, path: systemFolder(folder), icon }))
  const [there, others] = await Promise.all([thoseThere(own), disks()])
  return [
    ...there,
    { name: 'Projekte', path: getBasePath(), icon: 'video_library' },
    ...others,
    { name: 'Computer', path: '/', icon: 'computer' },
  ]
}

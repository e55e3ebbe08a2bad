import { existsSync, readdirSync } from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import type { Place } from '@/common/dialogs'
import { type FolderName, systemFolder } from '@/host/paths'
import { getBasePath } from '@/host/projects'

const FOLDERS: [FolderName, string, string][] = [
  ['home', 'Persönlicher Ordner', 'home'],
  ['desktop', 'Schreibtisch', 'desktop_windows'],
  ['documents', 'Dokumente', 'description'],
  ['downloads', 'Downloads', 'download'],
  ['videos', 'Videos', 'movie'],
  ['music', 'Musik', 'music_note'],
  ['pictures', 'Bilder', 'image'],
]

function disks(): Place[] {
  const { username } = userInfo()
  const parents =
    process.platform === 'darwin' ? ['/Volumes'] : [`/media/${username}`, `/run/media/${username}`, '/mnt']
  return parents.flatMap((parent) => {
    try {
      return readdirSync(parent).map((name) => ({ name, path: join(parent, name), icon: 'hard_drive' }))
    } catch {
      return []
    }
  })
}

/** The folders at the side of the file dialogs. */
export const places = (): Place[] => [
  ...FOLDERS.map(([folder, name, icon]) => ({ name, path: systemFolder(folder), icon })).filter(({ path }) =>
    existsSync(path),
  ),
  { name: 'Projekte', path: getBasePath(), icon: 'video_library' },
  ...disks(),
  { name: 'Computer', path: '/', icon: 'computer' },
]

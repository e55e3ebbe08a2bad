import { readFileSync } from 'node:fs'
import { homedir, tmpdir, userInfo } from 'node:os'
import { join } from 'node:path'
import { attempt } from '@/common/basics'

const XDG_KEYS = {
  desktop: ['XDG_DESKTOP_DIR', 'Desktop'],
  documents: ['XDG_DOCUMENTS_DIR', 'Documents'],
  downloads: ['XDG_DOWNLOAD_DIR', 'Downloads'],
  music: ['XDG_MUSIC_DIR', 'Music'],
  pictures: ['XDG_PICTURES_DIR', 'Pictures'],
  videos: ['XDG_VIDEOS_DIR', process.platform === 'darwin' ? 'Movies' : 'Videos'],
} as const

/** The system's own; what this process puts aside lies in a folder inside of it. */
const TEMP = tmpdir()

export type FolderName = 'home' | 'appData' | 'userData' | 'temp' | keyof typeof XDG_KEYS

function appDataFolder(): string {
  if (process.platform === 'win32') return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}

/** Where the user moved a folder to, as desktops on Linux write it down. */
export function movedFolder(userDirs: string, key: string, home: string): string | null {
  const value = new RegExp(`^\\s*${key}="([^"]+)"`, 'm').exec(userDirs)?.[1]
  if (!value) return null
  const path = value.replace(/^\$HOME/, home)
  return path.startsWith('/') ? path : null
}

const LIST_COUNTS_MS = 1000
let list = { path: '', text: '', readAt: 0 }

/** The desktop's list of moved folders; every request for a file asks for all of them. Not every desktop has one. */
function movedFolders(): string {
  const path = join(appDataFolder(), 'user-dirs.dirs')
  const now = performance.now()
  if (list.path === path && now - list.readAt < LIST_COUNTS_MS) return list.text
  const text = attempt(() => readFileSync(path, 'utf8'), '')
  list = { path, text, readAt: now }
  return text
}

export function systemFolder(name: FolderName): string {
  switch (name) {
    case 'home':
      return homedir()
    case 'temp':
      return TEMP
    case 'appData':
      return appDataFolder()
    case 'userData':
      return process.env.ZRQ_USER_DATA || join(appDataFolder(), 'zerquill')
  }
  if (!Object.hasOwn(XDG_KEYS, name)) throw new Error(`Failed to get '${name}' path`)
  const [key, usual] = XDG_KEYS[name]
  const moved = process.platform === 'linux' && movedFolder(movedFolders(), key, homedir())
  return moved || join(homedir(), usual)
}

/** Where desktops on Linux open network drives and phones. */
export const openedByDesktop = () =>
  join(process.env.XDG_RUNTIME_DIR || `/run/user/${userInfo().uid}`, 'gvfs')

import { realpathSync, statSync } from 'node:fs'
import { relative, resolve, sep } from 'node:path'
import { systemFolder } from './folders'

/** Folders in the user-data folder with page storage, cookies, memory of crashed pages, and where runs stood. */
const CLOSED_FOLDERS = /^(browser|Crashpad|pro-runs)/i

const realPaths = new Map<string, string>()

/** Followed once: paths on a disk that does not answer would hold up the whole host. */
function realPathOf(path: string): string {
  let real = realPaths.get(path)
  if (!real) {
    try {
      real = realpathSync(path)
      realPaths.set(path, real)
    } catch {
      return path
    }
  }
  return real
}

/** Their disks take a name in any letter case. */
const compared = (path: string) => (process.platform === 'linux' ? path : path.toLowerCase())

function isClosed(path: string, userData: string): boolean {
  const [first = '', ...deeper] = relative(compared(userData), compared(path)).split(sep)
  if (first === '' || first === '..') return false
  if (CLOSED_FOLDERS.test(first)) return true
  return deeper.length === 0 && !statSync(path, { throwIfNoEntry: false })?.isDirectory()
}

/**
 * Whether a path is for the host alone: every file directly in the user-data folder, such as keys,
 * accounts and settings, and the one that services' keys can be set in.
 */
export function isHostFile(path: string): boolean {
  const userData = resolve(systemFolder('userData'))
  const settings = resolve('.env')
  return (
    [userData, realPathOf(userData)].some((folder) => isClosed(path, folder)) ||
    [settings, realPathOf(settings)].some((file) => compared(file) === compared(path))
  )
}

import { realpathSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { relative, resolve, sep } from 'node:path'
import { systemFolder } from './folders'

/** Folders in the user-data folder with page storage, cookies, memory of crashed pages, and where runs stood. */
const CLOSED_FOLDERS = /^(browser|Crashpad|pro-runs)/i

const realPaths = new Map<string, string>()

/** The host's own folders, which its start has needed; followed once. */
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

async function isClosed(path: string, userData: string): Promise<boolean> {
  const [first = '', ...deeper] = relative(compared(userData), compared(path)).split(sep)
  if (first === '' || first === '..') return false
  if (CLOSED_FOLDERS.test(first)) return true
  if (deeper.length > 0) return false
  return !(await stat(path).catch(() => null))?.isDirectory()
}

/**
 * Whether a path is for the host alone: every file directly in the user-data folder, such as keys,
 * accounts and settings, and the one that services' keys can be set in.
 */
export async function isHostFile(path: string): Promise<boolean> {
  const userData = resolve(systemFolder('userData'))
  const settings = resolve('.env')
  if ([settings, realPathOf(settings)].some((file) => compared(file) === compared(path))) return true
  return (await isClosed(path, userData)) || isClosed(path, realPathOf(userData))
}

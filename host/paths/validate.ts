import { realpathSync } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, parse, relative, resolve, sep } from 'node:path'
import { attempt, getOrMake } from '@/common/basics'
import { codeOf, isEqualOrUnder } from '@/host/ground'
import { atDisk } from '@/platform/disks'
import { chosenAround } from './chosen'
import { loadConfig, usualProjectsFolder } from './config'
import { type FolderName, openedByDesktop, systemFolder } from './folders'

/** Folders in the user-data folder with page storage, cookies, memory of crashed pages, and where runs stood. */
const CLOSED_FOLDERS = /^(browser|Crashpad|pro-runs)/i

const realPaths = new Map<string, string>()

/** The host's own folders, which its start has needed; followed once. */
const realPathOf = (path: string): string =>
  attempt(() => getOrMake(realPaths, path, () => realpathSync(path)), path)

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
async function isHostFile(path: string): Promise<boolean> {
  const userData = resolve(systemFolder('userData'))
  const settings = resolve('.env')
  if ([settings, realPathOf(settings)].some((file) => compared(file) === compared(path))) return true
  return (await isClosed(path, userData)) || isClosed(path, realPathOf(userData))
}

const FOLDERS: FolderName[] = [
  'userData',
  'temp',
  'documents',
  'downloads',
  'pictures',
  'music',
  'videos',
  'desktop',
  'home',
]

const DISKS: Partial<Record<NodeJS.Platform, string[]>> = {
  linux: ['/mnt', '/media', '/run/media', openedByDesktop()],
  darwin: ['/Volumes'],
}

const isPath = (value: unknown): value is string => typeof value === 'string' && value !== ''

let projectsFolders: string[] | undefined

/** Read once: every media request passes through here. */
function placesOfProjects(): string[] {
  projectsFolders ??= [loadConfig().projectsBasePath, usualProjectsFolder()].filter(isPath)
  return projectsFolders
}

export function _resetConfigCache() {
  projectsFolders = undefined
}

const MOST_KNOWN = 10_000
/** Where paths led when they were asked for last. */
const known = new Map<string, string>()

/** Where a path leads; of one that does not exist yet, where it would come to lie. */
async function followLinks(path: string): Promise<string> {
  try {
    const real = await atDisk(path, () => realpath(path))
    if (known.size > MOST_KNOWN) known.clear()
    known.set(path, real)
    return real
  } catch (error) {
    // While its disk doesn't answer, work on a project still has to be kept elsewhere.
    const before = codeOf(error) ? undefined : known.get(path)
    if (before) return before
    if (!codeOf(error)) throw error
    const parent = dirname(path)
    return parent === path ? path : join(await followLinks(parent), basename(path))
  }
}

/** Whether a path leads to a place that is open to pages, which may itself be a link: to another disk, for example. */
async function leadsInside(path: string, real: string, extra: readonly string[]): Promise<boolean> {
  const folders = [
    ...extra,
    ...FOLDERS.map(systemFolder),
    ...(process.platform === 'win32' ? [parse(path).root] : []),
    ...(DISKS[process.platform] ?? []),
    ...placesOfProjects(),
  ]
  if (folders.some((folder) => isEqualOrUnder(real, folder))) return true
  const around = folders.filter((folder) => isEqualOrUnder(path, folder))
  for (const folder of [chosenAround(path), chosenAround(real), ...around, ...placesOfProjects()]) {
    const place = folder && (await followLinks(folder).catch(() => ''))
    // A link to the root would open everything.
    if (place && dirname(place) !== place && isEqualOrUnder(real, place)) return true
  }
  return false
}

const DENIED = 'Access denied: path outside allowed directories'

/** The absolute form of a path from a page; fails for one that leads outside of what pages may use. */
export async function validatePath(
  filePath: unknown,
  extraAllowedPaths: readonly string[] = [],
): Promise<string> {
  // Half a path would be completed by wherever this process was started.
  if (!isPath(filePath) || !isAbsolute(filePath)) throw new Error('Invalid file path')
  const path = resolve(filePath)
  const real = await followLinks(path)
  const isOpen = await leadsInside(path, real, extraAllowedPaths)
  if (!isOpen || (await isHostFile(path)) || (await isHostFile(real))) throw new Error(DENIED)
  return path
}

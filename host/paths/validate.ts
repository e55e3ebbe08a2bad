import { realpathSync } from 'node:fs'
import { basename, dirname, join, parse, resolve } from 'node:path'
import { isEqualOrUnder } from '@/host/ground'
import { isChosen } from './chosen'
import { loadConfig } from './config'
import { type FolderName, systemFolder } from './folders'
import { isHostFile } from './ownFiles'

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

/** Where other disks appear. */
const DISKS: Partial<Record<NodeJS.Platform, string[]>> = {
  linux: ['/mnt', '/media', '/run/media'],
  darwin: ['/Volumes'],
}

const isPath = (value: unknown): value is string => typeof value === 'string' && value !== ''

let projectsRoot: string | null | undefined

/** Read once: every media request passes through here. */
function configuredRoot(): string | null {
  if (projectsRoot === undefined) {
    const configured = loadConfig().projectsBasePath || process.env.ZRQ_PROJECTS_ROOT
    projectsRoot = isPath(configured) ? configured : null
  }
  return projectsRoot
}

export function _resetConfigCache() {
  projectsRoot = undefined
  realFolders.clear()
}

function* allowedFolders(path: string, extra: readonly string[]) {
  yield* extra
  for (const name of FOLDERS) yield systemFolder(name)
  if (process.platform === 'win32') yield parse(path).root
  yield* DISKS[process.platform] ?? []
  const root = configuredRoot()
  if (root) yield root
}

const realFolders = new Map<string, string>()

/** An allowed folder may itself be a link: to another disk, for example. */
function realFolderOf(folder: string): string {
  let real = realFolders.get(folder)
  if (real === undefined) {
    real = followLinks(folder)
    realFolders.set(folder, real)
  }
  return real
}

/** Where a path leads; of one that does not exist yet, where it would come to lie. */
function followLinks(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    const parent = dirname(path)
    return parent === path ? path : join(followLinks(parent), basename(path))
  }
}

const DENIED = 'Access denied: path outside allowed directories'

/** The absolute form of a path from a page; throws for one that is or leads outside of what pages may use. */
export function validatePath(filePath: unknown, extraAllowedPaths: readonly string[] = []): string {
  if (!isPath(filePath)) throw new Error('Invalid file path')
  const path = resolve(filePath)
  const folders = [...allowedFolders(path, extraAllowedPaths)]
  if (!isChosen(path) && !folders.some((folder) => isEqualOrUnder(path, folder))) throw new Error(DENIED)
  const real = followLinks(path)
  if (isHostFile(path) || isHostFile(real)) throw new Error(DENIED)
  const isReallyInside = folders.some((folder) => isEqualOrUnder(real, realFolderOf(folder)))
  if (real !== path && !isReallyInside && !isChosen(path)) throw new Error(DENIED)
  return path
}

/** The absolute form of a path that has to lie in a project's folder. */
export function validateProjectPath(filePath: unknown, projectPath: unknown): string {
  if (!isPath(filePath)) throw new Error('Invalid file path')
  if (!isPath(projectPath)) throw new Error('Invalid project path')
  if (!isEqualOrUnder(filePath, projectPath)) {
    throw new Error('Access denied: path outside project directory')
  }
  return resolve(filePath)
}

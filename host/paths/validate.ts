import { parse, resolve } from 'node:path'
import { isEqualOrUnder } from '@/host/ground'
import { projectManager } from '@/host/projects'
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
    const configured = projectManager.loadConfig().projectsBasePath || process.env.ZRQ_PROJECTS_ROOT
    projectsRoot = isPath(configured) ? configured : null
  }
  return projectsRoot
}

export function _resetConfigCache() {
  projectsRoot = undefined
}

function* allowedFolders(path: string, extra: readonly string[]) {
  yield* extra
  for (const name of FOLDERS) yield systemFolder(name)
  if (process.platform === 'win32') yield parse(path).root
  yield* DISKS[process.platform] ?? []
  const root = configuredRoot()
  if (root) yield root
}

/** The absolute form of a path from a page; throws for one outside of the folders that pages may use. */
export function validatePath(filePath: unknown, extraAllowedPaths: readonly string[] = []): string {
  if (!isPath(filePath)) throw new Error('Invalid file path')
  const path = resolve(filePath)
  for (const folder of allowedFolders(path, extraAllowedPaths)) {
    if (!isEqualOrUnder(path, folder)) continue
    if (isHostFile(path)) break
    return path
  }
  throw new Error('Access denied: path outside allowed directories')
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

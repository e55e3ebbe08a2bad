import { readdir, realpath, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isEqualOrUnder, pathExists } from '@/host/ground'
import { allowChosen } from '@/host/paths'
import { DETAILS_ASSETS_DIR, FOLDER_MARKER, manifestPath } from '../disk/layout'
import { getBasePath } from '../disk/root'

export const isProjectFolder = (path: string) => pathExists(join(path, FOLDER_MARKER))

/** A project may lie on another disk, behind a link; what leads back into the root is listed there. */
async function leadsElsewhere(path: string): Promise<boolean> {
  const [real, root] = await Promise.all([realpath(path), realpath(getBasePath())]).catch(() => ['', ''])
  if (!real || isEqualOrUnder(real, root) || isEqualOrUnder(root, real)) return false
  if (!(await stat(real)).isDirectory()) return false
  // Whoever moves a project and leaves a link wants to open it from here.
  if (await pathExists(manifestPath(real))) allowChosen([real])
  return true
}

/** The folders in the root or in a Project Folder that can be projects at all. */
export async function candidatesIn(folder: string): Promise<string[]> {
  const entries = (await readdir(folder, { withFileTypes: true })).filter(
    ({ name }) => !name.startsWith('.') && !name.includes('__pending_delete_'),
  )
  const fits = await Promise.all(
    entries.map((entry) =>
      entry.isSymbolicLink() ? leadsElsewhere(join(folder, entry.name)) : entry.isDirectory(),
    ),
  )
  return entries.filter((_, i) => fits[i]).map(({ name }) => join(folder, name))
}

/** A project itself, or all in a Project Folder. */
export const projectsWithin = async (path: string) =>
  (await isProjectFolder(path)) ? projectsIn(path) : [path]

const isNoAssetsFolder = (path: string) => basename(path) !== DETAILS_ASSETS_DIR
export const projectsIn = async (projectFolder: string) =>
  (await candidatesIn(projectFolder).catch(() => [])).filter(isNoAssetsFolder)

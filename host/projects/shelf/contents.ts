import { readdir, realpath, stat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { isEqualOrUnder, pathExists, readJsonFile } from '@/host/ground'
import { allowChosen } from '@/host/paths'
import { soonAtDisk } from '@/platform/disks'
import { unlinkedProjects } from '../disk/elsewhere'
import { DETAILS_ASSETS_DIR, FOLDER_MARKER, MANIFEST } from '../disk/layout'
import { getBasePath } from '../disk/root'
import { isManifest } from '../manifest/manifestFile'

export const isProjectFolder = (path: string) => pathExists(join(path, FOLDER_MARKER))

/** Whether the list of projects finds what lies in a folder. */
export const isListed = async (folder: string, root = resolve(getBasePath())) =>
  folder === root || (dirname(folder) === root && (await isProjectFolder(folder)))

/** Other programs have files of these names too, and such a link may come from somebody else. */
async function isOurs(folder: string): Promise<boolean> {
  const read = (name: string) => readJsonFile<{ id?: unknown }>(join(folder, name)).catch(() => null)
  return isManifest(await read(MANIFEST)) || typeof (await read(FOLDER_MARKER))?.id === 'string'
}

/** A project may lie on another disk, behind a link; while that sleeps, the others are listed without it. */
async function leadsElsewhere(path: string): Promise<boolean> {
  const real = await soonAtDisk(path, () => realpath(path))
  const root = await realpath(getBasePath())
  if (!real || isEqualOrUnder(root, real) || (await isListed(dirname(real), root))) return false
  if (!(await stat(real)).isDirectory()) return false
  // Whoever moves a project and leaves a link wants to open it from here.
  if (await isOurs(real)) allowChosen([real])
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
  const inside = entries.filter((_, i) => fits[i]).map(({ name }) => join(folder, name))
  return resolve(folder) === resolve(getBasePath()) ? [...inside, ...(await unlinkedIn())] : inside
}

async function unlinkedIn(): Promise<string[]> {
  const paths = unlinkedProjects()
  const areThere = await Promise.all(paths.map(leadsElsewhere))
  return (await Promise.all(paths.filter((_, i) => areThere[i]).map(projectsWithin))).flat()
}

/** A project itself, or all in a Project Folder. */
export const projectsWithin = async (path: string) =>
  (await isProjectFolder(path)) ? projectsIn(path) : [path]

const isNoAssetsFolder = (path: string) => basename(path) !== DETAILS_ASSETS_DIR
export const projectsIn = async (projectFolder: string) =>
  (await candidatesIn(projectFolder).catch(() => [])).filter(isNoAssetsFolder)

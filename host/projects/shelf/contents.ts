import type { Dirent } from 'node:fs'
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

/** Pages name Project Folders by path; only one lying directly in the projects root counts. */
export async function projectFolderAt(given: unknown): Promise<string> {
  const path = resolve(String(given ?? ''))
  if (dirname(path) === resolve(getBasePath()) && (await isProjectFolder(path))) return path
  throw new Error(`Kein Projektordner: ${given}`)
}

/** Where links in a folder lead, as far as their disks are awake. */
async function linkedPlaces(folder: string): Promise<(string | null)[]> {
  // The projects folder itself may be on a disk that is away.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const paths = entries.filter((entry) => entry.isSymbolicLink()).map(({ name }) => join(folder, name))
  return Promise.all(paths.map((path) => soonAtDisk(path, () => realpath(path))))
}

/** Whether the list of projects finds what lies in a folder; a Project Folder may lie on another disk. */
export const isListed = async (folder: string, root = resolve(getBasePath())) =>
  folder === root ||
  ((await isProjectFolder(folder)) &&
    (dirname(folder) === root || (await linkedPlaces(root)).includes(folder)))

/** Other programs have files of these names too, and such a link may come from somebody else. */
async function isOurs(folder: string): Promise<boolean> {
  const read = (name: string) => readJsonFile<{ id?: unknown }>(join(folder, name)).catch(() => null)
  return isManifest(await read(MANIFEST)) || typeof (await read(FOLDER_MARKER))?.id === 'string'
}

/** A project may lie on another disk, behind a link; while that sleeps, the others are listed without it. */
async function placeElsewhere(path: string): Promise<string | null> {
  const real = await soonAtDisk(path, () => realpath(path))
  const root = await realpath(getBasePath())
  if (!real || isEqualOrUnder(root, real) || (await isListed(dirname(real), root))) return null
  if (!(await stat(real)).isDirectory()) return null
  // Whoever moves a project and leaves a link wants to open it from here.
  if (await isOurs(real)) allowChosen([real])
  return real
}

/** The folders in the root or in a Project Folder that can be projects at all. */
export async function candidatesIn(folder: string): Promise<string[]> {
  const entries = (await readdir(folder, { withFileTypes: true })).filter(
    ({ name }) => !name.startsWith('.') && !name.includes('__pending_delete_'),
  )
  const places = await Promise.all(
    entries.map((entry) => {
      const path = join(folder, entry.name)
      return entry.isSymbolicLink() ? placeElsewhere(path) : entry.isDirectory() ? path : null
    }),
  )
  // By two links, one project would be taken for a copy of itself.
  const inside = entries
    .filter((_, i) => places[i] && places.indexOf(places[i]) === i)
    .map(({ name }) => join(folder, name))
  if (resolve(folder) !== resolve(getBasePath())) return inside
  const unpacked = await unpackedIn(entries, folder)
  // A link may lead to one of these as well.
  const isKnown = await Promise.all(unpacked.map(async (path) => places.includes(await realpath(path))))
  return [...new Set([...inside, ...unpacked.filter((_, i) => !isKnown[i]), ...(await unlinkedIn())])]
}

/** Archives are mostly unpacked into a folder of their own, with the project's one in it. */
async function unpackedIn(entries: readonly Dirent[], folder: string): Promise<string[]> {
  const within = async (name: string) => {
    const path = join(folder, name)
    if ((await pathExists(join(path, MANIFEST))) || (await isProjectFolder(path))) return []
    const inner = (await readdir(path, { withFileTypes: true }).catch(() => [])).filter((entry) =>
      entry.isDirectory(),
    )
    const [only, ...others] = inner.map((entry) => join(path, entry.name))
    return only && others.length === 0 && (await isOurs(only)) ? [only] : []
  }
  const names = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name)
  return (await Promise.all(names.map(within))).flat()
}

async function unlinkedIn(): Promise<string[]> {
  const paths = unlinkedProjects()
  const areThere = await Promise.all(paths.map(placeElsewhere))
  const projects = await Promise.all(paths.filter((_, i) => areThere[i]).map(projectsWithin))
  return [...new Set(projects.flat())]
}

/** A project itself, or all in a Project Folder. */
export const projectsWithin = async (path: string) =>
  (await isProjectFolder(path)) ? projectsIn(path) : [path]

const isNoAssetsFolder = (path: string) => basename(path) !== DETAILS_ASSETS_DIR
export const projectsIn = async (projectFolder: string) =>
  (await candidatesIn(projectFolder).catch(() => [])).filter(isNoAssetsFolder)

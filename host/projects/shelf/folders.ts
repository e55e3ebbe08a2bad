import { randomUUID } from 'node:crypto'
import { readdir, stat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { counted, isRecord, mayFail, oneLine } from '@/common/basics'
import { validateProjectName } from '@/common/names'
import type { ListedProjectFolder, ProjectFolderRecord } from '@/common/project'
import {
  codeOf,
  ensureFolder,
  failed,
  pathExists,
  readJsonFile,
  tellHost,
  withFileAlone,
  writeJsonFile,
} from '@/host/ground'
import { freeNameIn, placeNamed } from '../disk/freeName'
import { refusalOfUse } from '../disk/inUse'
import { DETAILS_ASSETS_DIR, FOLDER_MARKER, manifestPath } from '../disk/layout'
import { checkLock, freeForRemoval } from '../disk/lock'
import { moveFolder } from '../disk/moveFolder'
import { removeTree } from '../disk/removeTree'
import { getBasePath, openRoot } from '../disk/root'
import { makeFolder } from '../disk/wholeFolder'
import { changeManifest, loadManifest } from '../manifest/manifestFile'
import { candidatesIn, isProjectFolder, projectFolderAt, projectsIn } from './contents'
import { copyTree } from './copyTree'
import { type TrashAnswer, trashProject } from './trash'

type Failure = { success: false; error: string; locked?: true }

const NAME_TAKEN = 'Ein Ordner oder Projekt mit diesem Namen existiert bereits'

async function readFolderMarker(path: string): Promise<ProjectFolderRecord> {
  const name = basename(path)
  const marker = await readJsonFile<ProjectFolderRecord>(join(path, FOLDER_MARKER)).catch(() => null)
  if (!isRecord(marker)) return { id: name, name, path }
  const textOr = (value: unknown, other: string) => (typeof value === 'string' && value ? value : other)
  return { ...marker, id: textOr(marker.id, name), name: textOr(marker.name, name), path }
}

const writeMarker = (path: string, marker: Omit<ProjectFolderRecord, 'path'>) =>
  writeJsonFile(join(path, FOLDER_MARKER), marker, { writeBackup: false })

const madeAt = async (path: string) => (await stat(path).catch(() => null))?.birthtimeMs ?? Infinity

/**
 * What Project Folders say of themselves, by their paths. One that was copied by hand brings the identity and name of its
 * original along, and gets its own: each of both would show the projects of the other.
 */
export const readFolders = (paths: readonly string[]): Promise<Map<string, ProjectFolderRecord>> =>
  withFileAlone(join(getBasePath(), FOLDER_MARKER), async () => {
    const found = await Promise.all(
      paths.map(async (path) => ({ folder: await readFolderMarker(path), at: await madeAt(path) })),
    )
    const folders = new Map<string, ProjectFolderRecord>()
    const ids = new Set<string>()
    for (const { folder } of found.toSorted((a, b) => a.at - b.at)) {
      const { path, ...marker } = folder
      const own = ids.has(marker.id) ? { ...marker, id: randomUUID(), name: basename(path) } : marker
      if (own !== marker)
        await mayFail(`[ProjectManager] ${path} shares the id of another folder:`, () =>
          writeMarker(path, own),
        )
      ids.add(own.id)
      folders.set(path, { ...own, path })
    }
    return folders
  })

export async function createFolder(
  name: string,
  { kind }: { kind?: string } = {},
): Promise<{ success: true; folder: ProjectFolderRecord } | Failure> {
  const check = validateProjectName(name)
  if (!check.valid) return failed(check.error)
  const path = await placeNamed(await openRoot(), name)
  if (await pathExists(path)) return failed(NAME_TAKEN)
  const marker = {
    id: randomUUID(),
    name,
    kind: kind === 'style' ? ('style' as const) : ('series' as const),
    createdAt: new Date().toISOString(),
  }
  await makeFolder(path, async (folder) => {
    await ensureFolder(join(folder, DETAILS_ASSETS_DIR))
    await writeMarker(folder, marker)
  })
  return { success: true, folder: { ...marker, path } }
}

export async function listFolders(): Promise<{ success: true; folders: ListedProjectFolder[] }> {
  const root = await openRoot()
  const folders: ListedProjectFolder[] = []
  const candidates = await candidatesIn(root)
  const areFolders = await Promise.all(candidates.map(isProjectFolder))
  for (const [path, folder] of await readFolders(candidates.filter((_, i) => areFolders[i]))) {
    const projects = await Promise.all(
      (await projectsIn(path)).map((project) => pathExists(manifestPath(project))),
    )
    folders.push({
      ...folder,
      projectCount: projects.filter(Boolean).length,
      hasDetails: await pathExists(join(path, 'project_details.json')),
    })
  }
  const newestFirst = (a: ProjectFolderRecord, b: ProjectFolderRecord) =>
    String(b.createdAt ?? '').localeCompare(String(a.createdAt ?? ''))
  return { success: true, folders: folders.sort(newestFirst) }
}

/** What lies in a Project Folder and may be a project, also on another disk, behind a link. */
const contentsOf = async (folder: string): Promise<string[]> =>
  (await readdir(folder, { withFileTypes: true }))
    .filter((entry) => entry.isDirectory() || entry.isSymbolicLink())
    .map(({ name }) => name)
    .filter((name) => name !== DETAILS_ASSETS_DIR)

/** What we keep in a Project Folder, with what becomes of it when it is damaged or changed. */
const OWN_FILES = /^(\.|project_(folder|details)\.json|PROJECT_DETAILS\b|details_assets$)/
/** File managers write these. */
const LEFTOVERS = /^(thumbs\.db|desktop\.ini)$/i

/** What people have in a Project Folder, in words; null when there is nothing. */
async function leftIn(folder: string): Promise<string | null> {
  const names = (await readdir(folder)).filter((name) => !OWN_FILES.test(name) && !LEFTOVERS.test(name))
  const inside = await contentsOf(folder)
  const projects = names.filter((name) => inside.includes(name))
  const others = names.filter((name) => !inside.includes(name))
  const files =
    others.length > 1 ? ` und ${counted(others.length - 1, 'weitere Datei', 'weitere Dateien')}` : ''
  const parts = [
    projects.length > 0 && counted(projects.length, 'Projekt', 'Projekte'),
    others.length > 0 && `„${others[0]}“${files}`,
  ]
  return parts.filter(Boolean).join(', dazu ') || null
}

/** An open project would lose its path under the editor, with all that is saved into it afterwards. */
async function refusalToMove(folder: string): Promise<Failure | null> {
  const refusal = refusalOfUse(folder)
  if (refusal) return refusal
  for (const content of await contentsOf(folder)) {
    const path = join(folder, content)
    if (!(await checkLock(path)).exists) continue
    const { name } = await loadManifest(path)
    return { ...failed(`„${name}“ ist noch geöffnet. Bitte zuerst schließen.`), locked: true }
  }
  return null
}

export async function renameFolder(
  folderPath: string,
  name: string,
): Promise<{ success: true; folder: ProjectFolderRecord } | Failure> {
  const path = await projectFolderAt(folderPath)
  const check = validateProjectName(name)
  if (!check.valid) return failed(check.error)
  const target = await placeNamed(getBasePath(), name)
  if (resolve(target) !== path) {
    const refusal = await refusalToMove(path)
    if (refusal) return refusal
    // Some disks take "urlaub" and "Urlaub" for one name.
    const [here, there] = await Promise.all([path, target].map((at) => stat(at).catch(() => null)))
    if (there && there.ino !== here?.ino) return failed(NAME_TAKEN)
    tellHost('projectLeaves', { path })
    await moveFolder(path, target)
  }
  const { path: _, ...marker } = await readFolderMarker(target)
  await writeMarker(target, { ...marker, name })
  return { success: true, folder: { ...marker, name, path: target } }
}

export async function deleteFolder(
  folderPath: string,
  { force = false } = {},
): Promise<TrashAnswer | (Failure & { notEmpty: true })> {
  const path = await projectFolderAt(folderPath)
  const left = force ? null : await leftIn(path)
  if (left) return { ...failed(`Der Ordner enthält noch ${left}.`), notEmpty: true }
  return (await refusalToMove(path)) ?? trashProject(path, { force: true })
}

/** To another disk, files can only be copied: the old ones go when all are there. */
async function moveToDisk(path: string, target: string) {
  const copy = (folder: string) => copyTree(path, folder, { isWanted: () => true, links: 'kept' })
  await moveFolder(path, target).catch(async (error) => {
    if (codeOf(error) !== 'EXDEV') throw error
    await makeFolder(target, copy)
    await removeTree(path, 3, 200)
  })
}

export async function moveProjectToFolder(
  projectPath: string,
  folderPath: string | null,
): Promise<{ success: true; projectPath: string } | Failure> {
  const path = resolve(projectPath)
  if (!(await pathExists(manifestPath(path)))) return failed('Projekt nicht gefunden')
  const folder = folderPath ? await projectFolderAt(folderPath) : resolve(getBasePath())
  if (folder === dirname(path)) return { success: true, projectPath: path }
  const refusal = await freeForRemoval(path, false)
  if (refusal) return refusal
  // Its name on the disk is the first one that it had; nobody sees it.
  const target = join(folder, await freeNameIn(folder, basename(path)))
  await moveToDisk(path, target)
  return { success: true, projectPath: target }
}

/** Changes the name that is shown; the folder keeps its own, so that runs writing into it go on. */
export async function setProjectName(
  projectPath: string,
  name: unknown,
  { ifName }: { ifName?: string } = {},
): Promise<{ success: true; name: string; projectId: string | null; skipped?: true } | Failure> {
  const wanted = oneLine(name)
  if (!wanted) return failed('Projektname darf nicht leer sein')
  const path = resolve(projectPath)
  let skipped = false
  if (!(await loadManifest(path).catch(() => null))) return failed('Projekt nicht gefunden')
  const manifest = await changeManifest(path, (current) => {
    // A title that arrives late must not replace a name that was typed meanwhile.
    skipped = typeof ifName === 'string' && ifName !== current.name
    return skipped ? undefined : { ...current, name: wanted }
  })
  return {
    success: true,
    ...(skipped ? { skipped: true as const } : {}),
    name: manifest.name,
    projectId: manifest.project_id ?? null,
  }
}

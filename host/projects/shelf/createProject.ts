import { realpath, rename, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { validateProjectName } from '@/common/names'
import type { ProjectManifest, ProjectOptions } from '@/common/project'
import type { Failure } from '@/common/results'
import type { Requests } from '@/host/bridge'
import { codeOf, createKeyedQueue, ensureFolder, failed, tellHost, writeJsonFile } from '@/host/ground'
import { soonAtDisk } from '@/platform/disks'
import { keepElsewhere } from '../disk/elsewhere'
import { freeNameIn, placeNamed } from '../disk/freeName'
import { DETAILS_ASSETS_DIR, manifestPath, PROJECT_FOLDERS, TIMELINE } from '../disk/layout'
import { acquireLock } from '../disk/lock'
import { getBasePath, openRoot } from '../disk/root'
import { asideIn, isAside, makeFolder } from '../disk/wholeFolder'
import { firstFiles, newManifest } from '../manifest/initialFiles'
import { loadManifest } from '../manifest/manifestFile'
import { loadTimeline } from '../timeline/timelineManager'
import { isProjectFolder } from './contents'

type CreateAnswer = ReturnType<Requests['project:create']>

const ONE_DRIVE_WARNING =
  'WARNUNG: Projekt liegt in OneDrive. Cache-Ordner sollten von Sync ausgeschlossen werden.'

async function createProjectStructure(projectPath: string) {
  for (const folder of PROJECT_FOLDERS) await ensureFolder(join(projectPath, folder))
}

async function initializeManifests(
  projectPath: string,
  name: string,
  options: ProjectOptions = {},
): Promise<ProjectManifest> {
  const manifest = newManifest(name, options)
  const write = (path: string, value: unknown) => writeJsonFile(path, value, { writeBackup: false })
  for (const [path, content] of firstFiles(manifest)) await write(join(projectPath, path), content)
  for (const log of ['autosave', 'errors']) await writeFile(join(projectPath, `logs/${log}.log`), '')
  // Last, because from here on the folder counts as a project: it is whole then.
  await write(manifestPath(projectPath), manifest)
  return manifest
}

/** What can't be read at the moment may well be one. */
const isProject = (path: string) =>
  loadManifest(path).then(
    () => true,
    (error) => ![undefined, 'ENOENT'].includes(codeOf(error)),
  )

const creations = createKeyedQueue()

/** One after the other: two of one name would get the same place. */
export const createProject = (name: string, options: ProjectOptions = {}): Promise<CreateAnswer> =>
  creations.enqueue('', () => create(name, options))

async function create(name: string, options: ProjectOptions): Promise<CreateAnswer> {
  console.log(`[ProjectManager] Creating project: "${name}"`)
  const check = validateProjectName(name)
  if (!check.valid) return failed(check.error)

  let parent = options.place ? dirname(resolve(options.place)) : await openRoot()
  if (options.folderPath) {
    parent = resolve(options.folderPath)
    if (dirname(parent) !== resolve(getBasePath()) || !(await isProjectFolder(parent)))
      return failed('Der Projektordner existiert nicht (mehr).')
    if (name === DETAILS_ASSETS_DIR)
      return failed('Ein Ordner oder Projekt mit diesem Namen existiert bereits')
  }
  const wanted = await placeNamed(parent, name)
  // Behind a link, its disk may sleep; the new one gets another name then.
  if (!options.aside && (await soonAtDisk(wanted, () => realpath(wanted)))) {
    if (await isProjectFolder(wanted)) return failed('Ein Projektordner mit diesem Namen existiert bereits')
    if (await isProject(wanted)) return failed('Projekt existiert bereits')
  }

  try {
    const projectPath = options.aside ? asideIn(parent) : join(parent, await freeNameIn(parent, name))
    let manifest = newManifest(name, options)
    await makeFolder(projectPath, async (folder) => {
      await createProjectStructure(folder)
      manifest = await initializeManifests(folder, name, options)
    })
    if (options.place) keepElsewhere(projectPath)
    if (!options.aside) await acquireLock(projectPath)
    const oneDriveWarning = projectPath.toLowerCase().includes('onedrive') ? ONE_DRIVE_WARNING : null
    if (oneDriveWarning) console.warn(`[ProjectManager] ${oneDriveWarning}`)
    return { success: true, projectPath, projectId: manifest.project_id, manifest, oneDriveWarning }
  } catch (error) {
    console.error('[ProjectManager] Error creating project:', error)
    return failed(error)
  }
}

/** Its clips name their files where they lay aside. Whoever opens it would be told the new place in any case. */
async function nameNewPlace(projectPath: string) {
  const loaded = await loadTimeline(projectPath)
  if (!loaded.success) return
  const path = join(projectPath, TIMELINE)
  await writeJsonFile(path, loaded.timeline, { writeBackup: false }).catch(() => {})
}

/** Gives a project that was made aside its place among the others. */
export const settleProject = (path: string): Promise<{ success: true; projectPath: string } | Failure> =>
  creations.enqueue('', async () => {
    const [project, root] = [resolve(path), resolve(await openRoot())]
    if (dirname(project) !== root || !isAside(project)) return failed('Dieser Ordner ist kein neues Projekt')
    const { name } = await loadManifest(project)
    const projectPath = join(root, await freeNameIn(root, name))
    tellHost('projectLeaves', { path: project })
    await rename(project, projectPath)
    await nameNewPlace(projectPath)
    return { success: true, projectPath }
  })

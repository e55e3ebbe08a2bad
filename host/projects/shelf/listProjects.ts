/*
 * Turns the projects found on disk into the entries of the project list. listAllProjects splits
 * the candidates under the root into projects and Project Folders, has probeEntry make an entry or
 * null of each project, and passes the collected entries through separateCopies last. The helpers
 * for origin, size and cover fall back when their files are missing or damaged, so that such a
 * file costs a detail and not the whole entry. Listing can also write: healOrigin puts a recovered
 * origin back into the manifest.
 */
import { basename, join } from 'node:path'
import { formatBytes, isRecord, mayFail, pick } from '@/common/basics'
import {
  type DuzOrigin,
  formatDurationLabel,
  type ProjectFolderRecord,
  type ProjectListEntry,
  type ProjectManifest,
} from '@/common/project'
import type { Requests } from '@/host/bridge'
import { codeOf, failed, messageOf, pathExists, readJsonFile, readWholeFile } from '@/host/ground'
import { loadIndex } from '../assets/assetIndex'
import {
  COVER,
  DELETED_MARKER,
  FIRST_FRAME_COVER,
  manifestPath,
  ORIGIN_SIDECAR,
  ownFile,
} from '../disk/layout'
import { openRoot } from '../disk/root'
import { separateCopies } from '../manifest/copies'
import { changeManifest, loadManifest } from '../manifest/manifestFile'
import { mendManifest } from '../manifest/mendManifest'
import { readProjectDuration } from '../opening/openProject'
import { candidatesIn, isProjectFolder, projectsIn } from './contents'
import { readFolders } from './folders'
import { formerRoot } from './formerRoot'

export async function listAllProjects(): Promise<ReturnType<Requests['project:listAll']>> {
  console.log('[ProjectManager] Listing all projects...')
  try {
    const root = await openRoot()
    const paths = await candidatesIn(root)
    const areFolders = await Promise.all(paths.map(isProjectFolder))
    const found = await Promise.all(paths.filter((_, i) => !areFolders[i]).map((path) => probeEntry(path)))
    // Project Folders are read one after the other, the projects within one at the same time. Only
    // these entries get a folder; those probed above keep null for folderId and folderPath.
    for (const [path, folder] of await readFolders(paths.filter((_, i) => areFolders[i]))) {
      const projects = await projectsIn(path)
      found.push(...(await Promise.all(projects.map((project) => probeEntry(project, folder)))))
    }
    // Needs the entries of all folders together, since a copy may lie in another folder than its
    // original.
    const projects = await separateCopies(found.filter((entry) => entry !== null))
    console.log(`[ProjectManager] Found ${projects.length} projects`)
    return { success: true, projects, root, formerRoot: await formerRoot() }
  } catch (error) {
    console.error('[ProjectManager] Error listing projects:', error)
    // The empty list lets callers read projects without looking at success first.
    return { ...failed(error), projects: [] }
  }
}

async function probeEntry(path: string, folder?: ProjectFolderRecord): Promise<ProjectListEntry | null> {
  // Comes before the manifest is read, so that a deleted project is neither mended nor reported as
  // invalid.
  if (await pathExists(join(path, DELETED_MARKER))) return null
  return mayFail(`[ProjectManager] Skipping invalid project: ${basename(path)}`, async () => {
    const manifest = await healOrigin(path, await readListed(path))
    const origin = manifest.duz_origin ?? null
    const seconds = await readProjectDuration(path, manifest)
    const bytes = await readMediaBytes(path)
    return {
      id: manifest.project_id,
      ...pick(manifest, ['project_id', 'name', 'fps']),
      projectType: manifest.project_type === 'graphic' ? 'graphic' : 'video',
      path,
      created: manifest.created_at,
      lastSaved: manifest.last_saved_at,
      resolution: `${manifest.resolution.width}x${manifest.resolution.height}`,
      // Graphics and films of linked media have none of their own: nothing to name.
      size: bytes ? formatBytes(bytes) : '',
      durationSeconds: seconds,
      duration: seconds === null ? '—' : formatDurationLabel(seconds),
      thumbnail: await readCover(path),
      duzOrigin: origin,
      aiOrigin: origin !== null,
      folderId: folder?.id ?? null,
      folderPath: folder?.path ?? null,
    }
  })
}

/** What may not be read at the moment is still there: opening it says what is wrong. */
async function readListed(path: string): Promise<ProjectManifest> {
  try {
    return await loadManifest(path)
  } catch (error) {
    if (!codeOf(error) || !(await pathExists(manifestPath(path)))) throw error
    console.warn(`[ProjectManager] ${basename(path)} can't be read:`, messageOf(error))
    // The folder's name serves as name and as part of the id: Film gets unreadable-Film.
    return mendManifest({ project_id: `unreadable-${basename(path)}` }, basename(path))
  }
}

/** What the project's own media take up; files that it only points to cost it nothing. */
async function readMediaBytes(path: string): Promise<number> {
  const index = await loadIndex(path).catch(() => null)
  // Internal media of 1000 and 500 bytes beside a linked one of 9000 make 1500. A record without a
  // size counts as 0, as undefined would turn the sum into NaN.
  return Object.values(index?.assets ?? {})
    .filter(({ storage, removed }) => storage === 'internal' && !removed)
    .reduce((sum, { size }) => sum + (size || 0), 0)
}

/** A rebuilt manifest has lost where the project came from; the sidecar still knows. */
async function healOrigin(path: string, manifest: ProjectManifest): Promise<ProjectManifest> {
  if (manifest.duz_origin) return manifest
  const origin = await readJsonFile<DuzOrigin>(join(path, ORIGIN_SIDECAR)).catch(() => null)
  if (!isRecord(origin) || !origin.duz_project_id) return manifest
  // Where the manifest can't be written, the entry still shows the origin, and the next listing
  // tries again.
  return changeManifest(path, (current) => ({ ...current, duz_origin: origin })).catch(() => ({
    ...manifest,
    duz_origin: origin,
  }))
}

async function readCover(path: string): Promise<string | null> {
  // The order decides: the first frame is used only where COVER is missing, unreadable or empty.
  for (const file of [COVER, FIRST_FRAME_COVER]) {
    const bytes = await ownFile(path, file)
      .then((own) => readWholeFile(own))
      .catch(() => null)
    if (bytes?.length) return `data:image/jpeg;base64,${bytes.toString('base64')}`
  }
  return null
}

import { lstat, readdir, rename, writeFile } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { succeeds } from '@/common/async'
import { DELETED_NAME, DELETED_SUFFIX, fitFileName } from '@/common/names'
import type { Requests } from '@/host/bridge'
import { codeOf, failed, isEqualOrUnder, mayFail, messageOf, pathExists } from '@/host/ground'
import { clearInterruptedImports } from '../assets/imports'
import { ASSET_INDEX, DELETED_MARKER, MANIFEST, TIMELINE } from '../disk/layout'
import { freeForRemoval } from '../disk/lock'
import { removeTree } from '../disk/removeTree'
import { getBasePath } from '../disk/root'
import { isAbandoned, isAside } from '../disk/wholeFolder'
import { UUID } from '../manifest/initialFiles'
import { isManifest, readManifest } from '../manifest/manifestFile'
import { isProjectFolder } from './contents'
import { originsWithin, tellGone } from './imported'
import { placesBehind, removeSaved } from './removeSaved'
import { trashProject } from './trash'

type DeleteAnswer = ReturnType<Requests['project:delete']>

/** What a project whose manifest is lost still has. */
const SIGNS = [`${MANIFEST}.bak`, TIMELINE, ASSET_INDEX, DELETED_MARKER]
const UNREADABLE = new Set(['EACCES', 'EPERM', 'EIO'])

/** What is deleted here is gone for good, and folders of the user's lie beside projects, or in their place by now. */
async function isProjectToDelete(path: string): Promise<boolean> {
  const [project, root] = [resolve(path), resolve(getBasePath())]
  if (isEqualOrUnder(root, project) || (await isProjectFolder(project))) return false
  // Other programs have files of this name too.
  const manifest = await readManifest(project).catch((error) => codeOf(error))
  if (isManifest(manifest) || UNREADABLE.has(String(manifest))) return true
  return (await Promise.all(SIGNS.map((name) => pathExists(join(project, name))))).includes(true)
}

/** Deletions wait for their turn, over a restart too; meanwhile a folder can belong to a new project. */
async function isTakenOver(path: string, projectId: string | undefined): Promise<boolean> {
  if (!projectId || !UUID.test(projectId)) return false
  const manifest = await readManifest(path).catch((error) => {
    // Whose it is can't be told at the moment.
    if (!['ENOENT', undefined].includes(codeOf(error))) throw error
    return null
  })
  return Boolean(manifest?.project_id && manifest.project_id !== projectId)
}

const leadsNowhere = async (path: string) => (await succeeds(lstat(path))) && !(await pathExists(path))

/** Tells a project that somebody has removed, maybe with its Project Folder, from one whose disk is away. */
async function missing(path: string): Promise<DeleteAnswer> {
  const [folder, root] = [dirname(resolve(path)), resolve(getBasePath())]
  const around = isEqualOrUnder(folder, root) ? root : folder
  const isAway = (await leadsNowhere(path)) || (await leadsNowhere(folder)) || !(await pathExists(around))
  return isAway
    ? { ...failed('Der Datenträger des Projekts fehlt gerade.'), away: true }
    : { ...failed('Projekt existiert nicht'), notFound: true }
}

interface DeleteOptions {
  force?: boolean
  projectId?: string
  /** Keeps it for a while: it comes back from there. */
  toTrash?: boolean
}

/** Deletes a project. What resists is hidden from the list and removed at the next start. */
export async function deleteProject(
  path: string,
  { force = false, projectId, toTrash = false }: DeleteOptions = {},
): Promise<DeleteAnswer> {
  console.log(`[ProjectManager] Deleting project: "${path}"`)
  try {
    if (!path || !(await pathExists(path))) return await missing(path)
    const isOurs = await isProjectToDelete(path)
    if (!isOurs && !projectId) return failed('Dieser Ordner ist kein Projekt')
    if (!isOurs || (await isTakenOver(path, projectId))) {
      console.log('[ProjectManager] Something else has taken this place; it stays.')
      return { success: true }
    }
    if (toTrash) {
      const moved = await trashProject(path, { force })
      return moved.success ? { success: true } : moved
    }
    const refusal = await freeForRemoval(path, force)
    if (refusal) return refusal
    const [origins, places] = [await originsWithin(path), await placesBehind(path)]
    const answer = await remove(path)
    if (answer.success) await removeSaved(places)
    // What never got its place was no project yet: whoever made it still has the only copy.
    if (answer.success && !isAside(path)) tellGone(origins)
    return answer
  } catch (error) {
    console.error('[ProjectManager] Error deleting project:', error)
    return failed(error)
  }
}

/** First by its name: half of a project would be listed as a whole one. */
async function remove(path: string): Promise<DeleteAnswer> {
  const name = fitFileName(basename(path), `${DELETED_SUFFIX}${Date.now()}`)
  const tombstone = join(dirname(path), name)
  const renaming = () => rename(path, tombstone)
  const isRenamed = (await mayFail('[ProjectManager] Could not rename the project:', renaming)) !== null
  const rest = isRenamed ? tombstone : path
  await removeTree(rest, 5, 300).catch((error) =>
    console.warn(`[ProjectManager] Could not remove all of it (${codeOf(error) ?? messageOf(error)})`),
  )
  if (!(await pathExists(rest))) return { success: true }
  if (isRenamed) return { success: true, renamed: true }
  try {
    await writeFile(join(path, DELETED_MARKER), String(Date.now()))
    console.log('[ProjectManager] Wrote deletion marker (could not rename)')
    return { success: true, marked: true }
  } catch (error) {
    console.error('[ProjectManager] Marker-fallback failed:', messageOf(error))
    return failed(
      'Projekt konnte nicht vollständig gelöscht werden. Bitte schließen Sie alle Medien und versuchen es erneut.',
    )
  }
}

/** Removes at start what an earlier run left: half imports, and what resisted deletion. */
export async function sweepPendingDeletes(): Promise<void> {
  await sweep(getBasePath(), true)
}

async function sweep(folder: string, isRoot: boolean) {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  for (const { name } of entries.filter((entry) => entry.isDirectory())) {
    const path = join(folder, name)
    const isGarbage =
      DELETED_NAME.test(name) || (await isAbandoned(path)) || (await pathExists(join(path, DELETED_MARKER)))
    if (isGarbage) {
      await mayFail(`[ProjectManager] Could not sweep ${name}:`, async () => {
        await removeTree(path, 3, 200)
        console.log(`[ProjectManager] Swept stale pending-delete folder: ${name}`)
      })
    } else if (isRoot && (await isProjectFolder(path))) await sweep(path, false)
    else await clearInterruptedImports(path)
  }
}

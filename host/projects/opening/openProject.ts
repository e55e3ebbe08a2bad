/*
 * Opens and closes a project folder and works out how long its film is. Opening reads the manifest
 * and notes what is missing before it takes the lock, and only once it holds the lock does it
 * clear leftovers and mend folders. A disk that refuses the lock turns the opening into a
 * read-only one instead of a failure. Whatever goes wrong is returned as an answer, and a project
 * counts as gone only if its own folder is missing while the projects root can be reached.
 */
import { mkdir, stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { computeTracksDuration, type ProjectManifest, type TimelineFile } from '@/common/project'
import type { Requests } from '@/host/bridge'
import {
  codeOf,
  failed,
  isOwnPlace,
  messageOf,
  readJsonFile,
  removeLeftoverWrites,
  setAside,
} from '@/host/ground'
import { loadIndex } from '../assets/assetIndex'
import { clearInterruptedImports } from '../assets/imports'
import {
  ASSET_INDEX,
  HISTORY,
  LOCK,
  MANIFEST,
  ownFile,
  PROJECT_FOLDERS,
  SETTINGS,
  TIMELINE,
} from '../disk/layout'
import { acquireLock, checkLock, isOwnLock, releaseLock } from '../disk/lock'
import { openRoot } from '../disk/root'
import { takeInMedia, takeInRecords } from '../disk/takeIn'
import { loadManifest } from '../manifest/manifestFile'

/** What a disk says that takes nothing. */
const PROTECTED = new Set(['EROFS', 'EACCES', 'EPERM', 'ENOSPC', 'EDQUOT'])

const LOCKED = 'Dieses Projekt ist in einem anderen Programm geöffnet.'
const GONE = 'Dieses Projekt gibt es nicht mehr — der Ordner wurde gelöscht oder verschoben.'

export async function openProject(
  projectPath: string,
  { readOnly: isWanted = false, force = false }: { readOnly?: boolean; force?: boolean } = {},
): Promise<ReturnType<Requests['project:open']>> {
  // Starts as the caller's wish and may become true further down, so callers have to go by the
  // value in the answer.
  let readOnly = isWanted
  console.log(`[ProjectManager] Opening project: "${projectPath}"`)
  try {
    await stat(projectPath)
    const lock = await checkLock(projectPath)
    // Whoever only wants to look may do so beside a foreign lock, and force goes past it. A lock
    // of our own lets the same project be opened again.
    if (lock.exists && !readOnly && !force) {
      if (!isOwnLock(lock)) {
        console.log('[ProjectManager] Project locked by another process')
        return { ...failed(LOCKED), locked: true, lockInfo: lock }
      }
      console.log('[ProjectManager] Project has own lock, allowing re-open')
    }
    const manifest = await loadManifest(projectPath)
    // Looks before takeInFolders creates what is missing, so the issues tell in what state the
    // project was found.
    const { issues } = await validateProjectIntegrity(projectPath)
    if (issues.length > 0) console.warn('[ProjectManager] Project integrity issues:', issues)
    if (!readOnly) {
      const taken = await acquireLock(projectPath, { force }).catch((error) => {
        // Only codes of a disk that takes no writes lead to read-only; another error ends the
        // opening.
        if (!PROTECTED.has(codeOf(error) ?? '')) throw error
        console.warn('[ProjectManager] The project can only be looked at:', messageOf(error))
        return null
      })
      // The lock may have been taken by somebody else since the check above. Leaving here keeps us
      // from clearing away files that they are writing.
      if (taken && !taken.success) return { ...taken, error: LOCKED }
      readOnly = taken === null
    }
    if (!readOnly) {
      await clearLeftovers(projectPath)
      // A disk that takes no folders may still show what it holds.
      await takeInFolders(projectPath).catch((error) =>
        console.warn('[ProjectManager] The folders of the project are not whole:', messageOf(error)),
      )
    }
    console.log('[ProjectManager] Project opened successfully')
    return { success: true, projectPath, manifest, readOnly, integrityIssues: issues }
  } catch (error) {
    console.error('[ProjectManager] Error opening project:', error)
    // An ENOENT for project.json names that file and not the folder, so it ends in the plain
    // failure below.
    const named = (error as NodeJS.ErrnoException).path
    // A project that lacks its manifest is damaged, not gone: callers drop references to gone ones.
    if (codeOf(error) === 'ENOENT' && (!named || resolve(named) === resolve(projectPath))) {
      // If the root can't be opened either, its failure is returned without notFound, because the
      // project may come back with its disk.
      const unreachable = await openRoot().then(() => null, failed)
      return unreachable ?? { ...failed(GONE), notFound: true }
    }
    return failed(error)
  }
}

/**
 * Gives back the lock and saves nothing: setCurrentProject writes the journal and the last state
 * before it calls this.
 */
export async function closeProject(projectPath: string): Promise<{ success: true }> {
  console.log(`[ProjectManager] Closing project: "${projectPath}"`)
  await releaseLock(projectPath)
  return { success: true }
}

/** Nobody else writes here once we hold the lock, so what an ended process left half-written can go. */
async function clearLeftovers(projectPath: string) {
  // The empty name stands for the project folder itself.
  await Promise.all([
    clearInterruptedImports(projectPath),
    ...['', 'timeline', HISTORY, 'assets'].map(async (folder) => {
      const path = join(projectPath, folder)
      if (await isOwnPlace(join(path, LOCK), projectPath)) await removeLeftoverWrites(path)
    }),
  ])
}

async function filesOf(projectPath: string): Promise<string[]> {
  const { assets } = await loadIndex(projectPath)
  const files = Object.values(assets).flatMap((asset) => [asset.local_path, asset.display_path])
  // An asset may lack one of its two paths.
  return files.filter((file) => typeof file === 'string')
}

async function takeInFolders(projectPath: string) {
  await takeInRecords(projectPath)
  // The index is handed over as a function, so it is not read before takeInRecords is through.
  await takeInMedia(projectPath, () => filesOf(projectPath))
  await mendFolders(projectPath)
}

/** Without its folders no project can be saved; a file in the place of one makes way. */
async function mendFolders(projectPath: string) {
  for (const folder of PROJECT_FOLDERS) {
    // For "a/b" this gives the paths of "a" and "a/b", parents first, since the mkdir below makes
    // one level at a time.
    const steps = folder.split('/').map((_, i, names) => join(projectPath, ...names.slice(0, i + 1)))
    for (const path of steps) {
      const found = await stat(path).catch(() => null)
      if (found && !found.isDirectory()) await setAside(path)
      if (!found?.isDirectory()) await mkdir(path)
    }
  }
}

async function validateProjectIntegrity(projectPath: string): Promise<{ valid: boolean; issues: string[] }> {
  const issues: string[] = []
  const kindOf = (path: string) => stat(join(projectPath, path)).catch(() => null)
  for (const file of [MANIFEST, ASSET_INDEX, TIMELINE, SETTINGS])
    if (!(await kindOf(file))) issues.push(`Fehlende Datei: ${file}`)
  for (const folder of ['assets', 'timeline', 'cache', 'metadata', 'logs']) {
    const found = await kindOf(folder)
    if (!found) issues.push(`Fehlender Ordner: ${folder}`)
    else if (!found.isDirectory()) issues.push(`${folder} ist kein Ordner`)
  }
  return { valid: issues.length === 0, issues }
}

/** Null when the length can't be known, never 0: clean-ups remove projects without length. */
export async function readProjectDuration(
  projectPath: string,
  manifest: ProjectManifest,
): Promise<number | null> {
  // A stored 0 is kept as an answer but does not end the search: the timeline is asked first, and
  // 0 is returned only if it can't be read.
  const known =
    typeof manifest.duration === 'number' && Number.isFinite(manifest.duration) ? manifest.duration : null
  if (known !== null && known > 0) return known
  const { active_timeline: active } = manifest
  // A path that climbs out with ".." is not followed.
  if (typeof active !== 'string' || !active || active.includes('..')) return known
  try {
    const timeline = await readJsonFile<TimelineFile | null>(await ownFile(projectPath, active))
    const saved = Number.isFinite(timeline?.duration) ? timeline!.duration : 0
    // The length counted from the tracks goes before the saved one, which steps in when the count
    // is 0.
    return computeTracksDuration(timeline?.tracks) || saved
  } catch {
    return known
  }
}

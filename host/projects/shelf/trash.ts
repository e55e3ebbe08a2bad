/*
 * Moves projects and Project Folders into a trash, lists what lies there and destroys it for good.
 * An entry carries its record in its own folder name, the time and the former name: trashing
 * writes it, and listing and purging read it back through one scan of the known trashes. What lay
 * under the projects root shares one trash there, while anything else gets a trash beside it.
 * Purging renames an entry before deleting it, and the expiry run first clears what an interrupted
 * purge left behind.
 */
import { randomUUID } from 'node:crypto'
import { readdir, realpath, rename } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { fitFileName } from '@/common/names'
import type { Failure } from '@/common/results'
import type { Requests } from '@/host/bridge'
import { ensureFolder, failed, isEqualOrUnder, mayFail, messageOf, pathExists } from '@/host/ground'
import { soonAtDisk } from '@/platform/disks'
import { keepTrash, trashesElsewhere } from '../disk/elsewhere'
import { TRASH } from '../disk/layout'
import { freeForRemoval, type LockStatus, timeThere } from '../disk/lock'
import { moveFolder } from '../disk/moveFolder'
import { removeTree } from '../disk/removeTree'
import { getBasePath } from '../disk/root'
import { readManifest } from '../manifest/manifestFile'
import { isClockBelieved } from './clock'
import { originsWithin, tellGone } from './imported'
import { markTrashed, placesBehind, removeSaved } from './removeSaved'

export type TrashAnswer =
  | { success: true; entryName: string; trashPath: string }
  | (Failure & { locked?: true; lockInfo?: LockStatus; inUse?: true })

/**
 * 30 days are 2592000000 ms. An entry of 29 days stays and one of exactly 30 goes, since only a
 * smaller age is skipped.
 */
const KEPT_MS = 30 * 24 * 60 * 60 * 1000

/**
 * The set drops a trash that both sources name, so that it is not read twice.
 */
const allTrashes = () => [...new Set([join(getBasePath(), TRASH), ...trashesElsewhere()])]

/** "1766440000000__Urlaub" → when it was trashed and what it was called. */
function readEntryName(entry: string): { trashedAt: number; originalName: string } | null {
  const split = entry.indexOf('__')
  // Without a separator this is -1, and with one at the very start 0, where the empty time would
  // otherwise be read as the number 0.
  if (split < 1) return null
  const [time, originalName] = [Number(entry.slice(0, split)), entry.slice(split + 2)]
  return Number.isFinite(time) && originalName ? { trashedAt: time, originalName } : null
}

export async function readEntries() {
  // A trash that can't be read counts as empty, so that the others are still shown.
  const found = await Promise.all(
    allTrashes().map((trash) => readdir(trash, { withFileTypes: true }).catch(() => [])),
  )
  const entries = found.flat().flatMap((entry) => {
    // A project or folder may lie on another disk, behind a link.
    const name = (entry.isDirectory() || entry.isSymbolicLink()) && readEntryName(entry.name)
    return name ? [{ entryName: entry.name, path: join(entry.parentPath, entry.name), ...name }] : []
  })
  // One folder may have two paths, by a link.
  return [...new Map(entries.map((entry) => [entry.entryName, entry])).values()]
}

/** Moves a project or Project Folder out of sight, with every byte it holds. */
export async function trashProject(path: string, { force = false } = {}): Promise<TrashAnswer> {
  console.log(`[ProjectManager] Trashing project: "${path}"`)
  try {
    if (!(await pathExists(path))) return failed('Projekt existiert nicht')
    const refusal = await freeForRemoval(path, force)
    if (refusal) return refusal
    // What has no link here stays on its own disk.
    const isInside = isEqualOrUnder(resolve(path), resolve(getBasePath()))
    // Even a project deep within a Project Folder goes to the one trash of the root.
    const folder = isInside ? getBasePath() : dirname(resolve(path))
    await ensureFolder(join(folder, TRASH))
    if (!isInside) keepTrash(folder)
    // Whoever shares this folder may have another time, and destroys what is old.
    const entryName = fitFileName(`${await timeThere(join(folder, TRASH))}__${basename(path)}`)
    const target = join(folder, TRASH, entryName)
    await moveFolder(path, target)
    // Only after the move: the mark takes the last part of this path, and `placesBehind` later
    // compares it with the entry's name.
    await markTrashed(target)
    console.log('[ProjectManager] Moved to trash:', entryName)
    return { success: true, entryName, trashPath: target }
  } catch (error) {
    console.error('[ProjectManager] Error trashing project:', error)
    return failed(error)
  }
}

export async function listTrashedProjects(): Promise<ReturnType<Requests['trash:list']>> {
  try {
    const projects = await Promise.all(
      (await readEntries()).map(async ({ entryName, path, trashedAt, originalName }) => {
        // An entry that can't be reached is still listed, by the name in its folder name and with
        // null for its id and length.
        const isThere = await soonAtDisk(path, () => realpath(path))
        const manifest = isThere ? await readManifest(path).catch(() => null) : null
        return {
          id: entryName,
          entryName,
          name: manifest?.name || originalName,
          originalName,
          trashedAt,
          path,
          project_id: manifest?.project_id ?? null,
          durationSeconds: manifest?.duration ?? null,
        }
      }),
    )
    return { success: true, projects: projects.sort((a, b) => b.trashedAt - a.trashedAt) }
  } catch (error) {
    console.error('[ProjectManager] Error listing trash:', error)
    return { ...failed(error), projects: [] }
  }
}

const GONE = '.gone-'

/** First by its name: whoever ends the application meanwhile must not find half a project here. */
async function destroy(path: string, trashedAt: number) {
  // Asked while the entry still has its name, with which the marks are compared. If this fails,
  // nothing has been renamed and the entry stays whole.
  const [origins, places] = [await originsWithin(path), await placesBehind(path, trashedAt)]
  // This name has no `__`, so `readEntryName` turns it down and no list shows it; `destroyRest`
  // finds it by its prefix.
  const gone = join(dirname(path), GONE + randomUUID())
  await rename(path, gone)
  tellGone(origins)
  await removeSaved(places)
  await removeTree(gone, 3, 200)
}

async function destroyRest() {
  for (const trash of allTrashes()) {
    const names = await readdir(trash).catch(() => [])
    for (const name of names.filter((name) => name.startsWith(GONE)))
      await mayFail(`[ProjectManager] Could not purge ${name}:`, () => removeTree(join(trash, name), 3, 200))
  }
}

/** The only place where something in the trash is destroyed. */
export async function purgeTrash({
  entryName,
  maxAgeMs,
}: {
  entryName?: string
  maxAgeMs?: number
} = {}): Promise<{ success: true; removed: number } | (Failure & { removed: 0 })> {
  try {
    let removed = 0
    const times = new Map<string, number>()
    // A given name decides alone, whatever the age. With neither name nor age no entry is skipped,
    // and an age of 0 counts as none.
    for (const entry of await readEntries()) {
      const trash = dirname(entry.path)
      // The present comes from the same source that stamped the entries, asked once for each
      // trash.
      if (maxAgeMs && !times.has(trash)) times.set(trash, await timeThere(trash))
      if (
        entryName !== undefined
          ? entry.entryName !== entryName
          : maxAgeMs && times.get(trash)! - entry.trashedAt < maxAgeMs
      )
        continue
      try {
        await destroy(entry.path, entry.trashedAt)
        removed++
      } catch (error) {
        // Its user is looking at it.
        if (entryName !== undefined) throw error
        console.warn(`[ProjectManager] Could not purge ${entry.entryName}:`, messageOf(error))
      }
    }
    if (removed > 0) console.log(`[ProjectManager] Purged ${removed} trash entr(ies)`)
    return { success: true, removed }
  } catch (error) {
    console.error('[ProjectManager] Error purging trash:', error)
    return { ...failed(error), removed: 0 }
  }
}

export async function purgeExpiredTrash() {
  // Leftovers have no age to judge, so they go even when the clock is not believed; entries wait
  // until it is.
  await destroyRest()
  return isClockBelieved() ? purgeTrash({ maxAgeMs: KEPT_MS }) : { success: true as const, removed: 0 }
}

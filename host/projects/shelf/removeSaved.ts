import { access, constants } from 'node:fs/promises'
import { dirname } from 'node:path'
import { forgetLinked, savedBehind } from '../disk/elsewhere'
import { checkLock } from '../disk/lock'
import { removeTree } from '../disk/removeTree'
import { isManifest, readManifest } from '../manifest/manifestFile'
import { projectsWithin } from './contents'

/** Somebody may have opened it from its own disk since then, or have put something else in its place. */
async function isStillDeleted(place: string, deletedAt: number): Promise<boolean> {
  const manifest = await readManifest(place).catch(() => null)
  if (!isManifest(manifest) || Date.parse(manifest.last_saved_at) > deletedAt) return false
  return !(await checkLock(place)).exists
}

/** What is deleted for good with a project or Project Folder: projects that were saved elsewhere lie behind links. */
export async function placesBehind(path: string, deletedAt = Date.now()): Promise<string[]> {
  const places: string[] = []
  for (const project of await projectsWithin(path)) {
    const place = await savedBehind(project)
    if (!place || !(await isStillDeleted(place, deletedAt))) continue
    // On a write-protected disk it stays, and so does its link.
    await access(dirname(place), constants.W_OK)
    places.push(place)
  }
  return places
}

export async function removeSaved(places: readonly string[]) {
  for (const place of places) await removeTree(place, 5, 300)
  forgetLinked(places)
}

import { access, constants, readdir, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { messageOf, readTextFile } from '@/host/ground'
import { forgetLinked, savedBehind } from '../disk/elsewhere'
import { TRASHED_WITH } from '../disk/layout'
import { checkLock } from '../disk/lock'
import { removeTree } from '../disk/removeTree'
import { isManifest, readManifest } from '../manifest/manifestFile'
import { isProjectFolder, projectsWithin } from './contents'

/** Projects that were saved elsewhere lie behind links, of a project or in a Project Folder. */
const placesOf = async (path: string): Promise<string[]> =>
  (await Promise.all((await projectsWithin(path)).map(savedBehind))).filter((place) => place !== null)

/** A place says little after a month: another stick may have its name, or a new copy lie there. What has no mark stays. */
export async function markTrashed(path: string) {
  for (const place of await placesOf(path))
    await writeFile(join(place, TRASHED_WITH), basename(path)).catch((error) =>
      console.warn(`[ProjectManager] ${place} will stay on its disk:`, messageOf(error)),
    )
}

/** Somebody may have opened it from its own disk since then, or have put something else in its place. */
async function isStillDeleted(place: string, entry: string, trashedAt?: number): Promise<boolean> {
  const manifest = await readManifest(place).catch(() => null)
  if (!isManifest(manifest) || (await checkLock(place)).exists) return false
  if (trashedAt === undefined) return true
  const mark = await readTextFile(join(place, TRASHED_WITH)).catch(() => '')
  return mark === entry && !(Date.parse(manifest.last_saved_at) > trashedAt)
}

/** What is deleted for good with a project or Project Folder, from the list or, with its date, from the trash. */
export async function placesBehind(path: string, trashedAt?: number): Promise<string[]> {
  // Fails for what lies on a disk that is away: it would stay there.
  if (await isProjectFolder(path)) for (const name of await readdir(path)) await savedBehind(join(path, name))
  const places: string[] = []
  for (const place of await placesOf(path)) {
    if (!(await isStillDeleted(place, basename(path), trashedAt))) continue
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

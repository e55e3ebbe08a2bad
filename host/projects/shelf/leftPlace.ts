import { stat } from 'node:fs/promises'
import { basename, dirname, resolve } from 'node:path'
import { isEqualOrUnder, pathExists } from '@/host/ground'
import { DETAILS_ASSETS_DIR, TRASH } from '../disk/layout'
import { getBasePath } from '../disk/root'
import { isProjectFolder } from './contents'

const MADE_WHEN_NEEDED = new Set([DETAILS_ASSETS_DIR, TRASH])

/**
 * Fails for folders of a project that was deleted or moved: what still works for it would make a folder anew that nobody
 * sees, and that takes the project's place when it comes back. Likewise where the disk of all projects is away.
 */
export async function refuseLeftPlace(folder: string): Promise<void> {
  const root = resolve(getBasePath())
  let missing: string | null = null
  let found = resolve(folder)
  while (found !== dirname(found) && !(await pathExists(found))) {
    missing = found
    found = dirname(found)
  }
  if (!missing || MADE_WHEN_NEEDED.has(basename(missing))) return
  const isOfProjects = isEqualOrUnder(folder, root) && !isEqualOrUnder(found, root)
  if (isOfProjects || found === root || (await isProjectFolder(found))) await stat(missing)
}

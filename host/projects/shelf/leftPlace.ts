import { stat } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { pathExists } from '@/host/ground'
import { getBasePath } from '../disk/root'
import { isProjectFolder } from './folders'

/**
 * Fails for files of a project that was deleted or moved: what still works for it would make a folder anew that nobody
 * sees, and that takes the project's place when it comes back.
 */
export async function refuseLeftPlace(file: string): Promise<void> {
  let missing: string | null = null
  let folder = dirname(resolve(file))
  while (folder !== dirname(folder) && !(await pathExists(folder))) {
    missing = folder
    folder = dirname(folder)
  }
  if (missing && (folder === resolve(getBasePath()) || (await isProjectFolder(folder)))) await stat(missing)
}

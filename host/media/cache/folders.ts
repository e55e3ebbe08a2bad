import { join } from 'node:path'
import { isPlainFileName, pathExists } from '@/host/ground'

/**
 * A place in a project's cache. Identifiers become names of files there, so they may hold no path; and nothing is
 * written for a project that has gone meanwhile, or its folder would be there again.
 */
export async function cachePath(
  projectPath: string,
  folder: string,
  assetUuid: string,
  ending = '',
): Promise<string> {
  if (!projectPath) throw new Error('No project path provided')
  if (!(await pathExists(projectPath))) throw new Error(`The project is gone: ${projectPath}`)
  if (!isPlainFileName(assetUuid)) throw new Error(`Invalid asset identifier: ${assetUuid}`)
  return join(projectPath, 'cache', folder, assetUuid + ending)
}

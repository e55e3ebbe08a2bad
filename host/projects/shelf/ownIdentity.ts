import { realpath } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { separate } from '../manifest/copies'
import { readManifest } from '../manifest/manifestFile'
import { isListed, projectsWithin } from './contents'
import { listAllProjects } from './listProjects'

/**
 * For what comes from outside of the list, from the trash or a copy on a stick: where another project with its identity
 * is listed, that one keeps it. The cloud and what is kept after a crash would take both for one. Answers whether that
 * was so.
 */
export async function giveOwnIdentity(path: string): Promise<boolean> {
  if (await isListed(dirname(resolve(path)))) return false
  let isShared = false
  const { projects } = await listAllProjects()
  for (const project of await projectsWithin(path)) {
    const manifest = await readManifest(project).catch(() => null)
    const same = projects.find(({ id }) => id === manifest?.project_id)
    if (!same || (await realpath(same.path)) === (await realpath(project))) continue
    await separate(project, same.id)
    isShared = true
  }
  return isShared
}

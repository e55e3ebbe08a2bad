import { dirname, join } from 'node:path'
import type { Failure } from '@/common/results'
import { failed } from '@/host/ground'
import { keepElsewhere } from '../disk/elsewhere'
import { freeNameIn } from '../disk/freeName'
import { moveFolder } from '../disk/moveFolder'
import { separate } from '../manifest/copies'
import { readManifest } from '../manifest/manifestFile'
import { isListed, projectsWithin } from './contents'
import { listAllProjects } from './listProjects'
import { readEntries } from './trash'

/** Its newer state may have come from the cloud since: that one stays the project, for other computers too. */
async function separateFromListed(path: string) {
  const listed = new Set((await listAllProjects()).projects.map(({ id }) => id))
  for (const project of await projectsWithin(path)) {
    const manifest = await readManifest(project).catch(() => null)
    if (manifest && listed.has(manifest.project_id)) await separate(project, manifest.project_id)
  }
}

export async function restoreTrashedProject(
  entryName: string,
): Promise<{ success: true; projectPath: string; name: string } | Failure> {
  try {
    const entry = (await readEntries()).find((entry) => entry.entryName === entryName)
    if (!entry) return failed('Dieser Eintrag ist nicht mehr im Papierkorb')
    const { path } = entry
    const folder = dirname(dirname(path))
    const name = await freeNameIn(folder, entry.originalName)
    const projectPath = join(folder, name)
    await separateFromListed(path)
    await moveFolder(path, projectPath)
    if (!(await isListed(folder))) keepElsewhere(projectPath)
    console.log(`[ProjectManager] Restored from trash: ${entryName} → ${name}`)
    return { success: true, projectPath, name }
  } catch (error) {
    console.error('[ProjectManager] Error restoring from trash:', error)
    return failed(error)
  }
}

/*
 * Brings an entry out of the trash into the folder that the trash belongs to. The entry is looked
 * up anew by its name, gets a free name there and an identity of its own, and only then is moved,
 * so a failure before the move leaves it in the trash.
 */
import { dirname, join } from 'node:path'
import type { Failure } from '@/common/results'
import { failed } from '@/host/ground'
import { keepElsewhere } from '../disk/elsewhere'
import { freeNameIn } from '../disk/freeName'
import { moveFolder } from '../disk/moveFolder'
import { isListed } from './contents'
import { giveOwnIdentity } from './ownIdentity'
import { readEntries } from './trash'

export async function restoreTrashedProject(
  entryName: string,
): Promise<{ success: true; projectPath: string; name: string } | Failure> {
  try {
    const entry = (await readEntries()).find((entry) => entry.entryName === entryName)
    if (!entry) return failed('Dieser Eintrag ist nicht mehr im Papierkorb')
    const { path } = entry
    // Two steps up: from the entry to its trash, from there to the folder around it.
    const folder = dirname(dirname(path))
    const name = await freeNameIn(folder, entry.originalName)
    const projectPath = join(folder, name)
    // Its newer state may have come from the cloud since.
    await giveOwnIdentity(path)
    await moveFolder(path, projectPath)
    if (!(await isListed(folder))) keepElsewhere(projectPath)
    console.log(`[ProjectManager] Restored from trash: ${entryName} → ${name}`)
    return { success: true, projectPath, name }
  } catch (error) {
    console.error('[ProjectManager] Error restoring from trash:', error)
    return failed(error)
  }
}

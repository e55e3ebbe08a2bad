import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import type { AssetIndex } from '@/common/project'
import { codeOf, failed, readJsonFile, withFileAlone, writeJsonFile } from '@/host/utils'
import { ASSET_INDEX } from './layout'

const indexPath = (projectPath: string) => join(projectPath, ASSET_INDEX)
const isIndex = (value: AssetIndex | null) => Boolean(value?.assets && typeof value.assets === 'object')

/** The index as it can be read: from the backup when the file itself is damaged or gone. */
async function readIndex(projectPath: string): Promise<{ index: AssetIndex; isDamaged: boolean }> {
  const path = indexPath(projectPath)
  let failure: unknown
  try {
    const index = await readJsonFile<AssetIndex>(path)
    if (isIndex(index)) return { index, isDamaged: false }
    failure = new Error('The file holds no assets')
  } catch (error) {
    failure = error
  }
  console.error('[AssetRegistry] Error loading index:', failure)
  const backup = await readJsonFile<AssetIndex>(`${path}.bak`).catch(() => null)
  return {
    index: backup && isIndex(backup) ? backup : { version: '1.0.0', assets: {} },
    isDamaged: codeOf(failure) !== 'ENOENT',
  }
}

export async function loadIndex(projectPath: string): Promise<AssetIndex> {
  return (await readIndex(projectPath)).index
}

/**
 * Every change of a project's index goes through here, one after the other: imports, proxy runs and
 * removals would drop each other's records otherwise. `change` alters the index it is given.
 */
export function changeIndex<T>(
  projectPath: string,
  change: (index: AssetIndex) => T | Promise<T>,
): Promise<T> {
  const path = indexPath(projectPath)
  return withFileAlone(path, async () => {
    const { index, isDamaged } = await readIndex(projectPath)
    const result = await change(index)
    // Whoever has to rescue records later finds the damaged file beside the new one.
    if (isDamaged) await rename(path, `${path}.damaged-${Date.now()}`)
    await writeJsonFile(path, index)
    return result
  })
}

export async function saveIndex(
  projectPath: string,
  index: AssetIndex,
): Promise<{ success: true } | { success: false; error: string }> {
  try {
    await withFileAlone(indexPath(projectPath), () => writeJsonFile(indexPath(projectPath), index))
    return { success: true }
  } catch (error) {
    console.error('[AssetRegistry] Error saving index:', error)
    return failed(error)
  }
}

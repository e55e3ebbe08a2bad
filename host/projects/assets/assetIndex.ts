import { join } from 'node:path'
import type { AssetIndex } from '@/common/project'
import type { Failure } from '@/common/results'
import { failed, withFileAlone, writeJsonFile } from '@/host/ground'
import { ASSET_INDEX, readOwnText } from '../disk/layout'
import { mendIndex } from './mendIndex'

const indexPath = (projectPath: string) => join(projectPath, ASSET_INDEX)

/** The index as it can be read: from the backup when the file itself is damaged or gone. */
async function readIndex(projectPath: string): Promise<{ index: AssetIndex; isDamaged: boolean }> {
  const read = parseIndex(await readOwnText(projectPath, ASSET_INDEX))
  if (read) return { index: read.index, isDamaged: !read.isWhole }
  console.error('[AssetRegistry] Error loading index:', projectPath)
  const backup = parseIndex(await readOwnText(projectPath, `${ASSET_INDEX}.bak`))
  return { index: backup?.index ?? { version: '1.0.0', assets: {} }, isDamaged: true }
}

function parseIndex(text: string) {
  try {
    return mendIndex(JSON.parse(text))
  } catch {
    return null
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
    await writeJsonFile(path, index, { isDamaged })
    return result
  })
}

export async function saveIndex(
  projectPath: string,
  index: AssetIndex,
): Promise<{ success: true } | Failure> {
  try {
    await withFileAlone(indexPath(projectPath), () => writeJsonFile(indexPath(projectPath), index))
    return { success: true }
  } catch (error) {
    console.error('[AssetRegistry] Error saving index:', error)
    return failed(error)
  }
}

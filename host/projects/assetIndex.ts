import fs from 'node:fs/promises'
import { join } from 'node:path'
import type { AssetIndex } from '@/common/project'
import type { Failure } from '@/common/results'
import { codeOf, failed, withFileAlone, writeJsonFile } from '@/host/ground'
import { ASSET_INDEX } from './layout'

const indexPath = (projectPath: string) => join(projectPath, ASSET_INDEX)

/** The index as it can be read: from the backup when the file itself is damaged or gone. */
async function readIndex(projectPath: string): Promise<{ index: AssetIndex; isDamaged: boolean }> {
  const path = indexPath(projectPath)
  const text = await fs.readFile(path, 'utf8').catch((error) => {
    // A file that can't be read right now is not damaged: the backup lacks its newest record.
    if (codeOf(error) !== 'ENOENT') throw error
    return null
  })
  const index = text === null ? null : parseIndex(text)
  if (index) return { index, isDamaged: false }
  console.error('[AssetRegistry] Error loading index:', text === null ? 'missing' : 'damaged', path)
  const backup = await fs.readFile(`${path}.bak`, 'utf8').catch(() => '')
  return { index: parseIndex(backup) ?? { version: '1.0.0', assets: {} }, isDamaged: text !== null }
}

function parseIndex(text: string): AssetIndex | null {
  try {
    const index = JSON.parse(text) as AssetIndex | null
    return index?.assets && typeof index.assets === 'object' ? index : null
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
    // Whoever has to rescue records later finds the damaged file beside the new one.
    if (isDamaged) await fs.rename(path, `${path}.damaged-${Date.now()}`)
    await writeJsonFile(path, index)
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

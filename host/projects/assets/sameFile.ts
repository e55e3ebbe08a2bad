import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { AssetRecord } from '@/common/project'
import { pathExists } from '@/host/ground'
import { calculateChecksum } from './assetFile'
import { loadIndex } from './assetIndex'

/** The assets that were made of a file as it is now; one whose own copy is gone is none. */
export async function assetsOfFile(projectPath: string, source: string): Promise<string[]> {
  const { assets } = await loadIndex(projectPath)
  const made = Object.values(assets).filter(({ original_path }) => original_path === source)
  if (made.length === 0) return []
  const { size, mtimeMs, ctimeMs } = await stat(source)
  let checksum: Promise<string> | undefined
  const holdsIt = async (record: AssetRecord) => {
    if (record.size !== size) return false
    if (record.local_path && !(await pathExists(join(projectPath, record.local_path)))) return false
    // Reading a long film takes as long as copying it: one that nobody has touched needs no second look.
    if (Math.max(mtimeMs, ctimeMs) < Date.parse(record.imported_at)) return true
    checksum ??= calculateChecksum(source)
    return record.checksum === (await checksum)
  }
  const held = await Promise.all(made.map(holdsIt))
  return made.filter((_, i) => held[i]).map(({ uuid }) => uuid)
}

import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { AssetRecord } from '@/common/project'
import { looksOf } from '@/host/media'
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
    const copy = record.local_path && join(projectPath, record.local_path)
    const copied = copy ? await stat(copy).catch(() => null) : null
    if (copy && !copied) return false
    const { source_checksum: ofSource } = record
    // Reading a long film takes as long as copying it: one that nobody has touched needs a look here and there.
    if (!ofSource && Math.max(mtimeMs, ctimeMs) < Date.parse(record.imported_at))
      return copied?.size !== size || (await looksOf(source)) === (await looksOf(copy!))
    checksum ??= calculateChecksum(source)
    return (ofSource ?? record.checksum) === (await checksum)
  }
  const held = await Promise.all(made.map(holdsIt))
  return made.filter((_, i) => held[i]).map(({ uuid }) => uuid)
}
